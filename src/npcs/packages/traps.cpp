// Packages that are traps: skulls come out when a hero uses one, or it is a monster itself.
#include "common/current.h"
#include "common/odds.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/start/build_version.h"
#include "hazards/dependent_object_spawner_on_start.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "world/generator/room_names.h"
#include "world/props/level_settings.h"
#include "world/world.h"

namespace {
constexpr int kTrapChance = 2, kChaosTrapChance = 20; // percent, for each kind of trap
constexpr NPCType kHonestNpcs[] = {NPCType::GeneralStartPage,  NPCType::NinjaStartPage,
                                   NPCType::General,           NPCType::ChaosPackageMonster,
                                   NPCType::InkmasterUnlocker, NPCType::StreamPageChallenge};

// Rooms that have another danger, secret or task in store have no traps.
bool IsFreeOfTraps(const Level& room) {
    // The chaos monster's box may start after the fight, when the room no longer names the monster.
    const bool isOfChaosMonster = NameHas(room.description.name, kChaosRoom);
    const bool isSecretRoom = &room == World::FindInstance()->secretLevel.get();
    const bool isOfHonestNpc = std::ranges::count(kHonestNpcs, room.hasNPC) > 0;
    return isOfChaosMonster || isSecretRoom || isOfHonestNpc || room.isSketchTrapLevel || room.hasSecretEntrance;
}

// The host decides for both devices which items are traps.
bool MayBeTrap(const InteractableItem& item) {
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool canSpringTrap = bool(item.GetComponent<SketchTrapObjectSpawner>());
    if (!room || !canSpringTrap || TorvexMultiplayer::IsClient()) return false;
    if (room->packageSeenInGame) return false; // after Continue a box that was none doesn't become one
    if (IsFreeOfTraps(*room) || item.challengeRewardPackage) return false;
    const bool isFirstPage = World::FindInstance()->worldSubIndex == 0;
    return !isFirstPage && !GameData::FindInstance()->BuildVersion()->isExpoBuild;
}

// The skulls come out, and the blockade locks the box until they are dead.
void ReleaseSkulls(const InteractableItem& box, SketchTrapObjectSpawner& skulls) {
    box.sketchBlockade->SetActive(true);
    FlashWhite(box.Position());
    if (!skulls.alreadySpawned) skulls.Spawn();
    CurrentRoom()->isHalfSketchActive = true;
}
}

// Decides whether the item is a trap. For each hero who has the audience's handicap for that, it is decided anew, with
// more chance. Only the last decision counts.
void InteractableItem::RollTraps() {
    isSkullTrap = false;
    isMonsterTrap = false;
    if (!MayBeTrap(*this)) return;
    RollTrap(kTrapChance);
    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        if (ItemValue(hero, Modifier::StreamBonusChallengeMoreChaos) > 0) RollTrap(kChaosTrapChance);
}

// Makes the item a trap by chance. Some rooms have no space for skulls, or for the monster.
void InteractableItem::RollTrap(int chance) {
    const bool allowsSkulls = !levelSettings || levelSettings->isSkullTrapPackagePossible;
    const bool allowsMonster = !levelSettings || levelSettings->isMimicTrapPackagePossible;
    const bool rollsSkulls = Rolls(chance);
    isSkullTrap = rollsSkulls && allowsSkulls;
    isMonsterTrap = false;
    if (isSkullTrap) return;
    const bool rollsMonster = Rolls(chance);
    isMonsterTrap = rollsMonster && allowsMonster;
}

// Called when a hero wants to open a box that is a trap, which is sprung by that. A box without a blockade has no
// skulls either, and can be opened at the next press.
void InteractableItem::EnableSkullTrap() {
    SketchTrapObjectSpawner& skulls = *GetComponent<SketchTrapObjectSpawner>();
    if (sketchBlockade) ReleaseSkulls(*this, skulls);
    afterTrap = true;
    EnableSkullTrapMessage::Send(player->playerIndex, *this, skulls.numberOfObjectsToSpawn);
}

// The box was a monster all along, which appears in its place.
void InteractableItem::EnablePackageMonster() {
    if (isGoingToBeDestroyed) return;
    FlashWhite(Position());
    SketchTrapObjectSpawner& spawner = *GetComponent<SketchTrapObjectSpawner>();
    if (!spawner.alreadySpawned) spawner.SpawnPackageMonster();
    CurrentRoom()->isHalfSketchActive = true;
    EnableMonsterTrapMessage::Send(player->playerIndex, *this);
    StartRoutine(DestroyPackage(0));
}
