// Cheats: what developers do to the running game.
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "enemies/paths/follow_path.h"
#include "hazards/sketch_level_trap.h"
#include "hazards/traps/fire_cannon_01.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"
#include "presentation/sketch_switches.h"
#include "ui/looks/custom_head_btn.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"
#include "world/variants/choose_by_world.h"
#include "world/variants/choose_color.h"
#include "world/world.h"
#include "world/world_map.h"

void DeveloperTools::DeveloperUpscaleWeapon() {
    constexpr int kFactor = 10, kMostDamage = 10'000'000; // far from where a hit's sums would overflow
    // Only the guns in firearms are changed, not those in the backpack. A damage of 50 becomes
    // 500, and 2,000,000 would become 20,000,000 but is cut to 10,000,000. A gun at the limit
    // stays there, and its product of 100,000,000 still fits an int.
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        for (const Ref<Firearm>& gun : hero->playerWeaponController->firearms)
            gun->SetDamage(std::min(kMostDamage, gun->GetDamage() * kFactor));
}

namespace {
// The profile says then that the story was played to its end, and every boss beaten.
void FinishStory(GameData& profile) {
    constexpr int kUnlockingCombo = 150;
    profile.lastStoryVariantIdx = GameData::StoryVariant::EpilogueMainBoss;
    profile.highestDifficultyCompleted = int(GameData::GameMode::Harder);
    for (int& wins : profile.heroStats.winCount) ++wins;
    int& combo = profile.heroStats[StatsNames::MaxComboAnyDifficulty];
    // The record is only ever raised: 90 becomes 150, while 200 stays.
    combo = std::max(combo, kUnlockingCombo);
}

void UnlockHeads() {
    // Closed screens are searched as well, since their buttons exist while they are inactive. The
    // change is made to the buttons themselves and not to the profile, so a button that is created
    // later is not covered by it.
    for (const Ref<CustomizeHeroUI>& screen : FindAll<CustomizeHeroUI>(Inactive::Include))
        for (const Ref<CustomHeadBtn>& head : screen->GetComponentsInChildren<CustomHeadBtn>(kInactiveToo)) {
            head->requiredComic = -1;
            head->isUnlocked = true;
        }
}

void UnlockWeapons(GameData& profile) {
    using Skill = GameData::PlayerParameterType;
    // The loop must take each challenge by reference: the tests get the address of the profile's
    // own entry, and a change to a copy would be lost.
    for (GameData::Challenge& challenge : profile.challenges)
        if (profile.IsWeaponChallenge(&challenge) || profile.IsMeleeWeaponChallenge(&challenge))
            challenge.isCompleted = true;
    // The three guns are set among the parameters of the Easy mode; those of other modes aren't
    // touched here.
    for (Skill gun : {Skill::UnlockBazooka, Skill::UnlockSniperRifle, Skill::UnlockShotgun})
        profile.playerParametersByMode(GameData::GameMode::Easy).at(Index(gun)).value = 1;
}

void UnlockBlueprints(GameData& profile) {
    for (GameData::BlueprintCollectionStatus& blueprint : profile.blueprintsStatusList) {
        blueprint.blueprintStatus = GameData::BlueprintStatus::isUnlocked;
        blueprint.itemDiscoverdStatus = GameData::ItemDiscoverStatus::itemDiscovered;
    }
}

void StopTraps() {
    // Under each root the first trap that is found is stopped, by taking away its remaining
    // enemies and its active state.
    for (const Ref<SceneObject>& root : Scenes::Active().Roots())
        if (const Ref<SketchLevelTrap> trap = root->GetComponentInChildren<SketchLevelTrap>()) {
            trap->numberOfEnemies = 0;
            trap->trapActive = false;
        }
}

// Only the room in which the heroes are stays on the page.
void RemoveOtherRooms(World& world) {
    for (int x = 0; x < world.worldWidth; ++x)
        for (int y = 0; y < world.worldHeight; ++y)
            if (World::Room& room = world.levelsGrid.At(x, y); room != world.currentLevel) room = nullptr;
}
}

// A second call adds one more win to every boss, while the other steps just set the same values
// again.
void DeveloperTools::UnlockContent() {
    GameData& profile = *GameData::FindInstance();
    FinishStory(profile);
    unlockContent = true;
    UnlockHeads();
    UnlockWeapons(profile);
    UnlockBlueprints(profile);
}

void DeveloperTools::DeveloperGoToNextWorld() {
    World& world = *World::FindInstance();
    // The index is raised first, so that InitGoToNextWorld already finds the new value.
    ++world.worldSubIndex;
    world.InitGoToNextWorld();
}

// Kills everybody in the heroes' room, as if the first hero had done it.
void DeveloperTools::KillAllEnemies() {
    // There must be an active hero, because at(0) throws on an empty list.
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->activePlayers.at(0);
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active())) {
        if (!enemy) continue; // it went with one that was killed before
        // The hero is entered before Kill, so that whatever the death sets off finds him as its
        // cause. An explosion that the enemy carries gets the same hero, for those whom its blast
        // hits.
        enemy->lastDamageSourcePlatformerCharacter2D = hero;
        if (const Ref<Explosion> blast = enemy->GetComponentInChildren<Explosion>())
            blast->sourcePlatformerCharacter2D = hero;
        enemy->Kill({}, hero);
    }
    const std::shared_ptr<Level> room = CurrentRoom(); // none on the title page
    const bool isTrapRoom = room && room->isSketchTrapLevel;
    // Comes after the killing, and with automateLoading on the traps are left running.
    if (isTrapRoom && !automateLoading) StopTraps(); // or they would send more enemies
}

