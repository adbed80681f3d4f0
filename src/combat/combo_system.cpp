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
constexpr float kWindowWithFriend = 1.5f;                        // times the window: two heroes share the enemies
constexpr float kPaceInEmptyRoom = 0.5f, kPaceInTutorial = 0.3f; // how fast the time runs
constexpr float kBoughtPart = 0.25f; // of the window, that a shield buys for each level and one more
constexpr float kMultiKillLasts = 5; // seconds
constexpr float kMessagePause = 1;   // real seconds between two reports to a friend online
constexpr float kContractTime = 5;   // seconds that a melee kill adds to a contract
constexpr int kKillsPerShield = 5, kKillsPerGrenade = 10, kKillsPerRepair = 20;
constexpr int kHealsFrom = 20, kKillsPerHealing = 4; // kills; one less between for each level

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

// A period of 0 never comes: the hero has no such item.
bool IsEvery(int count, int period) {
    return period > 0 && count % period == 0;
}

// Returns true once all enemies of the room are dead or away.
bool IsRoomEmpty() {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && std::ranges::none_of(room->enemiesOnLevel, [](const auto& enemy) {
               return enemy && !enemy->isDead && enemy->Object().IsActive(); // a trap may have sent some away
           });
}

// Some items raise their hero's maximum of health by one for every so many kills. Those of his friend count, too.
void CountKillForHealth() {
    SessionData& session = *SessionData::FindInstance();
    for (const auto& [item, killCounter] : kHealthForKills) {
        const auto wearsIt = [item](const Ref<PlatformerCharacter2D>& hero) { return ItemValue(hero, item) >= 1; };
        if (std::ranges::none_of(session.alivePlayers, wearsIt)) continue;
        const int kills = ++session.heroStats[killCounter];
        for (const Ref<PlatformerCharacter2D>& hero : session.alivePlayers) {
            const int killsNeeded = int(ItemValue(hero, item)); // 0 without the item, and never reached
            if (IsEvery(kills, killsNeeded)) session.ExtendMaxHp(hero, 1);
        }
    }
}

// Some contracts give more time for each melee kill. The host decides how much is left, and tells the client.
void ExtendContract(const PlatformerCharacter2D& hero) {
    const bool doContractsRest = !ChallengeComponent::CheckIfChallengeActiveAndUnlocked(); // as in special rooms
    if (TorvexMultiplayer::IsClient() || doContractsRest) return;
    const Ref<ContractKillChallengeComponent> contract = hero.GetComponent<ContractKillChallengeComponent>();
    const bool growsWithKills = contract && contract->extendedTime;
    if (!growsWithKills) return;
    float& timeLeft = contract->actualTime;
    timeLeft += kContractTime;
    ContractTimeMessage::Send(hero.playerIndex, timeLeft);
}

// The HUD shows once more how long the combo was, and how good that is. So this comes before the combo is reset.
void SumUpOnHud(const PlatformerCharacter2D& hero) {
    if (const Ref<InGameUI> hud = Hud()) hud->HideComboGui(hero.playerIndex);
}

void CountKillInStats() {
    ++GameData::FindInstance()->heroStats[StatsNames::EnemiesKilled];
    ++SessionData::FindInstance()->heroStats[StatsNames::EnemiesKilled];
}

// It is a feat to finish the game with a single combo, which can only be the first one of a whole run.
void OfferFeatOfOneCombo() {
    SessionData& session = *SessionData::FindInstance();
    const bool isWholeRun = World::FindInstance()->startingWorldIndex < 1;
    const bool isFirstCombo = !session.hasStartedOneCombo;
    if (!isWholeRun || !isFirstCombo) return;
    session.hasStartedOneCombo = true;
    Achievement(Feat::GameCompletedOneCombo).canReceive = true;
}

// Lines on the screen and sparks at the hero tell of a new combo shield.
void ShowShieldGain(const PlatformerCharacter2D& hero) {
    if (IsTrailerBuild()) return;
    if (const Ref<SceneObject> lines = GameMaster::mainCamera->Object().FindChild("SpeedLines"))
        lines->GetComponent<Animator>()->SetTrigger("Show");
    if (!hero.nextShieldChargeParticles) return;
    const Ref<SceneObject> sparks =
        Instantiate(Ref<SceneObject>(hero.nextShieldChargeParticles->Object()), hero.cloudTextTransform->Position());
    sparks->SetParent(hero.playerCenter);
}

