#include "progression/challenge_reward.h"

#include "common/current.h"
#include "common/odds.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"
#include "presentation/devices/android_input.h"
#include "progression/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "world/level.h"

namespace {
constexpr int kRewardGold[] = {100, 150, 200}, kRewardHealth[] = {20, 30, 40};
constexpr int kRewardCoins = 10, kHealthBesideInk = 5;
constexpr float kRewardHeartSize = 1.4f;
constexpr float kCoinsFreeAfter = 0.5f, kCoinsFlyAfter = 0.7f, kSecretBoxGoesAfter = 0.2f; // seconds
constexpr float kInstantFreeAfter = 0.005f, kInstantFlyAfter = 0.01f;

std::vector<SessionData::CompletedChallenge>& Outcomes() {
    return SessionData::FindInstance()->activeChallengeRewards;
}

// An outcome whose reward is taken, or that has none, leaves the list at its own time on each device, so the devices
// count without them.
std::vector<Ref<InteractableItem>> ListedRewards() {
    std::vector<Ref<InteractableItem>> rewards;
    for (const SessionData::CompletedChallenge& outcome : Outcomes()) {
        if (!outcome.challengeReward) continue;
        const ChallengeReward* reward = As<ChallengeReward>(outcome.challengeReward.Get()); // else it is a box
        if (!reward || !reward->isTaken) rewards.push_back(outcome.challengeReward);
    }
    return rewards;
}

void TellOfOpening(const ChallengeReward& reward) {
    const auto rewards = ListedRewards();
    const auto place = std::ranges::find(rewards, &reward, [](const auto& each) { return each.Get(); });
    RewardOpenMessage::Send(reward.player->playerIndex, place == rewards.end() ? -1 : int(place - rewards.begin()),
                            reward.Amounts());
}

int RollSize() {
    return GameplayTools::ChooseFromOddsTable({50, 30, 20});
}
}

void ChallengeReward::Update() {
    if (unlocked) ListenForUse();
    if (alreadyDropped || player->isDead) {
        BringInkHome();
        // The page's end opens the oldest reward first, so its entry need not be the last one.
        if (const int index = GetActiveRewardIdx(); index >= 0) Outcomes().erase(Outcomes().begin() + index);
        Destroy(Object());
        player->blockUseInput = false;
        CloseSecretPackage();
    } else if (secretEnd) {
        CloseSecretPackage();
        DropOutsideSecret();
    }
}

void ChallengeReward::BringInkHome() {
    if (ink && !std::exchange(alreadyDropped, true)) player->ConsumeInk(inkReward, false);
}

void ChallengeReward::DropOutsideSecret() {
    if (secretEnd && !alreadyDropped && !CurrentRoom()->isSecretLevel) Drop(secretRewardToDropType);
}

void ChallengeReward::ListenForUse() {
    player->blockUseInput = true;
    AndroidInput::OfferUseButton(true);
    if (!IsLastWon() || spawnCollectibles || alreadyDropped || !MayHeroesOpen()) return;
    if (!DeveloperTools::automateLoading && !(player->isLocalPlayer && player->controller->WasPressed("Use2"))) return;
    if (TorvexMultiplayer::IsHost())
        OpenReward();
    else
        TellOfOpening(*this);
}

// A reward is carried: nobody stands at it, and its end takes nobody away from a box.
void ChallengeReward::PassTo(const Hero& hero) {
    player = hero;
    Object().SetParent(hero->Object(), false);
}

void ChallengeReward::Disabled() {
    InteractableItem::Disabled();
    AndroidInput::OfferUseButton(false);
}

void ChallengeReward::CloseSecretPackage() const {
    if (secretPackage && !secretPackage->isGoingToBeDestroyed)
        secretPackage->StartRoutine(secretPackage->DestroyPackage(secretPackage->Object(), kSecretBoxGoesAfter, false));
}

int ChallengeReward::GetActiveRewardIdx() const {
    const auto entry =
        std::ranges::find_if(Outcomes(), [this](const auto& outcome) { return outcome.challengeReward == this; });
    return entry == Outcomes().end() ? -1 : int(entry - Outcomes().begin());
}

void ChallengeReward::ChooseUI() {
    const Ref<ChallengeRewardUI> window = UIRoot::Get()->challengeRewardUi;
    ui = window;
    window->challengeReward = *this;
    window->SetDisplayedPackage(*this, player->playerIndex);
}

void ChallengeReward::SetAmounts(const std::string& amounts) {
    if (ink) return;
    if (amounts.empty())
        goldReward = kRewardGold[RollSize()], healthReward = kRewardHealth[RollSize()];
    else
        std::tie(goldReward, healthReward) = Json::parse(amounts).get<std::pair<int, int>>();
}

