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

bool IsTaken(InteractableItem& rewardOrBox) {
    const ChallengeReward* reward = As<ChallengeReward>(&rewardOrBox);
    return reward && reward->isTaken;
}

// Returns the rewards from which nothing has been chosen yet. Messages name a reward by its place among them: both
// devices have the same ones, while each removes finished outcomes at its own time.
std::vector<Ref<InteractableItem>> OpenableRewards() {
    std::vector<Ref<InteractableItem>> rewards;
    for (const SessionData::CompletedChallenge& outcome : Outcomes())
        if (outcome.challengeReward && !IsTaken(*outcome.challengeReward)) rewards.push_back(outcome.challengeReward);
    return rewards;
}

// Returns the number by which messages name the reward. A reward that can't be opened has -1, which the other device
// ignores with a warning.
int NumberInMessages(const ChallengeReward& reward) {
    const auto rewards = OpenableRewards();
    const auto found = std::ranges::find(rewards, &reward, [](const auto& each) { return each.Get(); });
    return found == rewards.end() ? -1 : int(found - rewards.begin());
}

// A client asks its host by this to open the reward, and the host tells its client by the same that it is open.
void SendOpening(const ChallengeReward& reward) {
    RewardOpenMessage::Send(reward.player->playerIndex, NumberInMessages(reward), reward.Amounts());
}

// Large amounts are rarer.
int RollSize() {
    return GameplayTools::ChooseFromOddsTable({50, 30, 20});
}

bool IsRewardWindowOpen() {
    return UIRoot::Get()->challengeRewardUi->Object().IsActiveSelf();
}

// The window of the reward has to close first, and before its start a box is empty.
bool CanBoxOpen(const Package& box) {
    return !IsRewardWindowOpen() && box.wasStartCalled;
}

bool AsksForReward(const PlatformerCharacter2D& hero) {
    const bool isPressed = hero.isLocalPlayer && hero.controller->WasPressed("Use2");
    return isPressed || DeveloperTools::automateLoading; // nobody presses a key in an automatic run
}

// The host alone decides whether a client may open a reward, and only for the client's own hero.
bool MayClientOpenRewardOf(const PlatformerCharacter2D& hero) {
    if (!InteractableItem::MayHeroesOpen()) return false;
    const bool isHostsHero = hero.isLocalPlayer;
    if (isHostsHero) LogWarning("The client opens a reward for the host's hero");
    return !isHostsHero;
}

// Returns the reward that the other device means, or none.
Ref<InteractableItem> FindReward(int numberInMessages) {
    const auto rewards = OpenableRewards();
    const bool isThere = numberInMessages >= 0 && numberInMessages < int(rewards.size());
    if (isThere) return rewards[size_t(numberInMessages)];
    LogWarning("There is no reward ", numberInMessages, " to open");
    return nullptr;
}

const Ref<PlatformerCharacter2D>& HeroAt(int playerIndex) {
    return SessionData::FindInstance()->players.at(size_t(playerIndex));
}

// A client asks this host to open a reward for its hero. A box isn't opened by this: it has messages of its own.
void OpenRewardForClient(const RewardOpenMessage& asked) {
    const Ref<PlatformerCharacter2D>& hero = HeroAt(asked.playerIndex);
    if (!MayClientOpenRewardOf(*hero)) return;
    const Ref<InteractableItem> item = FindReward(asked.rewardOnListIdx);
    if (!item) return;
    item->player = hero;
    ProtectOtherHero(asked.playerIndex);
    ChallengeReward* reward = As<ChallengeReward>(item.Get());
    if (reward) reward->OpenReward(); // which rolls what it offers
}

// The host has opened a reward, and it opens here with the same amounts. A box has messages of its own for that.
void OpenRewardLikeHost(const RewardOpenMessage& opened) {
    const Ref<InteractableItem> item = FindReward(opened.rewardOnListIdx);
    if (!item) return;
    item->player = HeroAt(opened.playerIndex);
    ProtectOtherHero(opened.playerIndex);
    InteractableItemUI::FinishClosing(); // no reward opens while the window of the last one is still closing
    ChallengeReward* reward = As<ChallengeReward>(item.Get());
    if (reward) reward->OpenReward(opened.amounts);
}
}

