// What happens when a hero has no health left: something saves it, or it dies.
#include "combat/combo_system.h"
#include "common/current.h"
#include "common/odds.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/time_manager.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "npcs/death/death_resurrection_ui.h"
#include "npcs/death/death_ui.h"
#include "npcs/inventory.h"
#include "npcs/secret_entrance.h"
#include "presentation/gore/create_debris_on_destroy.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/challenge_life.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr int kLeastRevived = 20, kMostRevived = 40; // percent of health with which an item brings the hero back
constexpr float kSafeAfterwards = 1;                 // seconds
constexpr float kDrainAfter = 5, kDrainEvery = 1;    // seconds without a hit, then between two drops of health
constexpr int64_t kRecoveredAt = 90;                 // percent of health
constexpr int kComments = 3;
constexpr float kLeavesSecret = 0.3f; // seconds of slow motion
constexpr float kSlowest = 0.2f;      // slower than this it is already

// The room's boss or monster is credited with the death, whatever dealt the last hit.
DamageSource FindWinner(DamageSource killer) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (room && room->HasBoss()) return room->isMainBossLevel ? room->mainBoss : room->chosenBoss;
    if (room && room->hasNPC == NPCType::ChaosPackageMonster) return DamageSource::W00ChaosMonster;
    return killer;
}

// Lets luck decide with how much of his health an item saves the hero, and tells the client. Returns a percentage, or 0
// if it doesn't save him.
int RollRevival(PlatformerCharacter2D& hero, float chance) {
    const int percentOfHealth = Rolls(chance) ? Random(kLeastRevived, kMostRevived) : 0;
    hero.syncedRandomValues = {percentOfHealth};
    RandomValuesMessage::Send(hero);
    return percentOfHealth;
}

// Returns on the client what the host has rolled. That has come before the message of the death, which leads here.
int RevivalRolledByHost(const PlatformerCharacter2D& hero) {
    if (hero.syncedRandomValues.empty()) return 0;
    return std::clamp(hero.syncedRandomValues[0], 0, kMostRevived); // another device may send anything
}

using Blow = void (HeroHealth::*)(const DamageInfo&);

// Nobody dies behind a window: it would stay open for ever, and Death sees one hero at a time. So the blow waits.
Routine DealAfterWindow(Ref<PlatformerCharacter2D> hero, Blow blow, DamageInfo info) {
    while (InteractableItemUI::Shown()) co_await NextFrame();
    if (!hero->isDead) (hero.Get()->*blow)(info);
}

GameData::Achievement& BackFromDeadAchievement() {
    return GameData::FindInstance()->achievements.at(Index(GameData::AchievementName::BackFromDead));
}

// Leads back to the room before the secret one, with a fade if the entrance between them is still there.
void LeaveSecretRoom() {
    World& world = *World::FindInstance();
    const Ref<SecretEntrance> wayBack = world.beforeSecretLevel ? world.beforeSecretLevel->secretEntrance : nullptr;
    if (wayBack)
        world.StartRoutine(wayBack->FadeOutAndToggleSecret());
    else
        world.ToggleSecretLevel(); // which leads out of one, too
}

// Lets the player choose whether the ankh brings his hero back, which uses it up. Returns false if there is no window
// for that.
bool OfferAnkh(const Ref<UIRoot>& screens, PlatformerCharacter2D& hero, const Ref<SceneObject>& ankh) {
    const Ref<DeathResurrectionUI> window = screens->DeathResurrectionUI();
    if (!window) return false;
    window->SetDisplayedItemAndEnable(ankh, hero);
    return true;
}

// Uses up the ankh, for which Death lets the hero bargain. Returns false if there is no window for that.
bool OpenBargain(const Ref<UIRoot>& screens, PlatformerCharacter2D& hero, const Ref<SceneObject>& ankh,
                 const DamageInfo& info) {
    const Ref<DeathUI> death = screens->GetComponentInChildren<DeathUI>(kInactiveToo);
    if (!death) return false;
    hero.inventory->Remove(ankh);
    death->Open(hero, info);
    return true;
}
}

// Called whenever the hero has lost health, on the host or by its message. If none is left, he dies, or something that
// he has saves him. Nobody dies behind a window, so that waits until it has closed.
void HeroHealth::CheckIfIsDead(const DamageInfo& info) {
    if (playerData.Health > 0) return;
    if (InteractableItemUI::Shown()) {
        StartLastingRoutine(DealAfterWindow(Hero(), &HeroHealth::CheckIfIsDead, info));
    } else {
        SaveOrKill(info);
        if (TorvexMultiplayer::IsHost()) TellClientOfDeath();
    }
}

// Lets the client call CheckIfIsDead, too, where the hero comes to the same end.
void HeroHealth::TellClientOfDeath() {
    PlayerStateMessage::Send(Hero());
    PlayerDiedMessage::Send(Hero());
}

