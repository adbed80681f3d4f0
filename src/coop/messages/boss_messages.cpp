// The messages of a boss fight.
#include "bosses/boss_state_machine_2.h"
#include "bosses/move_to_point.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/boss_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr size_t kMostQueuedStates = 64; // a client that is so far behind would never catch up

template <class Machine> Ref<Machine> FindBoss(int objectID) {
    const Ref<SyncedObject> body = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    return body ? body->GetComponentInParent<Machine>(kInactiveToo) : nullptr;
}

// The numbers below the host's first one are the heroes'.
void Bind(const Ref<SyncedObject>& object, int id) {
    if (object && id >= SyncedObject::kFirstHostID) TorvexMultiplayer::UpdateSyncedObject(*object, id);
}

// A part of the boss that was never shown has no id yet, and gets one. The others keep theirs.
void GiveMissingIDsToParts(const BossStateMachine& boss) {
    for (const Ref<SyncedObject>& part : boss.SyncedParts())
        if (part) part->AssignNextObjectID();
}

std::vector<int> IDsOfParts(const BossStateMachine& boss) {
    constexpr int kGone = -1;
    std::vector<int> ids;
    for (const Ref<SyncedObject>& part : boss.SyncedParts()) ids.push_back(part ? part->objectID : kGone);
    return ids;
}

// Gives the parts of a client's boss the ids that the host's have. Its message may name any number of them.
void BindParts(const BossStateMachine& boss, const std::vector<int>& ids) {
    const std::vector<Ref<SyncedObject>> parts = boss.SyncedParts();
    const size_t count = std::min(parts.size(), ids.size());
    for (size_t i = 0; i < count; ++i) Bind(parts[i], ids[i]);
}

// The host's player has read the card that presents a mini-boss, and it closes here, too. If it has yet to open here,
// it will close at once. A main boss has no such card, and the one of the next mini-boss must not close by that.
void CloseCard() {
    const Ref<BossUI> card = UIRoot::Get()->BossUI();
    if (!card) return;
    if (card->IsActiveAndEnabled()) return card->ReturnToGame();
    const bool isCardToCome = World::FindInstance()->worldSubIndex < kMainBossPage;
    if (isCardToCome) card->queuedReturnToGame = true;
}

// Returns the boss whom the other device means, if his health can still change here.
Ref<DamageableObjectEnemy> FindBossToHurt(int objectID) {
    const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    const Ref<DamageableObjectEnemy> boss = object ? object->GetComponent<DamageableObjectEnemy>() : nullptr;
    if (!boss || !boss->isBoss || boss->isDead) return nullptr;
    const bool canBeHurt = boss->Health >= 1 && boss->Health <= boss->initialHealth;
    return canBeHurt ? boss : nullptr;
}

BossStateMachine2::StateShootingTemplate& AttackOf(BossStateMachine2& boss, int state) {
    return dynamic_cast<BossStateMachine2::StateShootingTemplate&>(*boss.GetStates().at(size_t(state)));
}

// An attack without any guns is told to take the first.
bool HasGun(const BossStateMachine2::StateShootingTemplate& attack, int gun) {
    const int guns = std::max(1, int(attack.firearms.size()));
    return gun >= 0 && gun < guns;
}

bool HasGuns(const BossStateMachine2::StateShootingTemplate& attack, const std::vector<int>& guns) {
    return std::ranges::all_of(guns, [&](int gun) { return HasGun(attack, gun); });
}

// Returns how much of this loss of health the boss can take. He keeps his last point, because only a hit may kill him:
// then somebody has the kill. A loss below 0 gives health back.
int PossibleLoss(const DamageableObjectEnemy& boss, int loss) {
    const int mostLost = boss.Health - 1;
    const int mostGivenBack = boss.initialHealth - boss.Health;
    return std::clamp(loss, -mostGivenBack, mostLost);
}

