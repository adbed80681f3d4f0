// What happens when a boss dies.
#include "bosses/boss_state_machine.h"
#include "combat/combo_system.h"
#include "combat/damage/deal_damage_on_contact.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/destroyable_boss_ammo.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/parts/activators.h"
#include "common/parts/backdrops.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "core/time_manager.h"
#include "hazards/check_player_trigger.h"
#include "hero/platformer_character_2d.h"
#include "npcs/epilogue/package_choose_npc.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/devices/vibrations_manager.h"
#include "presentation/sound/music_manager.h"
#include "progression/story_tablet.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;

constexpr float kSlowMotion = 0.4f, kSlowMotionLasts = 0.5f; // of the game's speed; seconds
constexpr float kRewardAfter = 2, kMainVictoryAfter = 2;     // seconds
constexpr float kCameraWaits = 1, kCameraReturnsIn = 2;      // seconds

const std::vector<Hero>& LivingHeroes() {
    return SessionData::FindInstance()->alivePlayers;
}

void SlowDown() {
    GameMaster::gm->timeManager->SetBossKillTime(kSlowMotion, kSlowMotionLasts);
}

void ForgetBossOf(Level& room) {
    room.chosenBoss = DamageSource::NotSet;
    room.bossRecentlyKilled = true;
}

void CountKill(DamageSource boss) {
    HeroStats::IncrementStat(StatsNames::BossesKilled, 1);
    if (DamageInfo::IsMiniBossSource(boss)) HeroStats::IncrementStat(StatsNames::MiniBossesKilled, 1);
}

// One achievement is for beating a boss during a high combo, and another for beating him fast.
void CheckAchievements(double secondsOfFight) {
    GameData& profile = *GameData::FindInstance();
    GameData::Achievement& byCombo = profile.achievements[Index(GameData::AchievementName::KillBossWithCombo)];
    GameData::Achievement& bySpeed = profile.achievements[Index(GameData::AchievementName::KillBossInShortTime)];
    for (const Hero& hero : LivingHeroes())
        if (hero->comboSystem->actualCombo > byCombo.requiredValue) byCombo.conditionMet = true;
    if (secondsOfFight < bySpeed.requiredValue) bySpeed.conditionMet = true;
}

// The boss is gone by then, so the wait belongs to an object of its own.
void ActivateSoon(const Ref<SceneObject>& reward) {
    const Ref<SceneObject> timer = SceneObject::Make("PackageActivator");
    timer->SetActive(false);
    ObjectActivator& activator = *timer->AddComponent<ObjectActivator>();
    activator.activatedObject = reward;
    activator.delay = kRewardAfter;
    activator.autoDestroy = true;
    timer->SetActive(true);
}

constexpr std::string_view kLetterPortal = "EpilogComicPortal_Variant_Letters";

Ref<StoryTablet> FindStoryTablet() {
    const World::Room& room = World::FindInstance()->storyLevel;
    const bool isLoaded = room && room->loadedScene;
    return isLoaded ? FindFirstIn<StoryTablet>(*room->loadedScene, Inactive::Include) : nullptr;
}

// The tablet in the story room shows the letter that the boss has left behind.
void LayOutLetter(DamageSource boss) {
    const Ref<StoryTablet> tablet = FindStoryTablet();
    if (!tablet) return LogWarning("The story room has no tablet for the boss's letter");
    using enum GameData::StoryVariant;
    tablet->epilogueLetter = true;
    if (boss == DamageSource::W04DemonBoss) tablet->epilogueLetterStoryFragment = EpilogueKilledDemon;
    if (boss == DamageSource::W04VampireBoss) tablet->epilogueLetterStoryFragment = EpilogueKilledVampire;
    if (boss == DamageSource::W04VikingBoss) tablet->epilogueLetterStoryFragment = EpilogueKilledViking;
}

void LightUpSketchbook() {
    AdditionalScrivoBackground::SetAllDark(false);
    FlashWhite(GameMaster::mainCamera->Position());
}

// Lets the gamepads on this device vibrate, more and more faintly.
void VibrateForAll(float intensity, float seconds) {
    constexpr float kDelay = 0;
    for (const Hero& hero : LivingHeroes())
        if (hero && hero->isLocalPlayer && hero->vibrationsManager)
            hero->vibrationsManager->Vibrate(intensity, seconds, kDelay, /*isFading=*/true);
}
}