// A hero carries his reward until it is paid, or he is dead. What he has chosen in a secret room drops by itself as
// soon as he is out of there.
void ChallengeReward::Update() {
    const bool isWon = unlocked;
    if (isWon) OpenWhenAsked();
    if (IsPaid() || player->isDead) return Finish();
    if (!WasChosenInSecretRoom()) return;
    CloseSecretPackage(); // the box there, which gave the choice
    DropOutsideSecret();
}

// Called when the reward has been paid, or its hero has died. If it is ink, he gets that even so.
void ChallengeReward::Finish() {
    BringInkHome();
    RemoveFromOutcomes();
    CloseSecretPackage();
    player->blockUseInput = false; // if he carries another reward, that blocks it again in its next Update
    Destroy(Object());
}

// The page's end opens the oldest reward first, so this need not be the last one.
void ChallengeReward::RemoveFromOutcomes() const {
    const int index = GetActiveRewardIdx();
    if (index >= 0) Outcomes().erase(Outcomes().begin() + index);
}

// Ink that was won is never lost, even if the hero dies before he opens the reward.
void ChallengeReward::BringInkHome() {
    const bool paysInk = ink;
    if (!paysInk || IsPaid()) return;
    alreadyDropped = true;
    player->ConsumeInk(inkReward, /*isGolden=*/false); // he gets it as if he had picked it up
}

// What was chosen in a secret room drops once the heroes are out of there.
void ChallengeReward::DropOutsideSecret() {
    const bool isOwed = WasChosenInSecretRoom() && !IsPaid();
    if (isOwed && !CurrentRoom()->isSecretLevel) Drop(secretRewardToDropType);
}

// Whoever carries rewards opens the newest one with the use button, wherever he is. Until he has opened all of them,
// that button does nothing else.
void ChallengeReward::OpenWhenAsked() {
    player->blockUseInput = true;
    AndroidInput::OfferUseButton(true);
    const bool isItsTurn = IsLastWon() && !IsPaid();
    if (!isItsTurn || !MayHeroesOpen() || !AsksForReward(*player)) return;
    if (TorvexMultiplayer::IsHost())
        OpenReward();
    else
        SendOpening(*this); // the host opens it on both devices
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
        secretPackage->StartRoutine(secretPackage->DestroyPackage(kSecretBoxGoesAfter));
}

int ChallengeReward::GetActiveRewardIdx() const {
    const auto entry =
        std::ranges::find_if(Outcomes(), [this](const auto& outcome) { return outcome.challengeReward == this; });
    return entry == Outcomes().end() ? -1 : int(entry - Outcomes().begin());
}

// All rewards share one window. It shows this one when it opens next.
void ChallengeReward::ChooseUI() {
    const Ref<ChallengeRewardUI> window = UIRoot::Get()->challengeRewardUi;
    ui = window;
    window->challengeReward = *this;
    window->SetDisplayedPackage(*this, player->playerIndex);
}

// Rolls the gold and the health to choose from. A client gets a text instead, with what its host has rolled.
void ChallengeReward::SetAmounts(const std::string& amounts) {
    if (ink) return; // there is no choice, and whoever gives the ink has said how much
    const bool hasHostRolled = !amounts.empty();
    if (hasHostRolled) {
        std::tie(goldReward, healthReward) = Json::parse(amounts).get<std::pair<int, int>>();
    } else {
        goldReward = kRewardGold[RollSize()];
        healthReward = kRewardHealth[RollSize()];
    }
}

std::string ChallengeReward::Amounts() const {
    return Json(std::pair(goldReward, healthReward)).dump();
}

// Opens the window in which the hero gets his reward. A client shows the amounts that its host has rolled.
void ChallengeReward::OpenReward(const std::string& amounts) {
    const bool hasPayoutBegun = bool(spawnCollectibles);
    if (hasPayoutBegun || IsRewardWindowOpen()) return;
    SetAmounts(amounts); // first of all, because the window shows them
    AssignUIControl(player);
    ChooseUI();
    OpenUi();
    if (TorvexMultiplayer::IsHost()) SendOpening(*this);
}