// A hit may be seen a little before or after the message that tells of it. So a small difference may grow first.
bool IsWorthCorrecting(const DamageableObjectEnemy& boss, int loss) {
    constexpr float kNoticed = 0.03f; // of the whole health
    return float(std::abs(loss)) >= kNoticed * float(boss.initialHealth);
}

// What a boss's part loses, the whole boss loses, too.
void TakeHealth(const Ref<DamageableObjectEnemy>& boss, int health) {
    for (Ref<DamageableObjectBase> hurt = boss; hurt; hurt = hurt->parentDamageableObjectEnemy) {
        hurt->Health -= health;
        hurt->ShowHealth();
    }
}
}

// Tells by which ids the host knows the boss, or the two that fight together, and whether its player has read the card
// that presents them (`started`). The message has room for the parts of one boss, and names those of the last.
void BossFightStartedMessage::Send(bool started) {
    const std::vector<Ref<BossStateMachine>> bosses = FindAllIn<BossStateMachine>(Scenes::Active());
    BossFightStartedMessage& message = instance();
    message.hasStarted = started;
    message.BossObjectID = bosses.empty() ? 0 : bosses.front()->Body()->objectID;
    message.BossObjectID2 = bosses.size() < 2 ? 0 : bosses.back()->Body()->objectID;
    for (const Ref<BossStateMachine>& boss : bosses) GiveMissingIDsToParts(*boss);
    if (!bosses.empty()) message.BossSubObjectsIDs = IDsOfParts(*bosses.back());
    message.Write();
}

// Gives the client's one or two bosses the ids that the host's have. Both devices find them in the order of the scene.
static void BindBosses(const BossFightStartedMessage& told) {
    const std::vector<Ref<BossStateMachine>> bosses = FindAllIn<BossStateMachine>(Scenes::Active());
    if (bosses.empty()) return;
    for (const Ref<BossStateMachine>& boss : bosses) {
        const bool isFirst = boss == bosses.front();
        Bind(boss->Body(), isFirst ? told.BossObjectID : told.BossObjectID2);
    }
    BindParts(*bosses.back(), told.BossSubObjectsIDs); // the host names only those of the last one
}

// The host says by which ids it knows the bosses, and whether its player has read the card that presents them.
void BossFightStartedMessage::Process() {
    const bool hasHostReadCard = hasStarted;
    if (hasHostReadCard) CloseCard();
    BindBosses(*this);
}

// The client's player has read the card that presents the boss, and it closes for both.
void BossFightClientClickedMessage::Process() {
    const Ref<BossUI> card = UIRoot::Get()->BossUI();
    if (card && card->IsActiveAndEnabled()) card->ReturnToGame();
}

void BossStateChangedMessage::Send(const BossStateMachine& boss) {
    SendValues(boss.Body()->objectID, boss.GetTargetOrActiveState());
}

// The host's boss goes over to another state, and the client's boss does the same.
void BossStateChangedMessage::Process() {
    const Ref<BossStateMachine> boss = FindBoss<BossStateMachine>(bossObjectID);
    if (!boss || boss->Body()->isDead) return;
    if (newStateIndex < 0 || newStateIndex >= ssize(boss->GetStates()))
        throw GameError(Join(boss->Name(), " has no state ", newStateIndex));
    if (boss->stateChangesQueue.size() >= kMostQueuedStates)
        return LogWarning("BossStateChangedMessage: dropped, too many are waiting");
    boss->stateChangesQueue.push_back(newStateIndex);
}

void BossDamageMessage::Send(const DamageableObjectEnemy& boss) {
    const int dealt = boss.damageByHero.at(size_t(TorvexMultiplayer::GetLocalPlayerIndex()));
    if (dealt > 0) SendValues(boss.objectID, dealt);
}

