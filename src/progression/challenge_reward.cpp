#include "progression/challenge_reward.h"

#include "common/prefab_reference.h"
#include "core/session_data.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"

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
COMPONENT(ChallengeReward)