// The hero has no health left. He dies if he has nothing that may save him.
void HeroHealth::SaveOrKill(const DamageInfo& info) {
    HideMovesAndCrosshair(); // whatever saves him shows the crosshair again
    // Only the first of these that he has is used. If it opens a window, that decides the outcome later.
    const bool maySurvive = OfferResurrection() || TryToReviveByItem() || UseAnkh(info);
    if (maySurvive)
        BackFromDeadAchievement().canReceive = false; // that is for who recovers without help
    else
        PlatformerCharacterKillPlayer(info);
}

// A hero without health neither dashes, stomps nor aims any more.
void HeroHealth::HideMovesAndCrosshair() {
    for (const Ref<Animator>& overlay : {dashAnimator, stompAnimator})
        if (overlay) overlay->SetBool("Visible", false);
    if (anim) anim->SetBool("Stomp", false);
    if (crosshair) crosshair->Object().SetActive(false);
}

// Opens the window of an item that may bring the hero back, by luck or by his best combo. Returns false without one.
bool HeroHealth::OfferResurrection() {
    const Ref<DeathResurrectionUI> window = UIRoot::Get() ? UIRoot::Get()->DeathResurrectionUI() : nullptr;
    if (!window) return false;
    const Inventory& items = *inventory;
    if (items[Modifier::ResurrectionChance] > 0) {
        window->SetDisplayedItemAndEnable(items.GetItemByProperty(Modifier::ResurrectionChance), Hero());
        return true;
    }
    const int bestCombo = SessionData::FindInstance()->heroStats[StatsNames::MaxCombo];
    if (items[Modifier::ComboResurrection] > 0 && bestCombo > 0) {
        window->SetDisplayedItemAndEnable(items.GetItemByProperty(Modifier::ComboResurrection), Hero(), bestCombo);
        return true;
    }
    return false;
}

// Lets luck decide whether an item of the hero brings him back at once. Without such an item his chance is 0.
bool HeroHealth::TryToReviveByItem() {
    const float chance = (*inventory)[Modifier::ResurrectionChanceWithItems];
    const int percentOfHealth = TorvexMultiplayer::IsHost() ? RollRevival(Hero(), chance) : RevivalRolledByHost(Hero());
    if (percentOfHealth == 0) return false;
    ReviveByItem(percentOfHealth);
    return true;
}

// Uses up the item, which brings the hero back with so much of his health.
void HeroHealth::ReviveByItem(int percentOfHealth) {
    playerData.Health = std::max(1, playerData.MaxHealth * percentOfHealth / 100);
    if (const Ref<InGameUI> hud = Hud()) hud->UseItem(); // a short scene
    inventory->Remove(inventory->GetItemByProperty(Modifier::ResurrectionChanceWithItems));
    ShowRevival();
    if (isLocalPlayer) PlayerStateMessage::Send(Hero());
}

// Opens the window of the hero's ankh, if he has one, and returns whether it is open. There he bargains with Death. In
// the epilogue it only asks his player whether the ankh shall bring him back.
bool HeroHealth::UseAnkh(const DamageInfo& info) {
    const Ref<UIRoot> screens = UIRoot::Get();
    const bool hasAnkh = (*inventory)[Modifier::ResurrectionDeathAnkh] > 0;
    if (!hasAnkh || !screens) return false;
    const Ref<SceneObject> ankh = inventory->GetItemByProperty(Modifier::ResurrectionDeathAnkh);
    return IsInEpilogue() ? OfferAnkh(screens, Hero(), ankh) : OpenBargain(screens, Hero(), ankh, info);
}

// Called when nothing saves the hero, or when he has lost his life to Death. He dies at once, or as soon as no window
// is open, behind which nobody may die.
void HeroHealth::PlatformerCharacterKillPlayer(const DamageInfo& info) {
    if (InteractableItemUI::Shown())
        StartLastingRoutine(DealAfterWindow(Hero(), &HeroHealth::PlatformerCharacterKillPlayer, info));
    else
        Die(info);
}

void HeroHealth::Die(const DamageInfo& info) {
    ShowDeath();
    killer = info;
    killer.source = FindWinner(info.source);
    HeroStats::IncrementLossStat(killer.source);
    ChallengeLife::LoseByDeath(Hero());
    GameMaster::gm->KillPlayer(Hero()); // brings him down, and ends the run if nobody is left
}

// Last words and blood.
void HeroHealth::ShowDeath() {
    DisplayPlayerComment(deadCommentsList);
    if (const Ref<Animator> icon = ArmorIcon()) icon->SetBool("Visible", false);
    const Ref<CreateDebrisOnDestroy> blood = GetComponent<CreateDebrisOnDestroy>();
    if (!blood) return;
    constexpr int kUsualSpeed = 1, kTwiceAsFast = 2;
    blood->CreateDebris(2 * blood->bloodDebrisCount, kTwiceAsFast);
    blood->CreateDebris(blood->bloodDebrisCount, kUsualSpeed);
}