std::string ChallengeReward::Amounts() const {
    return Json(std::pair(goldReward, healthReward)).dump();
}

void ChallengeReward::OpenReward(const std::string& amounts) {
    if (spawnCollectibles || UIRoot::Get()->challengeRewardUi->Object().IsActiveSelf()) return;
    SetAmounts(amounts);
    AssignUIControl(player);
    ChooseUI();
    OpenUi();
    if (TorvexMultiplayer::IsHost()) TellOfOpening(*this);
}

void ChallengeReward::Drop(SecretRewardToDropType type) {
    switch (type) {
    case SecretRewardToDropType::Gold: return DropGold(instaCollect);
    case SecretRewardToDropType::Health: return DropHealth();
    case SecretRewardToDropType::Ink: return DropInk();
    }
}

SpawnCollectiblesOnDestroy& ChallengeReward::BeginDrop() {
    alreadyDropped = true;
    spawnCollectibles = GetComponent<SpawnCollectiblesOnDestroy>();
    spawnCollectibles->colleciblesTransform = player->playerCenter;
    spawnCollectibles->killerPlatformerCharacter2D = player;
    return *spawnCollectibles;
}

Ref<Collectible> ChallengeReward::DropHeart(int health) const {
    const Ref<Collectible> heart = spawnCollectibles->InstantiateCollectible(spawnCollectibles->healthCollectible);
    heart->SetHealthAmmount(health, kRewardHeartSize);
    heart->extraLifeTime += ItemValue(player, Modifier::HealerExtendedLifeTime);
    return heart;
}

void ChallengeReward::DropGold(bool instantCollect) {
    SpawnCollectiblesOnDestroy& drops = BeginDrop();
    if (TorvexMultiplayer::IsHost())
        drops.DropGold(kRewardCoins, goldReward, instantCollect ? kInstantFreeAfter : kCoinsFreeAfter,
                       instantCollect ? kInstantFlyAfter : kCoinsFlyAfter);
}

void ChallengeReward::DropHealth() {
    BeginDrop();
    if (TorvexMultiplayer::IsClient()) return;
    const Ref<Collectible> heart = DropHeart(healthReward);
    heart->autoCollection = true;
    heart->overwrittenAutoCollectingPlayer = player;
}

void ChallengeReward::DropInk() {
    SpawnCollectiblesOnDestroy& drops = BeginDrop();
    drops.isCustomInkDrop = true;
    drops.externalInkAmmount = inkReward;
    drops.OnDestroyCustom();
    if (TorvexMultiplayer::IsHost()) DropHeart(kHealthBesideInk);
}

Routine ChallengeReward::PackageReward() {
    const Ref<Package> box =
        GameplayTools::CreateRewardPackage(player, legandaryReward, challenge ? challenge->npcType : NPCType::None);
    GameMaster::gm->Pause(box->Object()); // until it has opened
    while (UIRoot::Get()->challengeRewardUi->Object().IsActiveSelf() || !box->wasStartCalled) co_await NextFrame();
    if (TorvexMultiplayer::IsHost()) box->OpenPackage(); // a client's box opens by the host's message
    Hud()->ForceHideChallangeCompleteGui();
    co_await EndOfFrame();
    alreadyDropped = true;
    GameMaster::SetCursorVisible(!player->usesPad);
}
COMPONENT(ChallengeReward)

// A client asks, and the host answers with the same message once it has opened the reward.
void RewardOpenMessage::Process() {
    const auto& heroes = SessionData::FindInstance()->players;
    const Ref<PlatformerCharacter2D> hero = heroes.at(size_t(playerIndex));
    if (TorvexMultiplayer::IsHost() && !InteractableItem::MayHeroesOpen()) return;
    if (TorvexMultiplayer::IsHost() && hero->isLocalPlayer)
        return LogWarning("The client opens a reward for the host's hero");
    const auto rewards = ListedRewards();
    if (size_t(rewardOnListIdx) >= rewards.size())
        return LogWarning("There is no reward ", rewardOnListIdx, " to open");
    const Ref<InteractableItem> item = rewards[size_t(rewardOnListIdx)];
    item->player = hero;
    heroes.at(size_t(1 - playerIndex))->AddHideMapInvulnerability();
    if (TorvexMultiplayer::IsClient()) InteractableItemUI::FinishClosing();
    if (ChallengeReward* reward = As<ChallengeReward>(item.Get()))
        reward->OpenReward(TorvexMultiplayer::IsHost() ? "" : amounts);
}
