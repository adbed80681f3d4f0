// The soak run: it carries the hero through all pages, to show what grows or breaks over hours.
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/session_messages.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/start/common_elements_loader.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"
#include "npcs/secret_entrance.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// Seconds in a room.
constexpr float kSoakKillsAfter = 0.15f, kSoakKillsBossAfter = 1, kSoakOpensAfter = 0.3f, kSoakMovesAfter = 1;
// Seconds of the cooldown.
constexpr float kSoakPageTurn = 1.25f, kSoakTurnToBoss = 10.5f, kSoakBossRoom = 8;
constexpr float kSoakOpensBelow = 4, kSoakPausesBelow = 1;
constexpr int kSoakGold = 1000;

// A secret entrance would lead away from here, and a package can't be opened before it has started.
bool CanBeOpened(const Ref<InteractableItem>& item) {
    if (!item || dynamic_cast<SecretEntrance*>(item.Get())) return false;
    const auto* package = dynamic_cast<Package*>(item.Get());
    return !package || package->wasStartCalled;
}
}

// Called in each frame of a soak run: kills, opens and moves on, each when it is time for that.
void DeveloperTools::AutomatedLoading() {
    if (CommonElementsLoader::isMainMenu || TorvexMultiplayer::IsClient()) return;
    const World& world = *World::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    const bool isBossPage = world.worldSubIndex == kMainBossPage, timeRuns = !Time::IsPaused();
    if (timeRuns && !enemiesKilled) KillEnemiesWhenDue(world.levelTimer, isBossPage);
    isPlayerImmortal = true;
    activationCooldown -= Time::Delta();

    // Whatever is opened or stored now shows how many pages there have been.
    GameData::FindInstance()->heroStats[StatsNames::IntrestPointsDiscovered] = totalWorldsChecked;
    session.goldenInk = totalWorldsChecked;
    const bool isTimeToOpen = world.levelTimer > kSoakOpensAfter && activationCooldown < kSoakOpensBelow;
    if (isBossPage && timeRuns && isTimeToOpen) OpenItemOfBossPage();
    if (isBossPage && activationCooldown < kSoakPausesBelow) GamePauseMessage::Send(true);
    session.goldenInk = kSoakGold;
    session.player->playerData.Health = session.player->playerData.MaxHealth - 1;
    MoveOnWhenDue();
}

void DeveloperTools::KillEnemiesWhenDue(float secondsInRoom, bool isBossPage) {
    const float killsAfter = isBossPage ? kSoakKillsBossAfter : kSoakKillsAfter;
    if (secondsInRoom <= killsAfter) return;
    if (isBossPage) Log("");
    enemiesKilled = true;
    KillAllEnemies();
}

// Goes on to a room of the page, and after that to the next page.
void DeveloperTools::MoveOnWhenDue() {
    const World& world = *World::FindInstance();
    const bool isLoading = !world.isDoneLoading && world.currentlyLoadedLevel;
    const bool isTimeToMove = world.levelTimer > kSoakMovesAfter && activationCooldown < 0;
    if (isLoading || !isTimeToMove) return;
    const bool hasSeenPage = levelsCheckedThisWorld > 0 || world.worldSubIndex >= kMainBossPage;
    if (hasSeenPage)
        FinishPage();
    else
        VisitRandomRoom();
}

void DeveloperTools::OpenItemOfBossPage() {
    if (interactableItemUsed) return;
    const Ref<InteractableItem> item = FindFirstIn<InteractableItem>(Scenes::Active());
    if (!CanBeOpened(item)) return;
    item->player = SessionData::FindInstance()->player;
    item->OpenPackage();
    interactableItemUsed = true;
}

// Turns the page. After the last one of a book a new run begins in the next book.
void DeveloperTools::FinishPage() {
    World& world = *World::FindInstance();
    levelsCheckedThisWorld = 0;
    ++totalWorldsChecked;
    const bool isBeforeBoss = world.worldSubIndex == kMainBossPage - 1 && world.worldIndex < kEpilogue - 1;
    activationCooldown = isBeforeBoss ? kSoakTurnToBoss : kSoakPageTurn;
    interactableItemUsed = false;

    const bool isEpilogue = world.worldIndex == kEpilogue && world.worldSubIndex == 0;
    const bool isLastPage = world.worldSubIndex == kMainBossPage || isEpilogue || world.isTutorial;
    if (isLastPage) {
        UIRoot::Get()->PauseMenuPanel()->ResetSession(); // after a fade, and so in the book that is chosen here
        if (!world.isTutorial) world.startingWorldIndex = (world.startingWorldIndex + 1) % kEpilogue;
        return;
    }
    DeveloperToolsMessage::Send(DeveloperToolsMessage::DeveloperToolsID::GoToNextWorld);
    DeveloperGoToNextWorld();
    enemiesKilled = false;
}

// Takes the heroes into any room of the page.
void DeveloperTools::VisitRandomRoom() {
    World& world = *World::FindInstance();
    ++levelsCheckedThisWorld;
    World::Room room; // the page's grid has empty places
    while (!room) {
        const int column = Random(0, world.worldWidth);
        room = world.levelsGrid.At(column, Random(0, world.worldHeight));
    }
    if (room->HasBoss()) activationCooldown = kSoakBossRoom;
    FastTravelMessage::Send(*room, {});
    world.ChangeRoom(room);
    enemiesKilled = false;
    interactableItemUsed = false;
}
