#include "bosses/boss_state_machine.h"

#include "combat/combo_system.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "common/current.h"
#include "common/parts/backdrops.h"
#include "common/position_history.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "enemies/shooters/aiming.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"
#include "npcs/packages/package_proxy.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/music_manager.h"
#include "ui/hud/boss_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr float kUnhurtAbove = 0.9f; // of its health: until then it feels no rage,
constexpr float kUnhurtLifeTime = 2; // and its clock stops at so many seconds
constexpr float kAngerInTrailer = 1.8f, kAngerInFirstBook = 0.8f;
constexpr float kHealthInRhythmMode = 0.65f;
constexpr float kSecondStageBelow = 0.4f;              // of its health
constexpr int kBeforeFigures = 20, kBehindHeroes = 40; // orders of pictures

// A damage model tells only its own object and those below it of its death.
class KillRelay : public Component, public IOnKill {
public:
    Ref<BossStateMachine> machine;
    void OnKill() override { machine->OnKill(); }
};
COMPONENT(KillRelay)
}

Anger AngerOf(float lifeTime, float healthShare, float maxRageTimer, bool isExpoBuild) {
    const float untilFullRage = std::max(0.1f, maxRageTimer * healthShare * healthShare);
    const float rage = healthShare > kUnhurtAbove ? 0 : std::clamp(lifeTime / untilFullRage, 0.f, 1.f);
    return {rage * (isExpoBuild ? 0.3f : 0.5f), (1 - healthShare) * (isExpoBuild ? 0.5f : 0.7f)};
}

// The head hangs down at 0, and follows a target below it.
float HeadTurn(float directionOfTarget) {
    if (directionOfTarget > -50 && directionOfTarget < 90) return 40;
    if (directionOfTarget < -125 || directionOfTarget > 90) return -35;
    return directionOfTarget + 90;
}

float HangingTurn(Vec2 wayToTarget) {
    const float direction = wayToTarget.Angle();
    return direction < 0 ? direction + 90 : 45 - direction;
}

void BossStateMachine::Start() {
    SessionData& session = *SessionData::FindInstance();
    ListenToDamageModel();
    player = OrFirstHero({});
    if (!animator) animator = GetComponentInChildren<Animator>();
    StateMachineComponent::Start();

    cameraDistance = std::max(cameraDistance, CameraController::baseCameraDistance);
    PlacePlayer();
    StandBehindHeroes();
    ScaleHealth();
    if (!HasTrait(damageableObject->damageInfo.source, Trait::FinalBoss)) StartRoutine(ShowGuiNextFrame());
    CloseRoom();
    if (World::FindInstance()->isSketchbook) AdditionalScrivoBackground::SetAllDark(true);
    FindPackage();
    if (package) package->Object().SetActive(false);

    bossFightStartTime = GameData::FindInstance()->totalGameTime;
    for (const Ref<PlatformerCharacter2D>& hero : session.players) hero->playerHitOnBossLevel = false;
    actualOnePlayerAttacking = onePlayerAttackingTime;
    ComboSystem::RefreshCombos();
    bossFightStarted = false;
}

Ref<DamageableObjectEnemy> BossStateMachine::Body() const {
    return damageableObject ? damageableObject : GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
}

// The machine hears of the end first, because a victory raises the drops.
void BossStateMachine::ListenToDamageModel() {
    damageableObject = Body();
    damageableObject->Start();
    std::vector<Ref<IOnDestroy>>& listeners = damageableObject->RegisteredIOnDestroyCustoms;
    const Ref<IOnDestroy> own = GetComponent<BossStateMachine>();
    std::erase(listeners, own);
    listeners.insert(listeners.begin(), own);

    SceneObject& body = damageableObject->Object();
    if (&body == &Object() || body.GetComponent<KillRelay>()) return;
    body.AddComponent<KillRelay>()->machine = *this;
    for (const Ref<IOnDamage>& listener : GetComponents<IOnDamage>())
        damageableObject->RegisteredIOnDamages.push_back(listener);
}

void BossStateMachine::ScaleHealth() const {
    int& health = damageableObject->Health;
    if (SessionData::FindInstance()->IsCoOp()) health = int(GameMaster::gm->coopBossHealthModifier * float(health));
    if (GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased)
        health = int(kHealthInRhythmMode * float(health));
    damageableObject->initialHealth = health;
    damageableObject->ShowHealth();
}