// The other device says how much damage the friend's hero has done to a boss in the whole fight. What this one has
// missed of it, the boss loses now.
void BossDamageMessage::Process() {
    const Ref<DamageableObjectEnemy> boss = FindBossToHurt(objectID);
    if (!boss || damage < 0) return;
    int& countedHere = boss->damageByHero.at(size_t(TorvexMultiplayer::GetRemotePlayerIndex()));
    const int loss = PossibleLoss(*boss, damage - countedHere); // below 0 when too much was counted: he gets it back
    if (!IsWorthCorrecting(*boss, loss)) return;
    countedHere += loss; // what he can't lose yet is still missing the next time
    TakeHealth(boss, loss);
}

void EnemyTargetChangedMessage::Send(const BossStateMachine& boss) {
    SendValues(boss.Body()->objectID, boss.player->playerIndex);
}

// The host's boss has turned to another hero.
void EnemyTargetChangedMessage::Process() {
    const Ref<BossStateMachine> boss = FindBoss<BossStateMachine>(objectID);
    if (!boss) return;
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->players.at(size_t(targetPlayerIndex));
    if (hero->isDead) return;
    boss->player = hero;
    boss->rotatedToNewTarget = false;
}

void ChosenBossFirearmMessage::Send(BossStateMachine2& boss, int state) {
    const BossStateMachine2::StateShootingTemplate& attack = AttackOf(boss, state);
    SendValues(boss.Body()->objectID, attack.chosenFirearmsIndexList, attack.ifirearm, state);
}

// The host's boss has rolled the guns for an attack, and which of them shoots next. The client's boss takes the same,
// except the last boss of the game, who rolls for himself.
void ChosenBossFirearmMessage::Process() {
    const Ref<BossStateMachine2> boss = FindBoss<BossStateMachine2>(bossObjectID);
    const bool rollsForItself = boss && HasTrait(boss->Body()->damageInfo.source, Trait::FinalBoss);
    if (!boss || rollsForItself) return;
    BossStateMachine2::StateShootingTemplate& attack = AttackOf(*boss, stateIndex);
    const bool areGunsThere = HasGun(attack, ifirearm) && HasGuns(attack, chosenFirearms);
    if (!areGunsThere) throw GameError(Join(boss->Name(), " has no such gun"));
    attack.chosenFirearmsIndexList = chosenFirearms;
    attack.ifirearm = ifirearm; // the next to shoot
}

void ChosenPathPointMessage::Send(const SyncedObject& flyer, Vec3 point) {
    SendValues(flyer.objectID, point);
}

// The host's boss has chosen the point to which it flies next, and the client's boss will do the same.
void ChosenPathPointMessage::Process() {
    const Ref<SyncedObject> flyer = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    const Ref<MoveToPoint> flight = flyer ? flyer->GetComponentInParent<MoveToPoint>() : nullptr;
    if (!flight) return;
    const Ref<SceneObject> point = flight->PointAt(pointPosition);
    if (point) flight->FollowHostTo(point);
}

void HeadAnimationSyncMessage::Send(const SyncedObject& syncedObject) {
    SendValues(syncedObject.objectID, syncedObject.GetComponent<DamageableObjectBase>()->headAnimator->StateTime());
}

// The head moves by itself on each device. The host says how far it is there.
void HeadAnimationSyncMessage::Process() {
    const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    const Ref<DamageableObjectBase> body = object ? object->GetComponent<DamageableObjectBase>() : nullptr;
    if (!body || !body->headAnimator) return;
    if (animationProgress < 0) return LogWarning("HeadAnimationSyncMessage: dropped, its time is out of range");
    Animator& head = *body->headAnimator;
    head.Play(head.State().name, 0, std::fmod(animationProgress, 1.f)); // the time of a loop goes on past 1
}

void RandomValuesMessage::Send(const SyncedObject& syncedObject) {
    SendValues(syncedObject.objectID, syncedObject.syncedRandomValues);
}

void RandomValuesMessage::Process() {
    if (const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID))
        object->syncedRandomValues = randomValues;
}
