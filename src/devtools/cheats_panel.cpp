/*
 * Turns clicks in the developers' menu into changes of the running game, either directly on the
 * session, the world and the profile or through DeveloperTools. Some methods lead to another panel
 * instead, by way of SwitchTo, which hides this one. CheatsWeaponModifier is such a panel, and
 * each CheatModifierBtn puts its modifier on a gun. What the toggles switch is kept in
 * DeveloperTools, not in the menu, so it outlasts the closing of the panel.
 */
#include "devtools/cheats_panel.h"

#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "core/game_master.h"
#include "devtools/cheat_items_panel.h"
#include "devtools/cheats_boss_panel.h"
#include "devtools/developer_tools.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"
#include "progression/tutorial.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;
constexpr int kInk = 1000, kSkillPoints = 10, kHealth = 20, kDeadlyDamage = 1000;
}

// The panel of the buttons below.
class CheatsWeaponModifier : public DeveloperPanel {
public:
    Ref<SceneObject> buttons; // their parent
    FIELDS(buttons)

    void Enabled() override {
        DeveloperPanel::Enabled();
        GameplayTools::HighlightFirstButton(buttons);
    }
};
COMPONENT(CheatsWeaponModifier)

// Each click adds its modifier once more to the gun of the hero whose device was used last.
class CheatModifierBtn : public Component {
public:
    Modifier modifier = Modifier::Armor;
    FIELDS(modifier)

    void AddModifierToWeapon() {
        const SessionData& session = *SessionData::FindInstance();
        Hero target = session.player;
        // The session's player stays the target if no living hero's controller has the device.
        // Heroes without a controller are passed over.
        for (const Hero& hero : session.alivePlayers)
            if (hero->controller && hero->controller->Has(Input::LastActive())) target = hero;
        const PlayerWeaponController& hands = *target->playerWeaponController;
        const Ref<ItemInfo> gun = hands.GetFirearm(hands.chosenSlot)->GetComponent<ItemInfo>();
        // The modifier is appended and replaces nothing, so two clicks leave two entries of the
        // same kind on the gun. The inventory recalculates afterwards, when the new entry is
        // already in the list.
        gun->properties.push_back({modifier, Inventory::GetDefaultValueForItem(modifier)});
        target->inventory->RecalculateModifiers();
    }
    OPERATIONS(AddModifierToWeapon)

    void Start() override { GetComponentInChildren<Text>()->text = NameOf(modifier); }
};
COMPONENT(CheatModifierBtn)

void CheatsPanel::Enabled() {
    DeveloperPanel::Enabled();
    GameplayTools::HighlightFirstButton(buttons);
}

void CheatsPanel::MakePlayerImmortal() {
    DeveloperTools::DeveloperTogglePlayerImmortal();
}

void CheatsPanel::NextPage() {
    if (!CurrentRoom()) return; // on the title it would begin behind the menu
    // The message makes a developer build on the other device take the same step in
    // ProcessRemoteAction, while the next call takes it here.
    DeveloperToolsMessage::Send(DeveloperToolsMessage::DeveloperToolsID::GoToNextWorld);
    DeveloperTools::DeveloperGoToNextWorld();
}

void CheatsPanel::RevealMap() {
    World::FindInstance()->worldMap->DevModeRevealMap();
}

void CheatsPanel::AddInk() {
    SessionData::FindInstance()->player->ConsumeInk(kInk, false);
}

void CheatsPanel::AddSkillPoint() {
    GameData::FindInstance()->actualSkillPointCounter() += kSkillPoints;
}

void CheatsPanel::AddHP() {
    SessionData& session = *SessionData::FindInstance();
    for (const Hero& hero : session.activePlayers) session.AddHP(hero, kHealth, true);
}

void CheatsPanel::KillPlayers() {
    DamageInfo blow;
    blow.source = DamageSource::Death;
    // The loop runs over a copy of the list, so that a death which changes activePlayers can't
    // upset the iteration.
    for (const Hero& hero : std::vector(SessionData::FindInstance()->activePlayers))
        hero->DamagePlayer(kDeadlyDamage, {0, 0, 1}, blow);
}

void CheatsPanel::StartCoop() {
    const std::vector<Ref<Controller>> pads = Input::Controllers(ControllerType::Joystick);
    // One active hero means that the click starts coop; with two heroes isAlone is false and the
    // same click ends it. The second pad is handed over if there are at least two, so with one pad
    // or none the argument is null.
    const bool isAlone = SessionData::FindInstance()->activePlayers.size() == 1;
    GameMaster::SetCoopActive(isAlone, pads.size() >= 2 ? pads[1] : nullptr, false);
}

void CheatsPanel::SkipTutorial() {
    Tutorial::SkipTutorial(true);
}

// For a room that is missing, ToggleBenchmarkLevel asks the world to load it, and a second click leads there.
void CheatsPanel::BenchmarkScene(int index) {
    Tutorial::SkipTutorial(false);
    World& world = *World::FindInstance();
    // An index beyond the list or an empty entry ends the method here, when the tutorial has
    // already been skipped.
    if (index >= ssize(world.benchmarkLevel) || !world.benchmarkLevel[size_t(index)]) return;
    // Cleared before the toggle, so that the world counts as still loading when it is asked for a
    // room without a scene.
    if (!world.benchmarkLevel[size_t(index)]->loadedScene) world.isDoneLoading = false;
    world.ToggleBenchmarkLevel(index);
}

void CheatsPanel::IncreaseCombo() {
    DeveloperTools::IncreaseCombo();
}

void CheatsPanel::KillEpilogueMiniBossesStats() {
    using enum DamageSource;
    // The wins are added to the run's heroStats. The profile has its own winCount, which
    // UnlockContent raises.
    for (const DamageSource boss : {W04DemonBoss, W04VikingBoss, W04VampireBoss})
        ++SessionData::FindInstance()->heroStats.winCount.at(Index(boss));
}

void CheatsPanel::UnlockContent() {
    DeveloperTools::UnlockContent();
}

void CheatsPanel::AutomateLoading() {
    DeveloperTools::automateLoading = !DeveloperTools::automateLoading;
    // Both texts are emptied when the switch goes off, so that nothing written up to then remains.
    // Switching it on leaves them as they are.
    if (!DeveloperTools::automateLoading) {
        DeveloperTools::persistentDebugText.clear();
        DeveloperTools::debugText.clear();
    }
    ClosePanel();
}

void CheatsPanel::ImmortalEnemies() {
    DeveloperTools::immortalEnemies = !DeveloperTools::immortalEnemies;
}

void CheatsPanel::KillAllEnemies() {
    DeveloperTools::KillAllEnemies();
}

void CheatsPanel::UpscaleWeapon() {
    DeveloperTools::DeveloperUpscaleWeapon();
}

void CheatsPanel::CheatItems() {
    if (!CurrentRoom()) return; // the items come out of a package, which needs a room to stand in
    SwitchTo(*UIRoot::Get()->CheatItemsPanel());
}

void CheatsPanel::CheatWeaponModifier() {
    SwitchTo(*UIRoot::Get()->cheatsWeaponModifier);
}

void CheatsPanel::CheatBossesPanel() {
    if (!CurrentRoom()) return; // as with the next page
    SwitchTo(*UIRoot::Get()->cheatsBossPanel);
}

void CheatsPanel::CheatEnemiesPanel() {
    SwitchTo(*UIRoot::Get()->cheatsEnemyPanel);
}
COMPONENT(CheatsPanel)