void BossStateMachine::PlacePlayer() const {
    if (!playerPositionSet) World::FindInstance()->PlacePlayerAtSpawnPoint();
}

// The parts of all figures count from 0 up, and would be drawn into one another. What glows before a boss keeps its
// place.
void BossStateMachine::StandBehindHeroes() const {
    for (const Ref<SpriteRenderer>& part : GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        if (part->order < kBeforeFigures) part->order -= kBehindHeroes;
}

// A main boss's page is open already: it has hidden the loading of this room.
Routine BossStateMachine::ShowGuiNextFrame() {
    while (!UIRoot::Get()) co_await NextFrame();
    for (int frames = isMainBoss ? 0 : 2; frames > 0; --frames) co_await EndOfFrame();
    while (Menu().Object().IsActive()) co_await NextFrame(); // somebody has paused in that very moment
    World& world = *World::FindInstance();
    const bool isTriedOut = world.currentLevel->isEditorStartingLevel || std::exchange(world.isCheatedLevel, false);
    bossUI = UIRoot::Get()->Object().FindChild(isMainBoss ? "Cutscene_BossFight" : "BossFight");
    if (!isMainBoss || isTriedOut) bossUI->SetActive(true);
    bossUI->GetComponent<BossUI>()->DisplayBoss(damageableObject->damageInfo, interfaceImage,
                                                damageableObject->enemyName, cameraDistance);
}

void BossStateMachine::CloseRoom() {
    if (isDoubleBoss)
        for (const Ref<BossStateMachine>& other : FindAllIn<BossStateMachine>(Object().GetScene()))
            if (other != this) secondBoss = other->Body();
    const bool partnerCloses = secondBoss && secondBoss->GetComponentInParent<RoomClosing>(kInactiveToo);
    if (!GetComponent<RoomClosing>() && !partnerCloses) Object().AddComponent<RoomClosing>();
}

void BossStateMachine::FindPackage() {
    const Scene& room = Object().GetScene();
    if (!package) package = FindFirstIn<Package>(room);
    if (const Ref<PackageProxy> spot = package ? nullptr : FindFirstIn<PackageProxy>(room))
        package = spot->ReplaceWithPackage();
    if (!package && secondBoss) package = secondBoss->GetComponentInParent<BossStateMachine>(kInactiveToo)->package;
}

// The room opens when the reward is taken.
void BossStateMachine::TakeBlockade(const Ref<BlockadeWall>& blockade) {
    if (package)
        package->TakeBlockade(blockade);
    else
        BlockadeOwner::TakeBlockade(blockade);
}

void BossStateMachine::Update() {
    if (lifeTime >= machineActivationDelay || HealthShare() < 1) StateMachineComponent::Update();
    if (lifeTime == 0) {
        PlacePlayer();
        playerPositionSet = true;
    }
    FollowHost();
    GrowAngrier();
    ChooseMusic();
    TakeTurnsOnHeroes();
}

void BossStateMachine::FollowHost() {
    if (delayStateChanges || stateChangesQueue.empty() || damageableObject->isDead) return;
    Shift(stateChangesQueue.front());
    stateChangesQueue.erase(stateChangesQueue.begin());
}

void BossStateMachine::GrowAngrier() {
    const BuildVersion& build = *GameData::FindInstance()->BuildVersion();
    lifeTime += Time::Delta();
    const Anger anger = AngerOf(lifeTime, HealthShare(), maxRageTimer, build.isExpoBuild);
    if (HealthShare() > kUnhurtAbove) lifeTime = std::min(lifeTime, kUnhurtLifeTime);

    const float factor = (build.isTrailerBuild ? kAngerInTrailer : 1) *
                         (World::FindInstance()->worldIndex == kJungle ? kAngerInFirstBook : 1);
    rageFactor = anger.rage * factor;
    healthFactor = anger.health * factor;
    if (!hasBeenChallenged || !bossUI) return;
    const BossUI& terms = *bossUI->GetComponent<BossUI>();
    rageFactor *= terms.challengeRageFactorModifier;
    healthFactor *= terms.challengeHealthFactorModifier;
}

void BossStateMachine::ChooseMusic() {
    const auto& heroes = SessionData::FindInstance()->alivePlayers;
    const bool isHeroDead = heroes.empty() || heroes.front()->isDead;
    const bool isFighting = !std::exchange(wasPlayerDead, isHeroDead) && !isHeroDead && damageableObject->Health >= 1;
    if (!isFighting || Time::Scale() == 0 || lifeTime <= Time::Delta() || !WantsBossMusic()) return;
    GameMaster::gm->musicManager->bossFightStatus = HealthShare() >= kSecondStageBelow
                                                        ? MusicManager::BossFightStatus::Stage1
                                                        : MusicManager::BossFightStatus::Stage2;
}

void BossStateMachine::TakeTurnsOnHeroes() {
    if (!Decides()) return;
    if (SessionData::FindInstance()->IsCoOp()) actualOnePlayerAttacking -= Time::Delta();
    if (IsInPlay(player) && actualOnePlayerAttacking > 0) return;
    actualOnePlayerAttacking = onePlayerAttackingTime;
    ChangeTargetPlayer();
    rotatedToNewTarget = false;
}

void BossStateMachine::ChangeTargetPlayer() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero == player) continue;
        player = hero;
        if (Decides()) EnemyTargetChangedMessage::Send(*this);
        return;
    }
}

