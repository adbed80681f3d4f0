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
#include "enemies/enemy_time.h"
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
constexpr float kUnhurtLifeTime = 2; // and its `lifeTime` stops at so many seconds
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

// Who is dead is in the list of the living only when nobody lives.
bool IsNobodyAlive() {
    const std::vector<Ref<PlatformerCharacter2D>>& heroes = SessionData::FindInstance()->alivePlayers;
    return heroes.empty() || heroes.front()->isDead;
}

// Bosses are calmer in the first book, and angrier in a trailer.
float AngerFactorOfGame() {
    const bool isFirstBook = World::FindInstance()->worldIndex == kJungle;
    return (IsTrailerBuild() ? kAngerInTrailer : 1) * (isFirstBook ? kAngerInFirstBook : 1);
}

// Returns a boss's rage, from 0 to 1. It grows with time, and four times as fast once half of its health is gone.
float RageOf(float lifeTime, float healthShare, float maxRageTimer) {
    const bool isUnhurt = healthShare > kUnhurtAbove;
    if (isUnhurt) return 0;
    const float timeToFullRage = std::max(0.1f, maxRageTimer * healthShare * healthShare);
    return std::clamp(lifeTime / timeToFullRage, 0.f, 1.f);
}
}

// A boss grows angrier with time and with its wounds. In builds for a trade fair it stays calmer.
Anger AngerOf(float lifeTime, float healthShare, float maxRageTimer, bool isExpoBuild) {
    const float mostFromTime = isExpoBuild ? 0.3f : 0.5f;
    const float mostFromWounds = isExpoBuild ? 0.5f : 0.7f;
    const float wounds = 1 - healthShare;
    return {.fromTime = RageOf(lifeTime, healthShare, maxRageTimer) * mostFromTime,
            .fromWounds = wounds * mostFromWounds};
}

// Returns how far the head turns toward a target from where it hangs down, to the left (below 0) or to the right.
// Directions go from -180 to 180 degrees: 0 is to the right, and 90 up.
float HeadTurn(float directionOfTarget) {
    constexpr float kDown = -90, kUp = 90, kFarthestLeft = -35, kFarthestRight = 40;
    if (directionOfTarget == kUp) return kUp - kDown; // exactly above it, neither side's limit holds
    const bool isAboveOnLeft = directionOfTarget > kUp;
    if (isAboveOnLeft) return kFarthestLeft;
    return std::clamp(directionOfTarget - kDown, kFarthestLeft, kFarthestRight);
}

float HangingTurn(Vec2 wayToTarget) {
    const float direction = wayToTarget.Angle();
    return direction < 0 ? direction + 90 : 45 - direction;
}

// Called when the heroes come into its room.
void BossStateMachine::Start() {
    PrepareForStates();
    StateMachineComponent::Start(); // enters the first state
    World::FindInstance()->PlacePlayerAtSpawnPoint();
    DrawBehindHeroes();
    ScaleHealth();
    OpenFight();
}

// Shows the heroes who the boss is, and shuts them in with him. From now on their victory is judged.
void BossStateMachine::OpenFight() {
    cameraDistance = std::max(cameraDistance, CameraController::baseCameraDistance); // which the card takes over
    OpenCard();
    PrepareRoom();
    BeginRecord();
    ComboSystem::RefreshCombos();
}

// The fight begins when the heroes have closed the boss's card. The last boss talks before he fights, and has none.
void BossStateMachine::OpenCard() {
    const bool hasCard = !HasTrait(damageableObject->damageInfo.source, Trait::FinalBoss);
    if (hasCard) StartRoutine(ShowGuiNextFrame());
    bossFightStarted = false; // until the card is closed
}

// Finds the body, the target and the figure, on which even the first state counts.
void BossStateMachine::PrepareForStates() {
    damageableObject = Body();
    ListenToBody();
    if (!animator) animator = GetComponentInChildren<Animator>();
    player = OrFirstHero(/*hero=*/{});                 // the first one in play
    actualOnePlayerAttacking = onePlayerAttackingTime; // seconds until it turns to the other one
}

