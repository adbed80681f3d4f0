#include "combat/combo_system.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/start/common_elements_loader.h"
#include "engine/animation/animator.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "hero/powers/super_power_shield.h"
#include "npcs/inventory.h"
#include "presentation/camera/camera_controller.h"
#include "progression/challenge_life.h"
#include "ui/hud/in_game_ui.h"
#include "world/world.h"

namespace {
constexpr float kWithFriend = 1.5f;                    // times the window: two heroes share the enemies
constexpr float kEmptyRoom = 0.5f, kInTutorial = 0.3f; // how fast the time runs
constexpr float kShieldTime = 0.25f;                   // of the window, that a shield buys for each level and one more
constexpr float kMultiKillLasts = 5;                   // seconds
constexpr float kMessagePause = 1;                     // real seconds between two reports to a friend online
constexpr float kContractTime = 5;                     // seconds that a melee kill adds to a contract
constexpr int kShieldEvery = 5, kGrenadeEvery = 10, kRepairEvery = 20; // kills
constexpr int kHealsFrom = 20, kHealsEvery = 4;                        // kills; one less between for each level

using Feat = GameData::AchievementName;
using Challenge = GameData::ChallengeType;

constexpr Feat kComboFeats[] = {Feat::AwesomeCombo,  Feat::AwesomeCombo2, Feat::AwesomeCombo3,
                                Feat::AwesomeCombo4, Feat::AwesomeCombo5, Feat::AwesomeCombo6};
// Items that give health for every so many kills of either hero, and the statistics that count them.
constexpr std::pair<Modifier, StatsNames> kHealthForKills[] = {
    {Modifier::MaxHpAfterKills, StatsNames::EnemiesKilledWithHpModifier},
    {Modifier::DevilMaxHpAfterKills, StatsNames::DevilEnemiesKilledWithHpModifier}};

GameData::Achievement& Achievement(Feat feat) {
    return GameData::FindInstance()->achievements[Index(feat)];
}
bool IsEvery(int count, int period) {
    return period > 0 && count % period == 0;
}

bool IsRoomEmpty() {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && std::ranges::none_of(room->enemiesOnLevel, [](const auto& enemy) {
               return enemy && !enemy->isDead && enemy->Object().IsActive(); // a trap may have sent some away
           });
}

void GrowHealthOfAll(SessionData& session) {
    for (const auto& [item, counter] : kHealthForKills) {
        const int kills = session.heroStats[counter] + 1;
        for (const Ref<PlatformerCharacter2D>& hero : session.alivePlayers) {
            const int period = int(ItemValue(hero, item));
            if (period > 0) session.heroStats[counter] = kills; // one, also when both heroes wear the item
            if (IsEvery(kills, period)) session.ExtendMaxHp(hero, 1);
        }
    }
}

void CountForMeleeChallenges(const Ref<PlatformerCharacter2D>& hero, const DamageInfo& kill) {
    if (kill.weaponType != WeaponType::Melee) return;
    HeroStats::IncrementStat(StatsNames::GeneralChallengeMeleeKills, hero, 1);
    if (TorvexMultiplayer::IsClient() || !ChallengeComponent::CheckIfChallengeActiveAndUnlocked()) return;
    const Ref<ContractKillChallengeComponent> contract = hero->GetComponent<ContractKillChallengeComponent>();
    if (!contract || !contract->extendedTime) return;
    contract->actualTime += kContractTime;
    ContractTimeMessage::Send(hero->playerIndex, contract->actualTime);
}
}

// The multiplier rises with each of the first ten kills, and then with every tenth.
float ComboSystem::InkMultiplierOf(int combo) {
    if (combo < 10) return std::max(1.f, 1 + float(combo - 1) / 9 * 0.25f);
    return std::max(1.25f, 1.2f + float((combo - 10) / 10) * 0.1f);
}

float ComboSystem::FullWindow() const {
    return (isExtendedComboTime ? extendedTime : comboTime) + (isMultiKillCombo ? multiKillComboTime : 0) +
           float(potionExtendedTime);
}

void ComboSystem::Created() {
    actualCombo = 0;
    actualTime = 0;
}

