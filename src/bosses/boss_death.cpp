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

void LayOutLetter(DamageSource boss) {
    const World::Room& room = World::FindInstance()->storyLevel;
    const Ref<StoryTablet> tablet =
        room && room->loadedScene ? FindFirstIn<StoryTablet>(*room->loadedScene, Inactive::Include) : nullptr;
    if (!tablet) return LogWarning("The story room has no tablet for the boss's letter");
    using enum GameData::StoryVariant;
    tablet->epilogueLetter = true;
    if (boss == DamageSource::W04DemonBoss) tablet->epilogueLetterStoryFragment = EpilogueKilledDemon;
    if (boss == DamageSource::W04VampireBoss) tablet->epilogueLetterStoryFragment = EpilogueKilledVampire;
    if (boss == DamageSource::W04VikingBoss) tablet->epilogueLetterStoryFragment = EpilogueKilledViking;
}
}

void BossStateMachine::OnKill() {
    if (Body()->hasDeadAnimation) {
        animator = Body()->animator;
        animator->SetTrigger("Dead");
        SetEnabled(false);
    }
    EndAttacks(false);
}

void BossStateMachine::EndAttacks(bool sparesBeamTraps) const {
    SlowDown();
    AfterBossKillBonus();
    DestroyBossAmmo(particleRemoveAmmoPoolableObject);
    for (const Ref<Ammo>& shot : ObjectPool::Get()->GetComponentsInChildren<Ammo>()) {
        const DamageSource source = shot->damageInfo.source;
        if (source == DamageSource::Player || (sparesBeamTraps && source == DamageSource::W03BeamTrap)) continue;
        shot->ShowSpark();
        shot->DestroyMe();
    }
    for (const Ref<Firearm>& gun : GetComponentsInChildren<Firearm>()) gun->shoot = false; // announced, not yet fired
    DisableDamageColliders();
}

void BossStateMachine::EndHelper(DamageableObjectEnemy& helper) const {
    if (player && player->isDead)
        Destroy(helper.Object());
    else
        helper.Kill({}, damageableObject->lastDamageSourcePlatformerCharacter2D);
}

// Inactive parts count too: an attack that was being announced may still show them.
void BossStateMachine::DisableDamageColliders() const {
    for (const auto& zone : GetComponentsInChildren<CheckPlayerTrigger>(kInactiveToo)) zone->dealDamage = false;
    for (const auto& body : GetComponentsInChildren<DealDamageOnContact>(kInactiveToo)) body->SetEnabled(false);
}

void BossStateMachine::AfterBossKillBonus() {
    for (const Hero& hero : LivingHeroes())
        for (const Modifier repair : {Modifier::RepairArmorAfterBossFight, Modifier::DevilBossArmorRepair})
            if (const int armor = int((*hero->inventory)[repair]); armor > 0) hero->inventory->RepairArmor(armor);
}

void BossStateMachine::DestroyBossAmmo(Ref<PoolableObject> puff) {
    if (!ObjectPool::Get()) return;
    const Ref<SceneObject> effect = puff ? Effects::TemplateOf(puff) : PrefabReference::GetPrefab("AmmoRemove_Yellow");
    for (const Ref<DestroyableBossAmmo>& shot : FindAll<DestroyableBossAmmo>()) {
        if (!shot || !shot->IsActiveAndEnabled()) continue;
        Effects::Show(effect, shot->Position(), shot->Object().WorldRotation());
        shot->Object().SetActive(false);
    }
}

void BossStateMachine::OnDestroyCustom() {
    if (isDoubleBoss) return; // the other one fights on
    SlowDown();
    GameMaster::gm->musicManager->bossFightStatus = MusicManager::BossFightStatus::Stage3;
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, kCameraWaits, kCameraReturnsIn);
    CountVictory();
    if (package)
        ReleasePackage();
    else
        OpenBlockades();
    if (CurrentRoom()->isMainBossLevel)
        Hud()->StartRoutine(Hud()->DelayedVictoryUI(kMainVictoryAfter, damageableObject->Object()));
    else
        GameplayTools::DisplayBossVictoryUI(damageableObject->Object(), flawlessVictory, hasBeenChallenged);
}

void BossStateMachine::CountVictory() {
    flawlessVictory = std::ranges::none_of(SessionData::FindInstance()->activePlayers,
                                           [](const Hero& hero) { return hero->playerHitOnBossLevel; });
    if (flawlessVictory) HeroStats::IncrementStat(StatsNames::FlawlessVictories, 1);
    Level& room = *CurrentRoom();
    room.chosenBoss = DamageSource::NotSet;
    room.bossRecentlyKilled = true;
    HeroStats::IncrementStat(StatsNames::BossesKilled, 1);
    if (DamageInfo::IsMiniBossSource(damageableObject->damageInfo.source))
        HeroStats::IncrementStat(StatsNames::MiniBossesKilled, 1);

    GameData& profile = *GameData::FindInstance();
    GameData::Achievement& byCombo = profile.achievements[Index(GameData::AchievementName::KillBossWithCombo)];
    GameData::Achievement& bySpeed = profile.achievements[Index(GameData::AchievementName::KillBossInShortTime)];
    for (const Hero& hero : LivingHeroes())
        byCombo.conditionMet |= hero->comboSystem->actualCombo > byCombo.requiredValue;
    bySpeed.conditionMet |= profile.totalGameTime - bossFightStartTime < bySpeed.requiredValue;
}

void BossStateMachine::ReleasePackage() {
    if (IsForTrailers()) {
        package->OpenRoom();
        return package->Object().SetActive(false);
    }
    if (World::FindInstance()->worldIndex >= kEpilogue) {
        ActivateSoon(PlaceEpilogueReward());
    } else {
        package->isGolden = true;
        package->SetProperGraphics();
        package->flawlessVictory = flawlessVictory;
        ActivateSoon(package->Object());
    }
    ComboSystem::Hold(ComboHold::Boss);
}

// A portal to the boss's letter takes the place of the box, and opens the room as the box would.
Ref<SceneObject> BossStateMachine::PlaceEpilogueReward() const {
    if (World::FindInstance()->isSketchbook) {
        AdditionalScrivoBackground::SetAllDark(false);
        FlashWhite(GameMaster::mainCamera->Position());
    }
    if (packageChooseNpc && packageChooseNpc->GetComponent<PackageChooseNPC>()->IsEarned())
        ActivateSoon(packageChooseNpc);

    package->Object().SetActive(false);
    const Ref<SceneObject> portal = Instantiate(Templates::Find(kLetterPortal), package->Position());
    portal->GetComponent<InteractableItem>()->blockadeWalls = package->blockadeWalls;
    portal->SetActive(false);
    LayOutLetter(damageableObject->damageInfo.source);
    return portal;
}

void BossStateMachine::Destroyed() {
    if (!player || !SessionData::FindInstance()) return; // it never fought, or the program ends
    DestroyBossAmmo(particleRemoveAmmoPoolableObject);
    if (!damageableObject || !damageableObject->isDead) return;
    for (const Hero& hero : LivingHeroes())
        if (hero && hero->isLocalPlayer && hero->vibrationsManager)
            hero->vibrationsManager->Vibrate(isMainBoss ? 0.9f : 0.7f, isMainBoss ? 1.6f : 1.1f, 0, true);
}