void GiveGrenade(const Ref<Granades>& grenades) {
    if (SkillLevel(Skill::ComboGrenades) > 0) grenades->AddGrenades(1);
    if (SkillLevel(Skill::SuperGrenade) > 0) grenades->EnableSuperGrenade(true);
}

// With the skill a long combo heals from its twentieth kill on, every few kills: the higher the level, the fewer.
bool IsHealingDue(int combo) {
    const int level = SkillLevel(Skill::ComboRegen);
    if (level < 1 || combo < kHealsFrom) return false;
    return IsEvery(combo - kHealsFrom, std::max(1, kKillsPerHealing - level));
}
}

// Rises to 1.25 with the first ten kills, is 1.3 from the twentieth on, and grows by 0.1 with each ten after that.
float ComboSystem::InkMultiplierOf(int combo) {
    constexpr float kWithTenKills = 1.25f;
    if (combo < 10) {
        const float partOfTheWay = float(combo - 1) / 9;
        return std::max(1.f, 1 + partOfTheWay * (kWithTenKills - 1));
    }
    if (combo < 20) return kWithTenKills;
    const int furtherTens = (combo - 10) / 10;
    return 1.2f + float(furtherTens) * 0.1f;
}

// Returns how many seconds the hero has for his next kill.
float ComboSystem::FullWindow() const {
    const float afterLastKill = isExtendedComboTime ? extendedTime : comboTime;
    const float forMultiKill = isMultiKillCombo ? multiKillComboTime : 0;
    return afterLastKill + forMultiKill + float(potionExtendedTime);
}

void ComboSystem::Created() {
    actualCombo = 0;
    actualTime = 0;
}

void ComboSystem::Start() {
    ExtendedTimer(); // the first room is new, too
    comboTime = baseComboTime;
}

// Lets the combo's time pass: `actualTime` is what is left for the next kill, and each hit refills it.
void ComboSystem::Update() {
    if (CommonElementsLoader::isMainMenu) return;
    comboTime = WindowWithBonuses();
    CountDownMultiKill();
    isPaused = AreHeld(); // until a boss's reward is taken, say, nobody's combo runs out
    if (!isPaused) CountDown();
    if (actualTime <= 0) RunOut();
    UpdateTimeByPotions();
    TellPeerNowAndThen();
}

// Two heroes share the enemies, and each gets more time for his next kill.
float ComboSystem::WindowWithBonuses() const {
    const float skill = SkillFactor(Skill::ComboTime);
    const float items = 1 + ItemValue(player, Modifier::ComboTime) / 100;
    const float company = SessionData::FindInstance()->alivePlayers.size() > 1 ? kWindowWithFriend : 1;
    return baseComboTime * skill * items * company;
}

// A multi-kill makes the window longer for a few seconds.
void ComboSystem::CountDownMultiKill() {
    multiKillTimeLeft = std::max(0.f, multiKillTimeLeft - Time::Delta());
    if (multiKillTimeLeft == 0) isMultiKillCombo = false;
}

// In a new room the combo's time stands still for a moment.
void ComboSystem::CountDown() {
    if (changeLevelTimer > 0)
        changeLevelTimer -= Time::Delta();
    else
        actualTime -= Time::Delta() * Pace();
}

// Returns how fast the combo's time runs; 1 is usual.
float ComboSystem::Pace() const {
    const bool waitsForEnemies = ItemValue(player, Modifier::ComboLock) > 0 && IsRoomEmpty();
    const float inRoom = waitsForEnemies ? kPaceInEmptyRoom : 1;
    return inRoom * (World::FindInstance()->isTutorial ? kPaceInTutorial : 1);
}

// Called in each frame in which no time for a next kill is left. Without a combo there are no shields either.
void ComboSystem::RunOut() {
    const bool canBuyTime = SkillLevel(Skill::ComboShieldTime) > 0 && player->comboShieldCounter > 0;
    if (canBuyTime) return BuyTimeWithShield();
    if (actualCombo > 0) {
        HeroStats::IncrementStat(StatsNames::ComboBreakTimeout, 1);
        LoseSpotlessUniform();
    }
    ResetCombo();
}

