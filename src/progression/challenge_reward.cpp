#include "progression/challenge_reward.h"

#include "common/current.h"
#include "common/odds.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/session_data.h"
#include "engine/log.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"
#include "ui/gameplay_tools.h"

namespace {
constexpr int kRewardGold[] = {100, 150, 200}, kRewardHealth[] = {20, 30, 40};
constexpr int kRewardCoins = 10;
constexpr float kRewardHeartSize = 1.4f;
constexpr float kCoinsFreeAfter = 0.5f, kCoinsFlyAfter = 0.7f, kSecretBoxGoesAfter = 0.2f; // seconds

int RollRewardSize() {
    return GameplayTools::ChooseFromOddsTable({50, 30, 20});
}
}

Ref<ChallengeReward> GameplayTools::GenerateChallengeReward(const Ref<PlatformerCharacter2D>& player,
                                                            bool legandaryReward, int goldRewardCount,
                                                            GameData::Challenge* chosenChallenge) {
    const Ref<SessionData> session = SessionData::FindInstance();
    auto& all = GameData::FindInstance()->challenges;
    Ref<ChallengeReward> reward =
        Instantiate(PrefabReference::GetInstance()->challengeReward, Ref<SceneObject>(player->Object()));
    reward->player = player;
    reward->unlocked = reward->gold = reward->gotUi = true;
    reward->legandaryReward = legandaryReward;
    reward->goldReward = goldRewardCount;
    reward->challenge = chosenChallenge ? chosenChallenge : &all.at(Index(GameData::ChallengeType::StreamChallenge));
    session->activeChallengeRewards.emplace_back(reward->challenge, reward, player->playerIndex, false);
    return reward;
}

// TODO: its window, and the item of a legendary one.
void ChallengeReward::OpenReward() {
    if (gold) player->ConsumeInk(goldReward, true);
    if (ink) player->ConsumeInk(inkReward, false);
    std::erase_if(SessionData::FindInstance()->activeChallengeRewards,
                  [this](const auto& outcome) { return outcome.challengeReward == this; });
    Destroy(Object());
}

void ChallengeReward::Update() {
    if (!secretEnd) return;
    if (secretPackage && !secretPackage->isGoingToBeDestroyed)
        secretPackage->StartRoutine(secretPackage->DestroyPackage(secretPackage->Object(), kSecretBoxGoesAfter, false));
    if (CurrentRoom()->isSecretLevel) return;
    Destroy(Object());
    if (!TorvexMultiplayer::IsHost()) return;
    SpawnCollectiblesOnDestroy& drops = *GetComponent<SpawnCollectiblesOnDestroy>();
    drops.colleciblesTransform = player->playerCenter;
    if (secretRewardToDropType == SecretRewardToDropType::Gold)
        return drops.DropGold(kRewardCoins, goldReward, kCoinsFreeAfter, kCoinsFlyAfter);
    Collectible& heart = *drops.InstantiateCollectible(drops.healthCollectible);
    heart.SetHealthAmmount(healthReward, kRewardHeartSize);
    heart.extraLifeTime += ItemValue(player, Modifier::HealerExtendedLifeTime);
    heart.autoCollection = true;
}
COMPONENT(ChallengeReward)

void ChallengeRewardUI::Enabled() {
    InteractableItemUI::Enabled();
    challengeReward->goldReward = kRewardGold[RollRewardSize()];
    challengeReward->healthReward = kRewardHealth[RollRewardSize()];
    goldValueText->text = Join('+', challengeReward->goldReward);
    healthValueText->text = Join('+', challengeReward->healthReward);
}

void ChallengeRewardUI::Update() {
    const SessionData::PlayerStats& life = DisplayedHero()->playerData;
    goldButton->interactable = IsOurs();
    healthButton->interactable = IsOurs() && life.Health < life.MaxHealth;
    InteractableItemUI::Update();
}

void ChallengeRewardUI::Choose(ChallengeReward::SecretRewardToDropType type, int action) {
    if (std::exchange(challengeReward->secretEnd, true)) return;
    TellPeer(action);
    challengeReward->player = DisplayedHero();
    challengeReward->secretRewardToDropType = type;
    ExitUI();
}

void ChallengeRewardUI::RemoteActionTaken(int actionIndex, const std::string&) {
    if (actionIndex == kGoldAction) DropGold();
    if (actionIndex == kHealthAction) DropHealth();
}
COMPONENT(ChallengeRewardUI)
