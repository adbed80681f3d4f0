// Harmless things that answer when a hero comes near.
#include "combat/combo_system.h"
#include "common/current.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/time.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/variants/choose_appearance.h"

// Sleeping bats that take off.
class PlayerBatSwarmTrigger : public Component {
public:
    NEEDS("parameters: Action")

    void Start() override {
        animator = GetComponentInChildren<Animator>(kInactiveToo);
        animator->Object().SetActive(true);
        animator->keepState = true;
    }

    void Update() override {
        if (IsHeroWithin(kWakesWithin, Position())) animator->SetTrigger("Action");
    }

private:
    static constexpr float kWakesWithin = 8; // units
    Ref<Animator> animator;
};
COMPONENT(PlayerBatSwarmTrigger)

// The sound of a heap of skulls.
class Skulls : public Component {
public:
    Ref<SoundTrigger> soundTrigger;
    FIELDS(soundTrigger)
};
COMPONENT(Skulls)

// Takes its second picture for good when a hero without a combo walks into it.
class ChangeAppearanceOnPlayerInside : public Component {
public:
    Ref<CheckPlayerTrigger> checkPlayerTrigger;
    Ref<ChooseAppearance> chooseAppearance;
    FIELDS(checkPlayerTrigger, chooseAppearance)

    void Update() override {
        const Ref<PlatformerCharacter2D>& hero = checkPlayerTrigger->playerInsidePlatformerCharacter2D;
        if (checkPlayerTrigger->playerInside && hero && hero->comboSystem->actualCombo < 1 && !GameOptions::noBloodMode)
            chooseAppearance->SetAppearance(1);
    }
};
COMPONENT(ChangeAppearanceOnPlayerInside)

// Warns and then goes away, once a hero has been near.
class ExposiveObject : public Component {
public:
    Ref<Animator> anim;
    float timeToExplode = 3;   // seconds left
    float dangerDistance = 10; // units
    FIELDS(anim, timeToExplode, dangerDistance)
    NEEDS("anim parameters: Warning")

    void Update() override {
        goingToBlow |= IsHeroWithin(dangerDistance, Position());
        if (!goingToBlow) return;
        anim->SetTrigger("Warning");
        timeToExplode -= Time::Delta();
        if (timeToExplode <= 0) Destroy(Object());
    }

private:
    bool goingToBlow = false;
};
COMPONENT(ExposiveObject)