void ComboSystem::Start() {
    ExtendedTimer();
    comboTime = baseComboTime;
}

void ComboSystem::Update() {
    if (CommonElementsLoader::isMainMenu) return;
    comboTime = baseComboTime * SkillFactor(Skill::ComboTime) * (1 + ItemValue(player, Modifier::ComboTime) / 100) *
                (SessionData::FindInstance()->alivePlayers.size() > 1 ? kWithFriend : 1);
    multiKillTimeLeft = std::max(0.f, multiKillTimeLeft - Time::Delta());
    if (multiKillTimeLeft == 0) isMultiKillCombo = false;

    isPaused = AreHeld();
    if (!isPaused) {
        if (changeLevelTimer > 0)
            changeLevelTimer -= Time::Delta();
        else
            actualTime -= Time::Delta() * TimeSpeed();
    }
    if (actualTime <= 0) RunOut();
    CountPotions();

    comboMessageRefreshTimer -= Time::UnscaledDelta();
    if (comboMessageRefreshTimer < 0) {
        comboMessageRefreshTimer = kMessagePause;
        TellPeer();
    }
}

float ComboSystem::TimeSpeed() const {
    const bool isLocked = ItemValue(player, Modifier::ComboLock) > 0 && IsRoomEmpty();
    return (isLocked ? kEmptyRoom : 1) * (World::FindInstance()->isTutorial ? kInTutorial : 1);
}

// Called in every frame without a combo, too, so that nothing that a combo gives is there without one.
void ComboSystem::RunOut() {
    const int level = SkillLevel(Skill::ComboShieldTime);
    if (level < 1 || player->comboShieldCounter < 1) {
        if (actualCombo > 0) {
            HeroStats::IncrementStat(StatsNames::ComboBreakTimeout, 1);
            const GameData::Challenge& inARow = GameData::FindInstance()->challenges[Index(Challenge::GeneralCombo)];
            if (ChallengeLife::CountOf(inARow) > 0) ChallengeLife::Break(*player, {Challenge::GeneralCombo});
        }
        return ResetCombo();
    }
    Addtime(comboTime * kShieldTime * float(level + 1));
    SpendShield();
    isExtendedComboTime = false;
}

void ComboSystem::SpendShield() const {
    --player->comboShieldCounter;
    if (player->superPowerShield && ItemValue(player, Modifier::ExplodingComboShield) > 0)
        player->superPowerShield->Raise(false);
    RefreshShieldIcons(player->playerIndex);
}

// The first potions decide the bonus; more of them don't raise it.
void ComboSystem::CountPotions() {
    const int potions = SessionData::FindInstance()->heroStats[StatsNames::ActualPotionsActiveOnPlayers];
    const float secondsEach = ItemValue(player, Modifier::PotionsExtendedComboTime);
    if (potions < 1) {
        isPotionComboTime = false;
        potionExtendedTime = 0;
    } else if (!isPotionComboTime && secondsEach > 0) {
        isPotionComboTime = true;
        potionExtendedTime = potions * int(secondsEach);
    }
}

void ComboSystem::AddHit(const DamageInfo& damageInfo, bool isOfPage) {
    if (actualCombo == 0) player->ResetRecentlyConsumedInk();
    // What a fallen hero's fire still kills counts, but nobody would run his combo out.
    if (const std::shared_ptr<Level> room = CurrentRoom();
        IsInPlay(player) && (!room || room != World::FindInstance()->secretLevel))
        Step(damageInfo);
    AddtoStats(damageInfo, isOfPage);
    if (ItemValue(player, Modifier::KilledEnemiesBonusInk) > 0) ++enemyDeathCounter;
}

void ComboSystem::Step(const DamageInfo& damageInfo) {
    ++actualCombo;
    if (IsEvery(actualCombo, kShieldEvery)) GainShield();
    PayRewards();
    OpenWindow(damageInfo);

    // Only the first combo of a whole run can be the one that lasts to its end.
    SessionData& session = *SessionData::FindInstance();
    if (World::FindInstance()->startingWorldIndex < 1 && !std::exchange(session.hasStartedOneCombo, true))
        Achievement(Feat::GameCompletedOneCombo).canReceive = true;
    if (const Ref<InGameUI> hud = Hud()) {
        hud->PunchComboGui(player->playerIndex);
        hud->ShowComboGui(player->playerIndex);
    }
    TellPeer();
}

