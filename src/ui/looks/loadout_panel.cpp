/*
 * Lets a player pick the weapon, melee weapon, grenade and super power with which a hero starts.
 * Edit makes a hero the current one, refreshes the buttons and then writes the names, which rely
 * on the numbers and locks that the buttons have just got. A click goes from an unlocked button to
 * its panel, which stores the number in the hero, has him take the gear and calls Edit again.
 * Between clicks, Update rewrites the names when the selection moves.
 */
#include "coop/torvex_multiplayer.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/loadout/rhythm_item.h"
#include "hero/platformer_character_2d.h"
#include "npcs/item_info.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/challenge_views.h"
#include "ui/looks/hero_picture.h"
#include "ui/widgets/localized_text_label.h"

namespace {
using GearSlot = GameData::PlayerCustomizableType;

constexpr Color kLockedGear{0.08f, 0.05f, 0.12f, 0.55f};
}

// One firearm, melee weapon, grenade or super power that a hero can begin a run with.
class LoadoutButton : public Component {
public:
    Ref<Image> icon;
    Ref<SceneObject> padlock, selected_02;
    GameData::ChallengeType requiredChallenge = GameData::ChallengeType::None;
    // This number is also what Choose stores in the hero, so it must fit the order of his list.
    int itemInGroupIdx = 0; // the place in the hero's list; a power's button gets it from its power
    Powers connectedSuperPower = Powers::None;
    FIELDS(icon, padlock, selected_02, requiredChallenge, itemInGroupIdx, connectedSuperPower)
    OPERATIONS(Choose)

    bool isUnlocked = false;

    // Callers rule out None first, which stands for an item without a challenge.
    GameData::Challenge& Challenge() const { return GameData::FindInstance()->challenges.at(Index(requiredChallenge)); }

    std::string UnlockCondition() const {
        if (requiredChallenge == GameData::ChallengeType::None)
            return LocalizedText("MainMenu.Handbook.Loadout.Unlock.Skill");
        return ChallengeToWin(Challenge(), ChallengeText(Challenge(), ""));
    }

    // `isBought` unlocks an item that comes with a skill in place of a challenge.
    void CheckIfIsUnlocked(bool isBought) {
        // This comes before the test for 0 below. It also means that the hero's list of powers has
        // to follow the order of Powers: the power with value 3 shows the item at place 3.
        if (connectedSuperPower != Powers::None) itemInGroupIdx = int(connectedSuperPower);
        // Counts only for items without a challenge. A first item that requires one stays locked
        // until it is completed.
        const bool isForEverybody = itemInGroupIdx == 0 || connectedSuperPower == Powers::IceBlast;
        if (requiredChallenge == GameData::ChallengeType::None)
            isUnlocked = isForEverybody || isBought;
        else
            isUnlocked = Challenge().isCompleted;
        // Padlock and colour are set in both cases, because the same button serves the other hero
        // after a swap.
        padlock->SetActive(!isUnlocked);
        icon->color = isUnlocked ? Color{} : kLockedGear;
    }

    // Defined below LoadoutPanel, whose full definition it needs.
    void Choose();
};
COMPONENT(LoadoutButton)

// The handbook's page on which each hero's starting gear is chosen.
class LoadoutPanel : public Component {
public:
    struct Group {
        GearSlot slot = GearSlot::Weapon;
        Ref<Text> text; // names the selected item of this group, or else the chosen one
        std::vector<Ref<LoadoutButton>> buttons;
        std::string sound;
        FIELDS(slot, text, buttons, sound)
    };

    std::vector<Group> groups;
    Ref<HeroPicture> playerRender;
    Ref<SceneObject> unlockConditions; // says how the selected item is earned
    FIELDS(groups, playerRender, unlockConditions)
    OPERATIONS(SwapPlayer)

    void Choose(const LoadoutButton& button) {
        const Group& group = GroupOf(button);
        if (IsGearGiven(group)) return;
        PlatformerCharacter2D& hero = *chosenPlatformerCharacter2D;
        // HandOver is told the slot but not the number, so the number is stored first.
        hero.GetPlayerCustomizable(group.slot).value = button.itemInGroupIdx;
        // The profile keeps what this player chooses for his own hero.
        const bool isOwnHero = hero.isLocalPlayer && (hero.playerIndex == 0 || TorvexMultiplayer::IsClient());
        // In local co-op the second hero has index 1 and leaves the profile alone; on a client, a
        // local hero with index 1 is written to it.
        if (isOwnHero)
            GameData::FindInstance()->playerCustomizables.at(Index(group.slot)).value = button.itemInGroupIdx;
        HandOver(hero, group.slot);
        SoundTrigger::PlayUISound(group.sound);
        // Comes after HandOver, since the mark on a power is read from the power that the hero
        // then has.
        Edit(hero);
    }

    void SwapPlayer() {
        const auto& heroes = SessionData::FindInstance()->players;
        // Wraps around: with two heroes, index 1 leads to (1 + 1) % 2 = 0. A lone hero is followed
        // by himself.
        Edit(heroes[size_t(chosenPlatformerCharacter2D->playerIndex + 1) % heroes.size()]);
    }

    void Enabled() override {
        const size_t ownHero = TorvexMultiplayer::IsHost() ? 0 : 1;
        Edit(SessionData::FindInstance()->players.at(ownHero));
    }