void DeveloperTools::IncreaseCombo() {
    // A held left shift gives five hits for each living hero instead of one. The mark on the
    // profile is set even if nobody is alive to get a hit.
    const int hits = Input::IsHeld(Key::LeftShift) ? 5 : 1;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        for (int hit = 0; hit < hits; ++hit) hero->comboSystem->AddHit({});
    GameData::FindInstance()->cheatedComboOnPage = true;
}

// Opens some packages for the heroes, who put on whatever comes out.
void DeveloperTools::RandomizeEquipment() {
    constexpr int kPackages = 10;
    constexpr Vec3 kOutOfSight{-100, -100};
    const Ref<CustomizeHeroUI> looks = UIRoot::Get()->GetComponentInChildren<CustomizeHeroUI>(kInactiveToo);
    // Nothing is opened while the screen for the heroes' looks is showing. It is searched for
    // among inactive objects, too, but a closed or absent screen doesn't hold the packages back.
    if (looks && looks->Object().IsActive()) return;
    for (int i = 0; i < kPackages; ++i)
        Instantiate(PrefabReference::GetPrefab("Package"), kOutOfSight)->GetComponent<Package>()->autoAccept = true;
}

void DeveloperTools::ToggleTrapDifficulty() {
    isMaximumTrapDifficultySet = !isMaximumTrapDifficultySet;
    for (const Ref<FireCannon_01>& cannon : FindAll<FireCannon_01>()) {
        // Hardest means the shortest pause for a cannon and the highest speed for a follower. The
        // cannon's delay is calculated after its pause is set, so that it can follow from the new
        // value. Objects that are created later aren't changed by this call.
        cannon->pauseTime = isMaximumTrapDifficultySet ? cannon->minimumPauseTime : cannon->maximumPauseTime;
        cannon->CalculateDelayAndCurrentTime();
    }
    for (const Ref<FollowPath>& follower : FindAll<FollowPath>())
        follower->Speed = isMaximumTrapDifficultySet ? follower->maximumSpeed : follower->minimumSpeed;
}

// Gives the current room its colours anew, once all that changes in this frame and the next has happened.
Routine DeveloperTools::LevelColorsCoroutineNextFrame() {
    co_await EndOfFrame();
    co_await EndOfFrame();
    // Scene and room are looked up after the waiting, since another room may have become the
    // current one in the meantime.
    const Scene& scene = Scenes::Active();
    for (const Ref<ChooseColor>& chooser : FindAllIn<ChooseColor>(scene))
        if (chooser->isWorldColorable) chooser->SetColor(chooser->colorName);
    for (const auto& ground : FindAllIn<ChooseTerrainWorldAppearance>(scene)) ground->RefreshMaterial();
    for (const auto& ground : FindAllIn<TerrainSketchMaterialReplacement>(scene)) ground->RefreshMaterials();

    Level& room = *World::FindInstance()->currentLevel;
    room.UpdateLevelColor();
    GameOptions::UpdateDynamicLightsQualityValue();
    World::ReplaceSpritesDefaultInCurrentLevel();
    // Done a second time because the sprites have been replaced since the first, and the colour
    // has to be applied to the room as it is now.
    room.UpdateLevelColor();
}

// Opens the running game to friends. `clearLevels` leaves them only the current room.
void DeveloperTools::InitializeDevOnlineMultiplayerSession(bool clearLevels) {
    World& world = *World::FindInstance();
    if (clearLevels) {
        // While levels are still to be loaded, the grid and the game state are left alone. The
        // secret, story and mrScrivo levels have fields of their own, which RemoveOtherRooms
        // doesn't reach, so they are dropped separately and in either case.
        if (!world.needToLoadLevels) {
            RemoveOtherRooms(world);
            GameMaster::gm->SetGameState(GameMaster::GameState::Gameplay);
        }
        world.secretLevel = nullptr;
        world.storyLevel = nullptr;
        world.mrScrivoLevel = nullptr;
    }
    // A game that is already online gets no second session, though its rooms have been cleared by
    // then if that was asked for. Otherwise the player's ID and the mode are set before the
    // session is created, so that it starts with both in place.
    if (GameMaster::gm->multiplayerMode == GameMaster::MultiplayerMode::OnlineCoop) return;
    GameplayTools::SetLocalPlayerID();
    GameMaster::gm->multiplayerMode = GameMaster::MultiplayerMode::OnlineCoop;
    TorvexMultiplayer::Get()->CreateNewSession(TorvexMultiplayer::MultiplayerMode::Public);
}

// Does here what a developer has done on the other device. Only a developer build obeys.
void DeveloperTools::ProcessRemoteAction(int actionID) {
    using Action = DeveloperToolsMessage::DeveloperToolsID;
    if (!GameData::FindInstance()->BuildVersion()->isDevBuild) return;
    // The steps are called directly and not through CheatsPanel: NextPage would send the message
    // back, and the two devices would go on answering each other. A number without a case does
    // nothing.
    switch (Action(actionID)) {
    case Action::Immortality: return DeveloperTogglePlayerImmortal();
    case Action::GoToNextWorld: return DeveloperGoToNextWorld();
    case Action::RevealMap: return World::FindInstance()->worldMap->DevModeRevealMap();
    }
}