void ComboSystem::GainShield() {
    const int most = SkillLevel(Skill::ComboShield) + 1;
    const bool hasRoom = player->comboShieldCounter < most;
    player->comboShieldCounter = std::min(player->comboShieldCounter + 1, most);
    RefreshShieldIcons(player->playerIndex);

    if (!hasRoom || IsTrailerBuild()) return;
    if (const Ref<SceneObject> lines = GameMaster::mainCamera->Object().FindChild("SpeedLines"))
        lines->GetComponent<Animator>()->SetTrigger("Show");
    if (player->nextShieldChargeParticles)
        Instantiate(Ref<SceneObject>(player->nextShieldChargeParticles->Object()),
                    player->cloudTextTransform->Position())
            ->SetParent(player->playerCenter);
}

void ComboSystem::PayRewards() {
    SessionData& session = *SessionData::FindInstance();
    Inventory& items = *player->inventory;
    if (IsEvery(actualCombo, kGrenadeEvery)) {
        const Ref<Granades> grenades = GetComponent<Granades>();
        if (SkillLevel(Skill::ComboGrenades) > 0) grenades->AddGrenades(1);
        if (SkillLevel(Skill::SuperGrenade) > 0) grenades->EnableSuperGrenade(true);
    }
    const int healing = SkillLevel(Skill::ComboRegen);
    if (healing > 0 && actualCombo >= kHealsFrom &&
        IsEvery(actualCombo - kHealsFrom, std::max(1, kHealsEvery - healing)))
        session.AddHP(player, 1, true);
    if (player->isLocalPlayer) GrowHealth(actualCombo); // a friend's device tells of its hero's steps
    for (const Feat feat : kComboFeats) GameData::FindInstance()->MeetAchievement(feat, actualCombo);
    if (items[Modifier::ComboArmorRepair] > 0 && IsEvery(actualCombo, kRepairEvery))
        items.RepairArmor(int(items[Modifier::ComboArmorRepair]));
}

void ComboSystem::GrowHealth(int combo) const {
    if (IsEvery(combo, int(ItemValue(player, Modifier::MaxHpAfterKillsWithoutHit))))
        SessionData::FindInstance()->ExtendMaxHp(player, 1);
}

void ComboSystem::OpenWindow(const DamageInfo& damageInfo) {
    isExtendedComboTime = false;
    if (damageInfo.type == DamageType::Stomp) {
        const float percent = ItemValue(player, Modifier::StompBonusComboTimeMultiplier);
        extendedTime = comboTime * (percent / 100 + SkillFactor(Skill::StompComboTime));
        isExtendedComboTime = percent > 0 || SkillLevel(Skill::StompComboTime) > 0;
    } else if (damageInfo.weaponType == WeaponType::Grenade) {
        extendedTime = comboTime * SkillFactor(Skill::GrenadesComboTime);
        isExtendedComboTime = SkillLevel(Skill::GrenadesComboTime) > 0;
    }
    actualTime = FullWindow();
}

void ComboSystem::AddtoStats(const DamageInfo& damageInfo, bool isOfPage) {
    SessionData& session = *SessionData::FindInstance();
    HeroStats& run = session.heroStats;
    if (comboChallengeActive) {
        Release(ComboHold::Challenge);
        HeroStats::IncrementStat(StatsNames::ComboChallengeComboValue, 1);
        if (actualCombo >= requiredComboValue) ComboChallengeSucceed();
    } else {
        ++GameData::FindInstance()->heroStats[StatsNames::EnemiesKilled];
        ++run[StatsNames::EnemiesKilled];
    }
    GrowHealthOfAll(session);
    CountForMeleeChallenges(player, damageInfo);

    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isSecret = room && room->isSecretLevel;
    HeroStats::IncrementStat(StatsNames::DeathChallengeKills, player, 1);
    if (!isSecret) HeroStats::IncrementStat(StatsNames::GeneralChallengeKills, player, 1);
    if (!comboChallengeActive && !isSecret && isOfPage) ++run[StatsNames::OnPageEnemiesKilled];
    NoteLongest();
}

