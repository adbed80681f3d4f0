#include "devtools/quick_start.h"

#include "combat/damage/traits.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/stored_run.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/boss_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_generator.h"

namespace {
void PutMenuAway() {
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    menu.currentPanel = MainMenu::Panel::None;
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
    menu.DeactivateBackground();
    menu.BlackBackground(false);
    menu.Object().SetActive(false);
}

// The game stands still until its page is there.
Routine PlayWhenLoaded() {
    const Ref<World> world = World::FindInstance();
    world->canStartLoading = true;
    GameMaster::gm->Pause(world->Object());
    co_await Until([world] { return world->isDoneLoading || !world->HasGrid(); });
    if (!world->HasGrid()) co_return; // there was no page, and the menu is on its way
    if (!UIRoot::Get()->GetComponentInChildren<BossUI>()) GameplayTools::InGameUI(true);
    GameMaster::gm->UnPause(world->Object());
}

int PageOf(DamageSource boss) {
    if (DamageInfo::BookOfBoss(boss) == kEpilogue) return 0; // it has no other
    return DamageInfo::IsMiniBossSource(boss) ? kMainBossPage - 1 : kMainBossPage;
}

std::string RoomOf(DamageSource boss) {
    for (const LevelDescription& room : World::FindInstance()->levelDescriptions)
        if (std::ranges::count(room.bosses, boss)) return room.name;
    throw GameError(Join("No room names ", NameOf(boss), " among its bosses"));
}

// The last boss's room lies outside the page.
Routine EnterLastRoom() {
    const Ref<World> world = World::FindInstance();
    co_await Until([world] { return world->isDoneLoading; });
    co_await Seconds(0.1f);
    world->ToggleMrScrivoLevel();
}

// A plain gun of this book, and a piece of clothing for each page before this one.
void Equip(const Ref<PlatformerCharacter2D>& hero, int pagesPlayed) {
    const Ref<SceneObject> box = Instantiate(PrefabReference::GetInstance()->package);
    box->SetActive(false);
    Package& giver = *box->GetComponent<Package>();
    giver.player = hero;
    giver.isBasic = true;
    giver.storedItems = giver.GetFinalPossibleItemsList();
    Package::PickUpItem(giver.CreateItem(PrefabReference::GetPrefab("AssaultRifle")), hero, -1, true);
    for (int type = 0; type < std::min(pagesPlayed, int(ItemType::Shoulder) + 1); ++type)
        if (const Ref<SceneObject> piece = giver.CreateItem(giver.GetChosenItem(ItemType(type))))
            Package::PickUpItem(piece, hero, -1, false);
    hero->inventory->RecalculateModifiers();
    DestroyNow(box);
}
}

// Begins a run on that page of that book, without the menus.
void QuickStart::NewRun(int worldIndex, int worldSubIndex) {
    GameData::FindInstance()->difficultyPanelShown = true; // or the menus would ask before they lead anywhere
    World& world = *World::FindInstance();
    PutMenuAway();
    world.startingWorldIndex = worldIndex;
    GameplayTools::RestartGame(worldIndex, true);
    if (worldSubIndex > 0) {
        world.worldSubIndex = worldSubIndex;
        world.GoToNextWorld();
    }
    world.StartRoutine(PlayWhenLoaded());
}

// Turns to a page with that boss, in the run that is played. The last boss needs no `room`.
void QuickStart::BeginPageWith(DamageSource boss, const std::string& room) {
    World& world = *World::FindInstance();
    world.worldIndex = DamageInfo::BookOfBoss(boss);
    world.worldSubIndex = PageOf(boss);
    if (HasTrait(boss, Trait::FinalBoss)) {
        world.GoToNextWorld();
        world.StartRoutine(EnterLastRoom());
        return;
    }
    world.cheatedChosenBoss = boss;
    world.isCheatedLevel = true;
    WorldGenerator::initialLevel = room;
    world.CreateNewWorld();
    world.FinishGoingToNextWorld();
}

// Begins a run in the boss's room, with what a hero usually has by then.
void QuickStart::BossFight(DamageSource boss) {
    World& world = *World::FindInstance();
    const int book = DamageInfo::BookOfBoss(boss);
    NewRun(book);
    if (HasTrait(boss, Trait::FinalBoss))
        world.StartRoutine(EnterLastRoom());
    else
        BeginPageWith(boss, RoomOf(boss));
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        Equip(hero, book * (kMainBossPage + 1) + world.worldSubIndex);
}

// Returns false when no run is stored, or when it is refused.
bool QuickStart::Continue() {
    GameData& data = *GameData::FindInstance();
    GameData::CheckCanContinueLastGame();
    if (!GameData::canContinueLastGame || !data.AcceptStoredRun()) return false;
    data.continuingLastGame = true;
    NewRun(StoredRun::Look().comic);
    return true;
}
