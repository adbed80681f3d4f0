#include "world/variants/choose_appearance.h"

#include "common/current.h"
#include "common/odds.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"
#include "world/level.h"
#include "world/variants/choose_variant.h"

// Shows that picture. The choice is noted also where there is no such picture.
void ChooseAppearance::SetAppearance(int index) {
    chosenAppearance = index;
    if (size_t(index) >= sprites.size()) return;
    if (isImage)
        GetComponent<Image>()->sprite = sprites[size_t(index)];
    else
        GetComponent<SpriteRenderer>()->sprite = sprites[size_t(index)];
}

// Shows the picture that the room has stored. The first time there is none, and one is chosen.
void ChooseAppearance::ApplyStatus(PersistentObject::Status status) {
    const bool isStored = status.chosenAppearance != -1;
    if (isStored)
        SetAppearance(status.chosenAppearance);
    else if (odds.empty())
        SetAppearance(Random(0, int(sprites.size())));
    else
        SetAppearance(GameplayTools::ChooseFromOddsTable(odds));
}

// Chooses one of several animations: sets the animator's first parameter to a number from 1 on.
class ChooseAnimation : public Component, public PersistentObject::IPersistentStatus {
public:
    Ref<Animator> animator; // its own
    int animatorVariable = 0, maxValue = 1;
    FIELDS(animator, animatorVariable, maxValue)

    void SetAnimation(int value) {
        animator = GetComponent<Animator>();
        animatorVariable = value;
        animator->SetInt(animator->Parameters().at(0).name, value);
    }

    void Start() override {
        SetAnimation(Random(1, maxValue + 1));
        animator->keepState = true;
    }
    void ApplyStatus(PersistentObject::Status status) override { SetAnimation(status.chosenAppearance); }
    void GetStatus(PersistentObject::Status& status) override { status.chosenAppearance = animatorVariable; }
};

// Shows an object only by chance.
class ChooseEnabled : public Component, public PersistentObject::IPersistentStatus {
public:
    int enabledOdds = 1, disabledOdds = 1;
    int chosenEnabled = -1; // 0 is shown, 1 hidden
    FIELDS(enabledOdds, disabledOdds, chosenEnabled)

    void ApplyStatus(PersistentObject::Status status) override {
        chosenEnabled = status.chosenEnabled;
        const bool isUndecided = chosenEnabled == -1;
        if (isUndecided) {
            const bool rollsShown = Random(0, enabledOdds + disabledOdds) < enabledOdds;
            chosenEnabled = rollsShown ? 0 : 1;
        }
        Object().SetActive(chosenEnabled == 0);
    }
    void GetStatus(PersistentObject::Status& status) override { status.chosenEnabled = chosenEnabled; }
};

// Picks one of several sets of objects to show and to hide.
class ActivateAppearanceGroup : public Component {
public:
    struct ListGameObjectWrapper {
        std::vector<Ref<SceneObject>> objectsToActivate, objectsToDeactivate;
        FIELDS(objectsToActivate, objectsToDeactivate)
    };
    std::vector<ListGameObjectWrapper> objectsList;
    FIELDS(objectsList)

    void Start() override {
        const ListGameObjectWrapper& group = RandomOf(objectsList);
        ShowAll(group.objectsToActivate, true);
        ShowAll(group.objectsToDeactivate, false);
    }
};

// Removes some guards of a gold room. Once one group is there, all later ones are.
class RandomDisableObject : public Component {
public:
    int disableIfMoreThen = 50; // the chance to be missing, in percent
    FIELDS(disableIfMoreThen)

    void Created() override {
        const std::shared_ptr<Level> room = CurrentRoom();
        if (!room) return;
        const bool hasGuards = room->enemiesInGoldRoom;
        if (!hasGuards) room->enemiesInGoldRoom = Random(0, 100) > disableIfMoreThen;
        Object().SetActive(room->enemiesInGoldRoom);
    }
};

COMPONENT(ChooseAppearance)
COMPONENT(ChooseAnimation)
COMPONENT(ChooseEnabled)
COMPONENT(ActivateAppearanceGroup)
COMPONENT(RandomDisableObject)