// A shield buys some time. After that hits refill only the usual time, even if the last kill had earned more.
void ComboSystem::BuyTimeWithShield() {
    const int level = SkillLevel(Skill::ComboShieldTime);
    Addtime(comboTime * kBoughtPart * float(level + 1));
    SpendShield();
    isExtendedComboTime = false;
}

// A combo that runs out loses the General's challenge "Spotless uniform", but not before the first kill for that.
void ComboSystem::LoseSpotlessUniform() const {
    const GameData::Challenge& spotlessUniform = GameData::FindInstance()->challenges[Index(Challenge::GeneralCombo)];
    const bool hasBegun = ChallengeLife::CountOf(spotlessUniform) > 0;
    if (hasBegun) ChallengeLife::Break(*player, {Challenge::GeneralCombo});
}

// Takes one of the hero's combo shields. With an item it bursts into a shield like that of the super power.
void ComboSystem::SpendShield() {
    --player->comboShieldCounter;
    const bool bursts = player->superPowerShield && ItemValue(player, Modifier::ExplodingComboShield) > 0;
    if (bursts) player->superPowerShield->Raise(/*bySuperPower=*/false);
    RefreshShieldIcons(player->playerIndex);
}

// With an item the hero has more time for each kill while potions work, his own or his friend's.
void ComboSystem::UpdateTimeByPotions() {
    const int workingPotions = SessionData::FindInstance()->heroStats[StatsNames::ActualPotionsActiveOnPlayers];
    const float secondsEach = ItemValue(player, Modifier::PotionsExtendedComboTime); // 0 without the item
    if (workingPotions < 1) {
        isPotionComboTime = false;
        potionExtendedTime = 0;
    } else if (!isPotionComboTime && secondsEach > 0) {
        isPotionComboTime = true; // so potions that are taken later add nothing
        potionExtendedTime = workingPotions * int(secondsEach);
    }
}

// Called for each kill of the hero, despite its name. `isOfPage` says whether the page's summary counts that enemy.
void ComboSystem::AddHit(const DamageInfo& killingHit, bool isOfPage) {
    if (actualCombo == 0) player->ResetRecentlyConsumedInk(); // pays him the ink of his last combo
    if (CanGrowCombo()) GrowCombo(killingHit);
    CountKill(killingHit, isOfPage);
}

// Counts a kill for statistics, challenges and items.
void ComboSystem::CountKill(const DamageInfo& killingHit, bool isOfPage) {
    if (comboChallengeActive)
        CountForComboChallenge(); // which may end it. Then AddtoStats counts this kill for the page
    else
        CountKillInStats();
    CountKillForHealth();
    if (killingHit.weaponType == WeaponType::Melee) {
        HeroStats::IncrementStat(StatsNames::GeneralChallengeMeleeKills, player, 1);
        ExtendContract(*player);
    }
    AddtoStats(isOfPage);
    NoteLongest();
    const bool getsMoreInkByKills = ItemValue(player, Modifier::KilledEnemiesBonusInk) > 0;
    if (getsMoreInkByKills) ++enemyDeathCounter; // his kills since he wears that item
}

// No combo grows in a secret room. The fire of a hero who has fallen may still kill, but his combo would never run out.
bool ComboSystem::CanGrowCombo() const {
    return IsInPlay(player) && !IsInSecretRoom();
}

// All that one more kill does for the combo.
void ComboSystem::GrowCombo(const DamageInfo& killingHit) {
    ++actualCombo;
    if (IsEvery(actualCombo, kKillsPerShield)) GainShield();
    PayRewards();
    GiveTimeForNextKill(killingHit);
    OfferFeatOfOneCombo();
    if (const Ref<InGameUI> hud = Hud()) {
        hud->PunchComboGui(player->playerIndex);
        hud->ShowComboGui(player->playerIndex);
    }
    TellPeer();
}

// Combo shields absorb a hit, or buy time when a combo runs out.
void ComboSystem::GainShield() {
    const int mostShields = SkillLevel(Skill::ComboShield) + 1;
    const bool isGain = player->comboShieldCounter < mostShields;
    player->comboShieldCounter = std::min(player->comboShieldCounter + 1, mostShields);
    RefreshShieldIcons(player->playerIndex);
    if (isGain) ShowShieldGain(*player);
}