// Shuts the heroes in, and hides their reward until the boss is dead.
void BossStateMachine::PrepareRoom() {
    if (isDoubleBoss) FindSecondBoss(); // both share the closed room and the reward
    CloseRoom();                        // the blockades come a little later, when the reward is there to take them
    if (World::FindInstance()->isSketchbook) AdditionalScrivoBackground::SetAllDark(true); // until the boss is dead
    FindOrMakePackage();
    if (package) package->Object().SetActive(false);
}

// The victory is judged by what happens from now on.
void BossStateMachine::BeginRecord() {
    bossFightStartTime = GameData::FindInstance()->totalGameTime;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        hero->playerHitOnBossLevel = false;
}

Ref<DamageableObjectEnemy> BossStateMachine::Body() const {
    return damageableObject ? damageableObject : GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
}

// Lets the boss hear of its body's wounds and death. The body lists its listeners as it starts. That list is changed
// here, so the body has to start now; it won't do so a second time.
void BossStateMachine::ListenToBody() {
    damageableObject->Start();
    ListenFirstToDestruction();
    const bool isBodyElsewhere = &damageableObject->Object() != &Object();
    if (isBodyElsewhere) ListenToBodyElsewhere();
}

// The victory raises the drops, so it must come before whoever lets them fall.
void BossStateMachine::ListenFirstToDestruction() const {
    std::vector<Ref<IOnDestroy>>& listeners = damageableObject->RegisteredIOnDestroyCustoms;
    const Ref<IOnDestroy> own = GetComponent<BossStateMachine>();
    std::erase(listeners, own);
    listeners.insert(listeners.begin(), own);
}

// A body looks for its listeners only on its own object and below. This lets the machine on another one hear of it.
void BossStateMachine::ListenToBodyElsewhere() {
    damageableObject->Object().AddComponent<KillRelay>()->machine = *this; // passes on its death
    for (const Ref<IOnDamage>& listener : GetComponents<IOnDamage>())
        damageableObject->RegisteredIOnDamages.push_back(listener);
}

// Two heroes meet more health, and those in the rhythm mode less.
void BossStateMachine::ScaleHealth() const {
    int& health = damageableObject->Health;
    if (SessionData::FindInstance()->IsCoOp()) health = int(GameMaster::gm->coopBossHealthModifier * float(health));
    if (IsRhythmGame()) health = int(kHealthInRhythmMode * float(health));
    damageableObject->initialHealth = health;
    damageableObject->ShowHealth();
}

