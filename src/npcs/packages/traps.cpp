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

bool MayBeTrap(const InteractableItem& item) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || TorvexMultiplayer::IsClient() || !item.GetComponent<SketchTrapObjectSpawner>()) return false;
    // The chaos monster's box may start after the fight, when the room no longer names the monster.
    if (NameHas(room->description.name, kChaosRoom)) return false;
    if (room->packageSeenInGame) return false; // after Continue a box that was none doesn't become one
    const World& world = *World::FindInstance();
    return !GameData::FindInstance()->BuildVersion()->isExpoBuild && room != world.secretLevel &&
           world.worldSubIndex != 0 && !item.challengeRewardPackage && !room->isSketchTrapLevel &&
           !room->hasSecretEntrance && !std::ranges::count(kHonestNpcs, room->hasNPC);
}
}

// Decides whether the item is a trap. For each hero who has the audience's handicap for that, it is decided anew.
void InteractableItem::RollTraps() {
    isSkullTrap = false;
    isMonsterTrap = false;
    if (!MayBeTrap(*this)) return;
    RollTrap(kTrapChance);
    for (const Hero& hero : SessionData::FindInstance()->activePlayers)
        if (ItemValue(hero, Modifier::StreamBonusChallengeMoreChaos) > 0) RollTrap(kChaosTrapChance);
}

// Some rooms have no space for skulls, or for the monster.
void InteractableItem::RollTrap(int chance) {
    const bool allowsSkulls = !levelSettings || levelSettings->isSkullTrapPackagePossible;
    const bool allowsMonster = !levelSettings || levelSettings->isMimicTrapPackagePossible;
    isSkullTrap = Rolls(chance) && allowsSkulls;
    isMonsterTrap = !isSkullTrap && Rolls(chance) && allowsMonster;
}

// The skulls come out, and their blockade locks the box until they are dead. A box that has no blockade can be opened
// at the next press.
void InteractableItem::EnableSkullTrap() {
    SketchTrapObjectSpawner& spawner = *GetComponent<SketchTrapObjectSpawner>();
    if (sketchBlockade) {
        sketchBlockade->SetActive(true);
        FlashWhite(Position());
        if (!spawner.alreadySpawned) spawner.Spawn();
        CurrentRoom()->isHalfSketchActive = true;
    }
    afterTrap = true;
    EnableSkullTrapMessage::Send(player->playerIndex, *this, spawner.numberOfObjectsToSpawn);
}

void InteractableItem::EnablePackageMonster() {
    if (isGoingToBeDestroyed) return;
    FlashWhite(Position());
    SketchTrapObjectSpawner& spawner = *GetComponent<SketchTrapObjectSpawner>();
    if (!spawner.alreadySpawned) spawner.SpawnPackageMonster();
    CurrentRoom()->isHalfSketchActive = true;
    EnableMonsterTrapMessage::Send(player->playerIndex, *this);
    StartRoutine(DestroyPackage(Object(), 0));
}