// What a combo of this length earns, mostly with skills and items: grenades, health, feats and repaired armour.
void ComboSystem::PayRewards() {
    if (IsEvery(actualCombo, kKillsPerGrenade)) GiveGrenade(GetComponent<Granades>());
    if (IsHealingDue(actualCombo)) SessionData::FindInstance()->AddHP(player, 1, /*showHealAmount=*/true);
    if (player->isLocalPlayer) GrowHealth(actualCombo); // a remote hero's grows when his device tells of this kill
    for (const Feat feat : kComboFeats) GameData::FindInstance()->MeetAchievement(feat, actualCombo);

    const float repair = ItemValue(player, Modifier::ComboArmorRepair);
    if (repair > 0 && IsEvery(actualCombo, kKillsPerRepair)) player->inventory->RepairArmor(int(repair));
}

// With an item the hero's maximum of health grows by one for every so many kills without a hit.
void ComboSystem::GrowHealth(int combo) const {
    const int killsNeeded = int(ItemValue(player, Modifier::MaxHpAfterKillsWithoutHit));
    if (IsEvery(combo, killsNeeded)) SessionData::FindInstance()->ExtendMaxHp(player, 1);
}

// Gives the hero the full time for his next kill. With skills and items that is longer after a stomp or a grenade.
void ComboSystem::GiveTimeForNextKill(const DamageInfo& killingHit) {
    isExtendedComboTime = false;
    if (killingHit.type == DamageType::Stomp) {
        const float itemPercent = ItemValue(player, Modifier::StompBonusComboTimeMultiplier);
        isExtendedComboTime = itemPercent > 0 || SkillLevel(Skill::StompComboTime) > 0;
        extendedTime = comboTime * (SkillFactor(Skill::StompComboTime) + itemPercent / 100);
    } else if (killingHit.weaponType == WeaponType::Grenade) {
        isExtendedComboTime = SkillLevel(Skill::GrenadesComboTime) > 0;
        extendedTime = comboTime * SkillFactor(Skill::GrenadesComboTime);
    }
    actualTime = FullWindow(); // which goes by these two
}

// Counts a kill for Death's challenges, and outside secret rooms also for the General's and for the page's summary.
void ComboSystem::AddtoStats(bool isOfPage) const {
    HeroStats::IncrementStat(StatsNames::DeathChallengeKills, player, 1);
    if (IsInSecretRoom()) return;
    HeroStats::IncrementStat(StatsNames::GeneralChallengeKills, player, 1);
    // The summary leaves out the kills of a combo challenge. The one that wins it has just ended it, and counts.
    if (isOfPage && !comboChallengeActive) ++SessionData::FindInstance()->heroStats[StatsNames::OnPageEnemiesKilled];
}

// Counts a kill for the General's combo challenge. Until the first one the combo can't run out.
void ComboSystem::CountForComboChallenge() {
    Release(ComboHold::Challenge);
    HeroStats::IncrementStat(StatsNames::ComboChallengeComboValue, 1);
    if (actualCombo >= requiredComboValue) ComboChallengeSucceed();
}

// Notes the combo if it is the longest one so far: for challenges that want a long one, for the page, and for the run.
void ComboSystem::NoteLongest() {
    // A challenge may have begun in the middle of the page, so it has its own longest combo.
    ChallengeLife::Count(StatsNames::OnPageMaxCombo, actualCombo, /*onlyHighestCounts=*/true, player);
    HeroStats& statsOfRun = SessionData::FindInstance()->heroStats;
    const bool isLongestOnPage = actualCombo >= statsOfRun[StatsNames::OnPageMaxCombo];
    if (isLongestOnPage) HeroStats::IncrementStat(StatsNames::OnPageMaxCombo, actualCombo, /*overrideStatValue=*/true);
    statsOfRun.CalculateMaxCombo(actualCombo);
}

// Ends the combo. Called also in every frame without one, when nothing of it is left.
void ComboSystem::ResetCombo() {
    const bool hadCombo = actualCombo > 0;
    if (player->isLocalPlayer) LoseFeatOfOneCombo();
    SumUpOnHud(*player);
    LoseCombo();
    if (comboChallengeActive) ComboChallengeFailed(); // last, because it gives the hero back his combo from before
    if (hadCombo) TellPeer();
}

// Takes the combo with all that came with it, and pays the hero its ink.
void ComboSystem::LoseCombo() {
    actualCombo = 0;
    actualTime = 0;
    isMultiKillCombo = false;
    player->comboShieldCounter = 0;
    RefreshShieldIcons(player->playerIndex);
    if (const Ref<Granades> grenades = GetComponent<Granades>()) grenades->EnableSuperGrenade(false);
    player->ResetRecentlyConsumedInk();
}