// Gives a hero who comes back, or was saved in the last moment, so many points of health, or all with `fullHp`. For a
// moment nothing hurts him. The caller lets him move again.
void HeroHealth::ResurrectPlayer(int healthPoints, bool fullHp, bool /*withBlessings*/) {
    inventory->RecalculateModifiers(); // first, because items change what full health is
    playerData.Health = fullHp ? playerData.MaxHealth : healthPoints;
    StartLastingRoutine(TemporaryInvulnerability());
    ShowRevival();
    const bool isInRun = bool(Hud());
    if (isInRun && isLocalPlayer) PlayerStateMessage::Send(Hero());
}

void HeroHealth::ShowRevival() {
    if (resurrectionParticleSystem) resurrectionParticleSystem->Play();
    if (crosshair) crosshair->Object().SetActive(true); // HideMovesAndCrosshair has hidden it
    ShowHealthBar();
}

Routine HeroHealth::TemporaryInvulnerability() {
    isInvulnerable = true;
    co_await Seconds(kSafeAfterwards);
    isInvulnerable = false;
}

// Says one of the first `kComments` of these in a cloud beside the hero.
void HeroHealth::DisplayPlayerComment(const std::vector<std::string>& comments) {
    const int chosen = Random(0, kComments);
    if (chosen >= ssize(comments) || !cloudTextTransform) return;
    comicCloud = GameplayTools::DisplayComicCloud(comments[size_t(chosen)], cloudTextTransform, /*autoDestroy=*/true);
}

// Plays a cry in the voice of the figure, and the sound of the blow.
void HeroHealth::PlayAudioHit() {
    const bool isFemale = GetMPAdjustedChosenGender() == 1;
    for (const Ref<SoundTrigger>& sound : {isFemale ? soundFemaleHit : soundHit, soundHitBoth})
        if (sound) sound->Play(Object());
}

void HeroHealth::PlayAudioDeath() {
    const Ref<SoundTrigger>& sound = GetMPAdjustedChosenGender() == 1 ? soundFemaleDie : soundDie;
    if (sound) sound->Play(Object());
}

// Called when the hero has won in a secret room, which is drawn in a sketchbook, or was hit there (`damageTaken`). Then
// the heroes leave it. But as long as a friend goes on, whoever was hit is set aside.
void HeroHealth::ReturnFromSketchbook(float slowdownFactor, bool damageTaken) {
    if (!IsInSecretRoom()) return;
    SessionData& session = *SessionData::FindInstance();
    const bool doesFriendGoOn = damageTaken && session.alivePlayers.size() > 1;
    if (doesFriendGoOn) {
        session.SetCoopPlayerTemporarilyActive(playerIndex, /*active=*/false);
        return;
    }
    SlowTimeForWayOut(slowdownFactor);
    if (!damageTaken) HeroStats::IncrementStat(StatsNames::SecretsCompleted, 1);
    LeaveSecretRoom();
}

void HeroHealth::SlowTimeForWayOut(float slowness) {
    const bool isAsSlowAlready = timeManager && timeManager->damageTimeModifier == kSlowest;
    if (timeManager && !isAsSlowAlready) timeManager->SetDamageTime(slowness, kLeavesSecret);
}

// An item may take health from whoever hits nobody for some seconds, and then every second. While there is nobody to
// hit, these seconds don't count.
void HeroHealth::DrainWhenIdle() {
    const float loss = (*inventory)[Modifier::ReduceHpWhenIdle];
    const bool hasNobodyToHit = ComboSystem::AreHeld() || !Hero().isInControl; // so no combo runs out, either
    if (loss <= 0 || isDead || hasNobodyToHit) return;
    float& secondsSinceHit = loseHealthFromModifierTimer; // each of his hits sets it to 0
    secondsSinceHit += Time::Delta();
    if (secondsSinceHit <= kDrainAfter) return;
    secondsSinceHit -= kDrainEvery; // so that it takes health again after that time
    SessionData::FindInstance()->ReduceHP(Hero(), int(loss));
}

// Whoever was nearly dead, and recovers alone without dying, has earned an achievement.
void HeroHealth::CheckBackFromDead() {
    GameData::Achievement& achievement = BackFromDeadAchievement();
    const bool isOpen = achievement.canReceive && !achievement.conditionMet;
    if (!isOpen || !wasNearlyDead || SessionData::FindInstance()->IsCoOp()) return;
    const bool hasRecovered = playerData.Health * 100LL > playerData.MaxHealth * kRecoveredAt;
    if (hasRecovered) achievement.conditionMet = true;
}