void ChallengeReward::Drop(SecretRewardToDropType type) {
    switch (type) {
    case SecretRewardToDropType::Gold: return DropGold(instaCollect);
    case SecretRewardToDropType::Health: return DropHealth();
    case SecretRewardToDropType::Ink: return DropInk();
    }
}

// The reward is paid out now. Returns what drops it, which is set to do so where the hero is, and for him.
SpawnCollectiblesOnDestroy& ChallengeReward::BeginDrop() {
    alreadyDropped = true;
    spawnCollectibles = GetComponent<SpawnCollectiblesOnDestroy>();
    spawnCollectibles->colleciblesTransform = player->playerCenter;
    spawnCollectibles->killerPlatformerCharacter2D = player;
    return *spawnCollectibles;
}

Ref<Collectible> ChallengeReward::DropHeart(SpawnCollectiblesOnDestroy& drops, int health) const {
    const Ref<Collectible> heart = drops.InstantiateCollectible(drops.healthCollectible);
    heart->SetHealthAmmount(health, kRewardHeartSize);
    heart->extraLifeTime += ItemValue(player, Modifier::HealerExtendedLifeTime); // some items let hearts lie longer
    return heart;
}

void ChallengeReward::DropGold(bool instantCollect) {
    SpawnCollectiblesOnDestroy& drops = BeginDrop();
    if (TorvexMultiplayer::IsClient()) return; // the host's coins come by messages
    if (instantCollect)
        drops.DropGold(kRewardCoins, goldReward, kInstantFreeAfter, kInstantFlyAfter);
    else
        drops.DropGold(kRewardCoins, goldReward, kCoinsFreeAfter, kCoinsFlyAfter);
}

void ChallengeReward::DropHealth() {
    SpawnCollectiblesOnDestroy& drops = BeginDrop();
    if (TorvexMultiplayer::IsClient()) return; // the host's heart comes by a message
    const Ref<Collectible> heart = DropHeart(drops, healthReward);
    heart->autoCollection = true;
    heart->overwrittenAutoCollectingPlayer = player;
}

// Drops as much ink as was promised, in the way in which a beaten enemy drops his, and a small heart beside it.
void ChallengeReward::DropInk() {
    SpawnCollectiblesOnDestroy& drops = BeginDrop();
    drops.isCustomInkDrop = true;
    drops.externalInkAmmount = inkReward;
    if (TorvexMultiplayer::IsClient()) return; // the host's ink and heart come by messages
    drops.OnDestroyCustom();                   // as if an enemy had been destroyed here
    DropHeart(drops, kHealthBesideInk);
}

// Creates the box that pays the reward. It holds the game still, or play would go on for a moment between the windows
// of the reward and of the box.
Ref<Package> ChallengeReward::CreatePausingBox() const {
    const NPCType giver = challenge ? challenge->npcType : NPCType::None;
    const Ref<Package> box = GameplayTools::CreateRewardPackage(player, legandaryReward, giver);
    GameMaster::gm->Pause(box->Object());
    return box;
}

// The hero has chosen a box as his reward. It opens as soon as it can, and the reward is paid with that.
Routine ChallengeReward::PackageReward() {
    const Ref<Package> box = CreatePausingBox();
    while (!CanBoxOpen(*box)) co_await NextFrame();
    if (TorvexMultiplayer::IsHost()) box->OpenPackage(); // a client's box opens by the host's message
    Hud()->ForceHideChallangeCompleteGui();              // which has announced the reward
    co_await EndOfFrame();
    alreadyDropped = true; // the box was the payment, so Update removes the reward
    GameMaster::SetCursorVisible(!player->usesPad);
}
COMPONENT(ChallengeReward)

// A client asks its host to open a reward, and the host answers with the same message once it has done so.
void RewardOpenMessage::Process() {
    if (TorvexMultiplayer::IsHost())
        OpenRewardForClient(*this);
    else
        OpenRewardLikeHost(*this);
}
