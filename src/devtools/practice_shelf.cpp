// The shelves of the shooting range, which lend weapons and items.
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/input/input_player.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/hand_over.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "presentation/devices/android_input.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/popups/action_popups.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr float kApart = 3;        // units from one stand to the next
constexpr float kAbove = 2;        // units: a hero higher up is jumping past
constexpr Vec2 kShown{2.6f, 1.5f}; // units that the picture may fill

// The first gun that a hero takes leaves it the one it had, in the backpack.
void LendGun(PlatformerCharacter2D& hero, const Ref<SceneObject>& original) {
    PlayerWeaponController& hands = *hero.playerWeaponController;
    if (hands.firearmsInBackpack.empty()) {
        for (const Ref<Firearm>& gun : hands.firearms) gun->Object().SetActive(false);
        hands.firearmsInBackpack = hands.firearms;
        hands.firearms.clear();
    }
    hero.ChangeWeaponTo(Instantiate(original, Ref<SceneObject>(hero.Object())));
    hero.inventory->RecalculateModifiers();
}

// Lends one item at a time, so that its effect can be seen. Taking the same item again returns it.
void LendTrinket(PlatformerCharacter2D& hero, const Ref<SceneObject>& original) {
    const std::string name = original->GetComponent<ItemInfo>()->nameOfItem;
    bool hadIt = false;
    for (const Ref<SceneObject>& old : hero.inventory->GetAllItemsOfTypeOther()) {
        if (old->GetComponent<ItemInfo>()->nameOfItem == name) hadIt = true;
        hero.inventory->Remove(old);
    }
    if (!hadIt) hero.inventory->Wear(Instantiate(original)->GetComponent<InventoryItem>(), true);
}

void Lend(PlatformerCharacter2D& hero, const Ref<SceneObject>& original) {
    switch (original->GetComponent<ItemInfo>()->itemType) {
    case ItemInfo::ItemType::Firearm: LendGun(hero, original); break;
    case ItemInfo::ItemType::Melee: hero.ChangeMeleeWeaponTo(Instantiate(original)); break;
    case ItemInfo::ItemType::Other: LendTrinket(hero, original); break;
    default: HandOver(hero, original);
    }
}
}

// Shows one item, and gives a copy to every hero who asks for it.
class PracticeStand : public Component {
public:
    Ref<SceneObject> item; // a template
    Ref<SpriteRenderer> picture;
    Ref<ActionPopUp> bubble;
    Ref<Animator> animator;
    Ref<SoundTrigger> sound;
    FIELDS(item, picture, bubble, animator, sound)

    void Start() override {
        picture->sprite = item->GetComponent<ItemInfo>()->interfaceImage;
        const Rect drawn = picture->sprite->area;
        const float scale = std::min(kShown.x / drawn.width, kShown.y / drawn.height);
        picture->Object().SetLocalScale({scale, scale, 1});
        picture->Object().SetLocalPosition(drawn.Center() * -scale);
    }

    void Update() override {
        Ref<PlatformerCharacter2D> near;
        for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
            if (!IsVisiting(*hero)) continue;
            near = hero;
            if (AsksForItem(*hero)) Give(*hero);
        }
        const bool hasChanged = near != visitor;
        visitor = near;
        if (visitor || hasChanged) AndroidInput::OfferUseButton(bool(visitor));
        if (hasChanged) GreetVisitor();
    }

private:
    bool IsVisiting(const PlatformerCharacter2D& hero) const {
        const Vec2 way = hero.Position() - Position();
        return hero.isLocalPlayer && std::abs(way.x) < kApart / 2 && std::abs(way.y) <= kAbove;
    }
    static bool AsksForItem(const PlatformerCharacter2D& hero) {
        return hero.isInControl && !hero.blockUseInput && hero.controller->WasPressed("Use2");
    }
    void Give(PlatformerCharacter2D& hero) {
        Lend(hero, item);
        animator->SetTrigger("Taken");
        sound->Play(Object());
    }
    // Shows the item's name while somebody is there.
    void GreetVisitor() {
        animator->SetBool("Near", bool(visitor));
        const std::string name = LocalizedText("Item." + item->GetComponent<ItemInfo>()->nameOfItem);
        bubble->SetPopupText(visitor, visitor ? "#Use2# " + name : "");
    }

    Ref<PlatformerCharacter2D> visitor; // the hero who is near, if any
};
COMPONENT(PracticeStand)

// A row of stands, from its own place to the right.
class PracticeShelf : public Component {
public:
    Ref<PracticeStand> stand; // a template, like the items
    std::vector<Ref<SceneObject>> items;
    FIELDS(stand, items)

    void Start() override {
        for (size_t i = 0; i < items.size(); ++i) {
            const Ref<PracticeStand> placed = Instantiate(stand, Ref<SceneObject>(Object()));
            placed->Object().SetLocalPosition({kApart * float(i), 0});
            placed->item = items[i];
        }
    }
};
COMPONENT(PracticeShelf)