// Called at the last hit. A boss with a last scene stays until that has been played, but does nothing more.
void BossStateMachine::OnKill() {
    const bool hasLastScene = Body()->hasDeadAnimation;
    if (hasLastScene) {
        animator = Body()->animator;
        animator->SetTrigger("Dead");
        SetEnabled(false);
    }
    ReactToLastHit(BeamTraps::Removed);
}

// Rewards the heroes for the last hit, and takes away whatever could still hurt them.
void BossStateMachine::ReactToLastHit(BeamTraps beamTraps) const {
    SlowDown();
    AfterBossKillBonus();
    DestroyBossAmmo(particleRemoveAmmoPoolableObject);
    RemoveEnemyShots(beamTraps);
    for (const Ref<Firearm>& gun : GetComponentsInChildren<Firearm>()) gun->shoot = false; // announced, not yet fired
    DisableDamageColliders();
}

// Takes away what still flies at the heroes. Their own shots fly on.
void BossStateMachine::RemoveEnemyShots(BeamTraps beamTraps) {
    for (const Ref<Ammo>& shot : ObjectPool::Get()->GetComponentsInChildren<Ammo>()) {
        const DamageSource source = shot->damageInfo.source;
        const bool isSpared =
            source == DamageSource::Player || (source == DamageSource::W03BeamTrap && beamTraps == BeamTraps::Spared);
        if (isSpared) continue;
        shot->ShowSpark();
        shot->DestroyMe();
    }
}

// An enemy that has helped a boss dies with it, by the hand of the hero who hit the boss last. If the hero whom the
// boss was after (`player`) is dead, the helper only disappears, and counts for nobody.
void BossStateMachine::EndHelper(DamageableObjectEnemy& helper) const {
    const bool isTargetDead = player && player->isDead;
    if (isTargetDead)
        Destroy(helper.Object());
    else
        helper.Kill(/*velocity=*/{}, damageableObject->lastDamageSourcePlatformerCharacter2D);
}

// Inactive parts count too: an attack that was being announced may still show them.
void BossStateMachine::DisableDamageColliders() const {
    for (const auto& zone : GetComponentsInChildren<CheckPlayerTrigger>(kInactiveToo)) zone->dealDamage = false;
    for (const auto& body : GetComponentsInChildren<DealDamageOnContact>(kInactiveToo)) body->SetEnabled(false);
}

// Some items and blessings repair a hero's armour after each boss.
void BossStateMachine::AfterBossKillBonus() {
    for (const Hero& hero : LivingHeroes()) {
        Inventory& inventory = *hero->inventory;
        for (const Modifier repair : {Modifier::RepairArmorAfterBossFight, Modifier::DevilBossArmorRepair}) {
            const int armor = int(inventory[repair]);
            if (armor > 0) inventory.RepairArmor(armor);
        }
    }
}

// Switches off the shots of bosses that are marked with DestroyableBossAmmo, each with a puff.
void BossStateMachine::DestroyBossAmmo(Ref<PoolableObject> puff) {
    if (!ObjectPool::Get()) return; // from which the puffs come
    const Ref<SceneObject> effect = puff ? Effects::TemplateOf(puff) : PrefabReference::GetPrefab("AmmoRemove_Yellow");
    for (const Ref<DestroyableBossAmmo>& shot : FindAll<DestroyableBossAmmo>()) {
        if (!shot || !shot->IsActiveAndEnabled()) continue;
        Effects::Show(effect, shot->Position(), shot->Object().WorldRotation());
        shot->Object().SetActive(false);
    }
}

// Called when the boss falls apart. The heroes have won then, unless it was one of two and the other fights on: whoever
// is left alone no longer counts as a double boss.
void BossStateMachine::OnDestroyCustom() {
    if (isDoubleBoss) return;
    SlowDown(); // again, because its last hit may have been some time ago
    GameMaster::gm->musicManager->bossFightStatus = MusicManager::BossFightStatus::Stage3; // the music ends with him
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, kCameraWaits, kCameraReturnsIn);
    RecordVictory(); // first, because reward, drops and banner depend on whether it was flawless
    ReleaseReward();
    RaiseDropsAndShowVictory();
}