// The parts of all figures count from 0 up, and would be drawn into one another. What glows before a boss stays there.
void BossStateMachine::DrawBehindHeroes() const {
    for (const Ref<SpriteRenderer>& part : GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        if (part->order < kBeforeFigures) part->order -= kBehindHeroes;
}

// Shows the boss's card as soon as nothing is in its way. Only a main boss's card is open already, on the way to him.
Routine BossStateMachine::ShowGuiNextFrame() {
    while (!UIRoot::Get()) co_await NextFrame();
    if (!isMainBoss) { // the room has to be drawn before the card covers it
        co_await EndOfFrame();
        co_await EndOfFrame();
    }
    while (Menu().Object().IsActive()) co_await NextFrame(); // somebody has paused in that very moment
    ShowCard();
    // A developer may have come here by a cheat. ShowCard has asked for that, and the next page is an ordinary one.
    World::FindInstance()->isCheatedLevel = false;
}

// The card, an object of the UI (`bossUI`), says who the boss is.
void BossStateMachine::ShowCard() {
    bossUI = UIRoot::Get()->Object().FindChild(isMainBoss ? "Cutscene_BossFight" : "BossFight");
    if (!IsCardOpenAlready()) bossUI->SetActive(true);
    bossUI->GetComponent<BossUI>()->DisplayBoss(damageableObject->damageInfo, interfaceImage,
                                                damageableObject->enemyName, cameraDistance);
}

// A main boss's card opens on the way to him, unless a developer has come straight to him by a cheat.
bool BossStateMachine::IsCardOpenAlready() const {
    const World& world = *World::FindInstance();
    const bool cameByCheat = world.currentLevel->isEditorStartingLevel || world.isCheatedLevel;
    return isMainBoss && !cameByCheat;
}

void BossStateMachine::FindSecondBoss() {
    for (const Ref<BossStateMachine>& boss : FindAllIn<BossStateMachine>(Object().GetScene()))
        if (boss != this) secondBoss = boss->Body();
}

// Of two bosses, only one closes the room.
void BossStateMachine::CloseRoom() {
    const bool hasSecondClosed = secondBoss && secondBoss->GetComponentInParent<RoomClosing>(kInactiveToo);
    if (!GetComponent<RoomClosing>() && !hasSecondClosed) Object().AddComponent<RoomClosing>();
}

// Finds the room's reward, or makes it where the room has only a place for one.
void BossStateMachine::FindOrMakePackage() {
    const Scene& room = Object().GetScene();
    if (!package) package = FindFirstIn<Package>(room);
    const Ref<PackageProxy> place = FindFirstIn<PackageProxy>(room);
    if (!package && place) package = place->ReplaceWithPackage();
    // Of two bosses, the first has hidden the reward, so it isn't found any more. The second takes the same one.
    if (!package && secondBoss) package = secondBoss->GetComponentInParent<BossStateMachine>(kInactiveToo)->package;
}

// The room opens when the reward is taken.
void BossStateMachine::TakeBlockade(const Ref<BlockadeWall>& blockade) {
    if (package)
        package->TakeBlockade(blockade);
    else
        BlockadeOwner::TakeBlockade(blockade);
}

// Called in each frame, also before the boss is awake. Then only its states don't run yet.
void BossStateMachine::Update() {
    if (IsAwake()) StateMachineComponent::Update();
    PlaceHeroesAgain();
    FollowHost();
    AdvanceLifeTime();
    GrowAngrier();
    ChooseMusic();
    TakeTurnsOnHeroes();
}

// Start has placed the heroes, but they may have been moved since. So it is done once more in the first frame.
void BossStateMachine::PlaceHeroesAgain() {
    if (playerPositionSet) return;
    World::FindInstance()->PlacePlayerAtSpawnPoint();
    playerPositionSet = true;
}

// A boss wakes when it has been there for a moment, or as soon as it is hit.
bool BossStateMachine::IsAwake() const {
    return lifeTime >= machineActivationDelay || HealthShare() < 1;
}

// On a client, enters the next state that the host has chosen. The host itself has an empty queue.
void BossStateMachine::FollowHost() {
    if (delayStateChanges || stateChangesQueue.empty() || damageableObject->isDead) return;
    Shift(stateChangesQueue.front());
    stateChangesQueue.erase(stateChangesQueue.begin());
}

// The boss's rage grows with `lifeTime`. Of the time before it has been wounded, that holds only two seconds.
void BossStateMachine::AdvanceLifeTime() {
    lifeTime += Time::Delta();
    const bool isUnhurt = HealthShare() > kUnhurtAbove;
    if (isUnhurt) lifeTime = std::min(lifeTime, kUnhurtLifeTime);
}

// Sets how angry the boss is by now: `rageFactor` grows with time, and `healthFactor` with its wounds.
void BossStateMachine::GrowAngrier() {
    const bool isExpoBuild = GameData::FindInstance()->BuildVersion()->isExpoBuild;
    const Anger anger = AngerOf(lifeTime, HealthShare(), maxRageTimer, isExpoBuild);
    const float factor = AngerFactorOfGame();
    rageFactor = anger.fromTime * factor;
    healthFactor = anger.fromWounds * factor;
    const bool isHarderFight = hasBeenChallenged && bossUI; // the card, which says how much harder it is
    if (isHarderFight) GrowAngrierByChallenge();
}

// The heroes have chosen the harder fight on the boss's card.
void BossStateMachine::GrowAngrierByChallenge() {
    const BossUI& card = *bossUI->GetComponent<BossUI>();
    rageFactor *= card.challengeRageFactorModifier;
    healthFactor *= card.challengeHealthFactorModifier;
}

// Plays the music of the fight while that goes on. At the end of a lost run the music goes off, and the heroes are
// revived before this room is emptied. So heroes who were dead a frame ago have lost, too: it must stay off.
void BossStateMachine::ChooseMusic() {
    const bool wereHeroesDead = wasPlayerDead;
    wasPlayerDead = IsNobodyAlive();
    const bool isFightLost = wasPlayerDead || wereHeroesDead;
    if (!isFightLost && IsFighting() && WantsBossMusic()) PlayMusicOfStage();
}

// Returns false also in the boss's first frame.
bool BossStateMachine::IsFighting() const {
    const bool isFirstFrame = lifeTime <= Time::Delta();
    const bool isGamePaused = Time::Scale() == 0;
    return damageableObject->Health >= 1 && !isFirstFrame && !isGamePaused;
}

// The music changes when the boss is nearly beaten.
void BossStateMachine::PlayMusicOfStage() const {
    using enum MusicManager::BossFightStatus;
    const bool isNearlyBeaten = HealthShare() < kSecondStageBelow;
    GameMaster::gm->musicManager->bossFightStatus = isNearlyBeaten ? Stage2 : Stage1;
}

// With two heroes, goes after each for some seconds. Who is no longer in play is left at once.
void BossStateMachine::TakeTurnsOnHeroes() {
    if (!Decides()) return;
    if (SessionData::FindInstance()->IsCoOp()) actualOnePlayerAttacking -= Time::Delta(); // seconds left with this one
    const bool staysWithHero = IsInPlay(player) && actualOnePlayerAttacking > 0;
    if (!staysWithHero) BeginNextTurn();
}

// The boss goes after the other hero, or again after the same one when he is alone.
void BossStateMachine::BeginNextTurn() {
    actualOnePlayerAttacking = onePlayerAttackingTime; // seconds
    ChangeTargetPlayer();
    rotatedToNewTarget = false; // some bosses attack only when they have turned to him
}

// Goes after the other hero from now on, if he is in play.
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
    return EnemyPace();
}