float BossStateMachine::HealthShare() const {
    return damageableObject->getHealthPercentage();
}

bool BossStateMachine::IsFrozen() const {
    return damageableObject->isFrozen;
}

float BossStateMachine::Chilled(float seconds) const {
    return IsFrozen() ? 2 * seconds : seconds;
}

float BossStateMachine::Pace() {
    return GameMaster::EnemiesGlobalDangerFactor;
}

bool BossStateMachine::Decides() {
    return TorvexMultiplayer::IsHost();
}

void BossStateMachine::Choose(const std::type_info& state) {
    Shift(state);
    if (Decides()) BossStateChangedMessage::Send(*this);
}

bool BossStateMachine::HasWaited(float seconds) const {
    return Decides() && TimeInActiveState() * Pace() > seconds;
}

void BossStateMachine::ShareValues(std::vector<int> values) {
    damageableObject->syncedRandomValues = std::move(values);
    RandomValuesMessage::Send(*damageableObject);
}

void BossStateMachine::ShareValue(size_t index, int value) {
    std::vector<int>& values = damageableObject->syncedRandomValues;
    values.resize(std::max(values.size(), index + 1));
    values[index] = value;
    RandomValuesMessage::Send(*damageableObject);
}

int BossStateMachine::SharedValue(size_t index, int count) const {
    const std::vector<int>& values = damageableObject->syncedRandomValues;
    return index < values.size() && values[index] >= 0 && values[index] < count ? values[index] : 0;
}

std::vector<Ref<SyncedObject>> BossStateMachine::SyncedParts() const {
    std::vector<Ref<SyncedObject>> parts;
    for (const Ref<DamageableObjectBase>& part : GetComponentsInChildren<DamageableObjectBase>())
        if (part != damageableObject) parts.push_back(part);
    return parts;
}

Vec2 BossStateMachine::TargetCenter() const {
    return player->playerCenter->Position();
}

Vec2 BossStateMachine::TargetPlace(float secondsAgo) const {
    return player->GetComponent<PositionHistory>()->GetPosition(secondsAgo);
}

void BossStateMachine::AimAtTarget(Firearm& gun) const {
    gun.shootingDirection = TargetCenter() - Vec2(gun.firePoint->Position());
}

void BossStateMachine::ShootAtTarget(Firearm& gun) const {
    AimAtTarget(gun);
    gun.InitShoot();
}

void BossStateMachine::HeadRotation() {
    HeadRotation(*head, float(headRotatationSpeed));
}

void BossStateMachine::HeadRotation(SceneObject& enemyHead, float rotationSpeed) {
    const Rotation wanted(HeadTurn(Vec2(player->Position() - enemyHead.Position()).Angle()));
    enemyHead.SetWorldRotation(enemyHead.WorldRotation().Toward(wanted, Time::Delta() * rotationSpeed));
}

void BossStateMachine::HeadRotationToStartPosition() {
    head->SetWorldRotation(head->WorldRotation().Toward(Rotation(0), Time::Delta() * float(headRotatationSpeed)));
}
COMPONENT(BossStateMachine)