    void Update() override {
        // A copy, because KeepSelectionOn overwrites lastSelected. When that falls back to the
        // page's first button it leaves lastSelected as it is, so the names follow in a later
        // frame.
        const Ref<SceneObject> before = lastSelected;
        KeepSelectionOn(Object(), lastSelected);
        if (lastSelected != before) WriteNames();
    }

private:
    // Null matches no button of a filled list. WriteNames relies on this when no item is selected.
    static bool Has(const Group& group, const LoadoutButton* button) {
        return std::ranges::any_of(group.buttons, [&](const auto& each) { return each.Get() == button; });
    }

    // The button must be listed in one of the groups.
    const Group& GroupOf(const LoadoutButton& button) const {
        return *std::ranges::find_if(groups, [&](const Group& group) { return Has(group, &button); });
    }

    // The rhythm mode gives every hero the same.
    static bool IsGearGiven(const Group& group) { return bool(RhythmItem(group.slot)); }

    static void HandOver(PlatformerCharacter2D& hero, GearSlot slot) {
        switch (slot) {
        case GearSlot::Weapon: hero.ResetDefaultWeapon(); break;
        case GearSlot::Melee: hero.SetDefaultMeleeWeapon(); break;
        case GearSlot::Grenade: hero.ResetGrenade(); break;
        default: hero.ResetSuperPower();
        }
    }

    int ChosenIn(const Group& group) const {
        PlatformerCharacter2D& hero = *chosenPlatformerCharacter2D;
        if (group.slot == GearSlot::SuperPower) return int(hero.power);
        const int chosen = hero.GetPlayerCustomizable(group.slot).value;
        // With three unlocked grenades the valid numbers are 0 to 2, so a stored 3 counts as 0
        // here. The hero's stored value stays unchanged.
        const bool wasSold = group.slot == GearSlot::Grenade && chosen >= std::ssize(hero.unlockedGranades);
        return wasSold ? 0 : chosen;
    }

    const ItemInfo& ItemOf(const Group& group, int index) const {
        // A given item comes first, so the index doesn't matter in that case.
        if (const Ref<SceneObject> given = RhythmItem(group.slot)) return *given->GetComponent<ItemInfo>();
        return *ItemsFor(group.slot).at(size_t(index))->GetComponent<ItemInfo>();
    }

    const std::vector<Ref<SceneObject>>& ItemsFor(GearSlot slot) const {
        const PlatformerCharacter2D& hero = *chosenPlatformerCharacter2D;
        switch (slot) {
        case GearSlot::Weapon: return hero.defaultFirearm;
        case GearSlot::Melee: return hero.defaultMeleeWeapons;
        case GearSlot::Grenade: return hero.defaultGrenades;
        default: return hero.basicSuperPowersPrefabs;
        }
    }

    // Shows this hero's gear, which can then be changed.
    void Edit(const Ref<PlatformerCharacter2D>& hero) {
        // Set before all else, as the helpers below read their lists and choices from this hero.
        chosenPlatformerCharacter2D = hero;
        hero->UnlockWeapons();
        for (const Group& group : groups)
            for (const Ref<LoadoutButton>& button : group.buttons) ShowButton(*button, group);
        playerRender->Show(hero);
        WriteNames();
    }

    void ShowButton(LoadoutButton& button, const Group& group) const {
        const bool isGiven = IsGearGiven(group); // then it stands there alone
        button.Object().SetActive(!isGiven || &button == group.buttons[0].Get());
        // Only grenades can be bought. With two unlocked, buttons 0 and 1 pass and button 2
        // doesn't.
        const bool isBought = group.slot == GearSlot::Grenade &&
                              button.itemInGroupIdx < std::ssize(chosenPlatformerCharacter2D->unlockedGranades);
        // Must precede the next two lines: it gives a power's button the number by which they find
        // its picture and mark.
        button.CheckIfIsUnlocked(isBought);
        button.icon->sprite = ItemOf(group, button.itemInGroupIdx).interfaceImage;
        button.selected_02->SetActive(isGiven || button.itemInGroupIdx == ChosenIn(group));
    }

    // Each group names its selected item, or else the chosen one. A locked item also says how it is earned.
    void WriteNames() const {
        // The selection may also be another widget, which has no LoadoutButton; then each group
        // names its chosen item.
        const Ref<LoadoutButton> selected = lastSelected ? lastSelected->GetComponent<LoadoutButton>() : nullptr;
        for (const Group& group : groups) {
            const int named = Has(group, selected.Get()) ? selected->itemInGroupIdx : ChosenIn(group);
            const std::string key = group.slot == GearSlot::SuperPower ? "SuperPower." + NameOf(Powers(named))
                                                                       : "Item." + ItemOf(group, named).nameOfItem;
            group.text->text = LocalizedText(key);
        }
        const bool isLocked = selected && !selected->isUnlocked;
        unlockConditions->SetActive(isLocked);
        if (isLocked) unlockConditions->GetComponentInChildren<Text>(kInactiveToo)->text = selected->UnlockCondition();
    }

    Ref<PlatformerCharacter2D> chosenPlatformerCharacter2D;
    Ref<SceneObject> lastSelected;
};
COMPONENT(LoadoutPanel)

void LoadoutButton::Choose() {
    // A click on a locked item changes nothing.
    if (isUnlocked) GetComponentInParent<LoadoutPanel>()->Choose(*this);
}