// It is a feat to finish the game with a single combo. Whoever has no combo yet doesn't take it from his friend.
void ComboSystem::LoseFeatOfOneCombo() const {
    const bool isOnlyFriendsAtStake = actualCombo == 0 && SessionData::FindInstance()->hasStartedOneCombo;
    if (!isOnlyFriendsAtStake) Achievement(Feat::GameCompletedOneCombo).canReceive = false;
}

// Gives the hero more time for his next kill, at most the full window.
void ComboSystem::Addtime(float time) {
    actualTime = std::min(actualTime + time, FullWindow());
}

// Gives the hero `time` more for each kill of the next few seconds.
void ComboSystem::MultikillExtendedComboTime(float time) {
    isMultiKillCombo = true;
    multiKillComboTime = time;
    multiKillTimeLeft = kMultiKillLasts;
}

// Called for any hit on an enemy. Whoever has hit, each hero gets the full time for his next kill.
void ComboSystem::RefreshCombos() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        hero->comboSystem->actualTime = hero->comboSystem->FullWindow();
        hero->loseHealthFromModifierTimer = 0; // an item takes health from whoever hits nobody for a while
    }
}

void ComboSystem::RefreshShieldIcons(int playerIndex) {
    const Ref<InGameUI> hud = Hud();
    if (!hud) return;
    const Ref<PlatformerCharacter2D>& hero = SessionData::FindInstance()->players.at(size_t(playerIndex));
    hud->ShowComboShields(playerIndex, hero->comboShieldCounter);
}

// The General wants a combo of `requiredValue` kills. The hero begins it at 0, and has his own one back at the end.
void ComboSystem::ComboChallengeStart(int requiredValue) {
    SumUpOnHud(*player);
    beforeChallengeCombo = actualCombo;
    actualCombo = 0;
    requiredComboValue = requiredValue;
    comboChallengeActive = true;
    RefreshCombos();            // he has the full time, as at any hit,
    Hold(ComboHold::Challenge); // and it doesn't begin to pass before his first kill
    TellPeer();
}

void ComboSystem::ComboChallengeSucceed() {
    EndChallenge(std::max(actualCombo, beforeChallengeCombo));
}

void ComboSystem::ComboChallengeFailed() {
    EndChallenge(beforeChallengeCombo);
}

// Ends the General's combo challenge, won or lost. The hero goes on with a combo of `combo` kills.
void ComboSystem::EndChallenge(int combo) {
    comboChallengeActive = false;
    actualCombo = combo;
    RefreshCombos();
    TellPeer();
}

// Called when a stored run goes on. `tempComboSystem` is the hero's combo as it was when the run was stored.
void ComboSystem::FromJsonOverrideValues(const ComboSystem& tempComboSystem) {
    TakeOver(tempComboSystem);
    const bool wasHeldWhenStored = tempComboSystem.isPaused;
    if (!wasHeldWhenStored) Release(ComboHold::FirstRoom); // for which loading the page has just held all combos
    const Ref<InGameUI> hud = Hud();
    if (hud && actualCombo > 0) hud->ShowComboGui(player->playerIndex);
}

void ComboSystem::TakeOver(const ComboSystem& stored) {
    actualCombo = stored.actualCombo;
    actualTime = stored.actualTime;
    extendedTime = stored.extendedTime;
    isExtendedComboTime = stored.isExtendedComboTime;
    isMultiKillCombo = stored.isMultiKillCombo; // until the next frame, because its time isn't stored
    enemyDeathCounter = stored.enemyDeathCounter;
    comboChallengeActive = false; // no challenge is in the record
    isPotionComboTime = false;    // the next frame counts the potions that still work
}

// Online, each device tells the other how its own hero's combo stands.
void ComboSystem::TellPeer() const {
    if (player->isLocalPlayer) PlayerStateMessage::Send(player);
}

void ComboSystem::TellPeerNowAndThen() {
    comboMessageRefreshTimer -= Time::UnscaledDelta();
    if (comboMessageRefreshTimer >= 0) return;
    comboMessageRefreshTimer = kMessagePause;
    TellPeer();
}
COMPONENT(ComboSystem)