void BossStateMachine::RecordVictory() {
    JudgeVictory();
    ForgetBossOf(*CurrentRoom());
    CountKill(damageableObject->damageInfo.source);
    CheckAchievements(GameData::FindInstance()->totalGameTime - bossFightStartTime);
}

// A victory is flawless when no hero has been hit during the fight.
void BossStateMachine::JudgeVictory() {
    flawlessVictory = std::ranges::none_of(SessionData::FindInstance()->activePlayers,
                                           [](const Hero& hero) { return hero->playerHitOnBossLevel; });
    if (flawlessVictory) HeroStats::IncrementStat(StatsNames::FlawlessVictories, 1);
}

// The room opens when the heroes have taken their reward. Where there is none, it opens at once.
void BossStateMachine::ReleaseReward() {
    if (!package) return OpenBlockades();
    if (IsForTrailers()) return OpenRoomWithoutReward();
    if (IsInEpilogue())
        ReleaseEpilogueReward();
    else
        ReleaseGoldenPackage();
    ComboSystem::Hold(ComboHold::Boss); // until it is taken
}

// Trailers don't show the reward.
void BossStateMachine::OpenRoomWithoutReward() const {
    package->OpenRoom(); // the package has taken over the blockades
    package->Object().SetActive(false);
}

// The package that has been hidden since the fight began appears a moment after the boss's death.
void BossStateMachine::ReleaseGoldenPackage() const {
    package->isGolden = true;
    package->SetProperGraphics();
    package->flawlessVictory = flawlessVictory;
    ActivateSoon(package->Object());
}

// In the epilogue a portal takes the place of the package, and leads to the letter of the boss.
void BossStateMachine::ReleaseEpilogueReward() const {
    if (World::FindInstance()->isSketchbook) LightUpSketchbook(); // it has been dark during the fight
    ReleaseSecondReward();                                        // if the heroes have earned it
    LayOutLetter(damageableObject->damageInfo.source);
    ActivateSoon(ReplacePackageWithPortal());
}

void BossStateMachine::ReleaseSecondReward() const {
    const bool isEarned = packageChooseNpc && packageChooseNpc->GetComponent<PackageChooseNPC>()->IsEarned();
    if (isEarned) ActivateSoon(packageChooseNpc);
}

// The portal leads to the boss's letter, and opens the room as the package would. It is still hidden here.
Ref<SceneObject> BossStateMachine::ReplacePackageWithPortal() const {
    package->Object().SetActive(false);
    const Ref<SceneObject> portal = Instantiate(Templates::Find(kLetterPortal), package->Position());
    portal->GetComponent<InteractableItem>()->blockadeWalls = package->blockadeWalls;
    portal->SetActive(false);
    return portal;
}

// Shows the banner of the victory, after a main boss a little later. Both ways also raise at once what the boss drops:
// he is just falling apart.
void BossStateMachine::RaiseDropsAndShowVictory() const {
    SceneObject& body = damageableObject->Object();
    const bool isBannerDelayed = CurrentRoom()->isMainBossLevel;
    if (isBannerDelayed)
        Hud()->StartRoutine(Hud()->DelayedVictoryUI(kMainVictoryAfter, body));
    else
        GameplayTools::DisplayBossVictoryUI(body, flawlessVictory, hasBeenChallenged);
}

// Called when its object goes: at the end of its death, or with its room, where its shots may still fly.
void BossStateMachine::Destroyed() {
    if (!HasToCleanUp()) return;
    DestroyBossAmmo(particleRemoveAmmoPoolableObject);
    const bool wasBeaten = damageableObject && damageableObject->isDead;
    if (wasBeaten) LetHeroesFeelVictory();
}

// Returns false when there is nothing to clean up: it has never met the heroes, or the whole program ends.
bool BossStateMachine::HasToCleanUp() const {
    const bool hasMetHeroes = bool(player); // whom it takes for its target as it starts
    const bool isProgramEnding = !SessionData::FindInstance();
    return hasMetHeroes && !isProgramEnding;
}

void BossStateMachine::LetHeroesFeelVictory() const {
    if (isMainBoss)
        VibrateForAll(/*intensity=*/0.9f, /*seconds=*/1.6f);
    else
        VibrateForAll(/*intensity=*/0.7f, /*seconds=*/1.1f);
}