bool BossStateMachine::Decides() {
    return TorvexMultiplayer::IsHost();
}

void BossStateMachine::Choose(const std::type_info& state) {
    Shift(state);
    if (Decides()) BossStateChangedMessage::Send(*this);
}

bool BossStateMachine::HasWaited(float seconds) const {
    return Decides() && EnemyTimeInState() > seconds;
}

void BossStateMachine::ShareValues(std::vector<int> values) {
    damageableObject->syncedRandomValues = std::move(values);
    RandomValuesMessage::Send(*damageableObject);
}

// Tells the client one of the host's random numbers. Those at other places in the list stay as they are.
void BossStateMachine::ShareValue(size_t index, int value) {
    std::vector<int>& values = damageableObject->syncedRandomValues;
    values.resize(std::max(values.size(), index + 1));
    values[index] = value;
    RandomValuesMessage::Send(*damageableObject);
}

// Returns one of the host's random numbers, below `count`. It is 0 where a peer has sent none, or a wrong one.
int BossStateMachine::SharedValue(size_t index, int count) const {
    const std::vector<int>& values = damageableObject->syncedRandomValues;
    const bool isValid = index < values.size() && values[index] >= 0 && values[index] < count;
    return isValid ? values[index] : 0;
}

// Returns the parts that can be shot besides the body. They need the same ids on both devices.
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