void ComboSystem::NoteLongest() {
    HeroStats& run = SessionData::FindInstance()->heroStats;
    ChallengeLife::Count(StatsNames::OnPageMaxCombo, actualCombo, true, player); // the page may have seen a longer one
    if (actualCombo >= run[StatsNames::OnPageMaxCombo])
        HeroStats::IncrementStat(StatsNames::OnPageMaxCombo, actualCombo, true);
    run.CalculateMaxCombo(actualCombo);
}

void ComboSystem::ResetCombo() {
    // Whoever has no combo yet doesn't take this feat from his friend.
    if (player->isLocalPlayer && (actualCombo > 0 || !SessionData::FindInstance()->hasStartedOneCombo))
        Achievement(Feat::GameCompletedOneCombo).canReceive = false;
    if (const Ref<InGameUI> hud = Hud()) hud->HideComboGui(player->playerIndex); // it still reads the count
    const int reached = std::exchange(actualCombo, 0);
    actualTime = 0;
    player->comboShieldCounter = 0;
    RefreshShieldIcons(player->playerIndex);
    player->ResetRecentlyConsumedInk();
    if (const Ref<Granades> grenades = GetComponent<Granades>()) grenades->EnableSuperGrenade(false);
    isMultiKillCombo = false;
    if (comboChallengeActive) ComboChallengeFailed();
    if (reached > 0) TellPeer();
}

void ComboSystem::Addtime(float time) {
    actualTime = std::min(actualTime + time, FullWindow());
}

void ComboSystem::MultikillExtendedComboTime(float time) {
    isMultiKillCombo = true;
    multiKillComboTime = time;
    multiKillTimeLeft = kMultiKillLasts;
}

void ComboSystem::RefreshCombos() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->comboSystem->actualTime = hero->comboSystem->FullWindow();
        hero->loseHealthFromModifierTimer = 0;
    }
}

void ComboSystem::RefreshShieldIcons(int playerIndex) {
    if (const Ref<InGameUI> hud = Hud())
        hud->ShowComboShields(playerIndex,
                              SessionData::FindInstance()->players.at(size_t(playerIndex))->comboShieldCounter);
}

void ComboSystem::ComboChallengeStart(int requiredValue) {
    if (const Ref<InGameUI> hud = Hud()) hud->HideComboGui(player->playerIndex); // it shows the one from before
    beforeChallengeCombo = std::exchange(actualCombo, 0);
    Hold(ComboHold::Challenge);
    requiredComboValue = requiredValue;
    RefreshCombos();
    comboChallengeActive = true;
    TellPeer();
}

void ComboSystem::ComboChallengeSucceed() {
    EndChallenge(std::max(actualCombo, beforeChallengeCombo));
}

void ComboSystem::ComboChallengeFailed() {
    EndChallenge(beforeChallengeCombo);
}

void ComboSystem::EndChallenge(int combo) {
    actualCombo = combo;
    RefreshCombos();
    comboChallengeActive = false;
    TellPeer();
}

void ComboSystem::FromJsonOverrideValues(const ComboSystem& tempComboSystem) {
    actualCombo = tempComboSystem.actualCombo;
    actualTime = tempComboSystem.actualTime;
    comboChallengeActive = tempComboSystem.comboChallengeActive;
    extendedTime = tempComboSystem.extendedTime;
    isExtendedComboTime = tempComboSystem.isExtendedComboTime;
    isMultiKillCombo = tempComboSystem.isMultiKillCombo;
    enemyDeathCounter = tempComboSystem.enemyDeathCounter;
    if (!tempComboSystem.isPaused) Release(ComboHold::FirstRoom); // the heroes have left it before
    isPotionComboTime = false;                                    // the next frame counts the potions that still work
    if (const Ref<InGameUI> hud = Hud(); hud && actualCombo > 0) hud->ShowComboGui(player->playerIndex);
}

void ComboSystem::TellPeer() const {
    if (player->isLocalPlayer) PlayerStateMessage::Send(player);
}
COMPONENT(ComboSystem)
