#pragma once
#include "core/profile/game_data.h"

class ChallengeReward;
class Package;
class PackageGeneral;
class PlatformerCharacter2D;

// Helpers for the end of challenges.
namespace GameplayTools {
// Gives the hero the reward of `chosenChallenge`, or of the stream challenge when that is null.
Ref<ChallengeReward> GenerateChallengeReward(const Ref<PlatformerCharacter2D>& player, bool legandaryReward,
                                             int goldRewardCount, GameData::Challenge* chosenChallenge);
// Gives the hero a box for `chosenChallenge`, or for the stream challenge when that is null.
void GenerateChallengeRewardPackage(const Ref<PlatformerCharacter2D>& player, bool legandaryReward,
                                    GameData::Challenge* chosenChallenge);
// Creates such a box without adding it to the run's outcomes. It is never seen, and counts as within the hero's reach
// wherever he goes.
Ref<Package> CreateRewardPackage(const Ref<PlatformerCharacter2D>& hero, bool isGolden, NPCType giver);

GameData::Challenge* GetChallengeByName(std::string_view name); // may be null
int GetChallengeType(const GameData::Challenge* challenge);     // its index in the profile, or 0

// A challenge in the General's own room ends with one of the first two; both call the third.
// ChallengeComplete pays `inkReward` when there is a `challengeObject`, opens the room and removes the General.
void ChallengeComplete(PackageGeneral& startingPackage, const Ref<SceneObject>& challengeObject, int inkReward);
void ChallengeFailed(PackageGeneral& startingPackage, GameData::ChallengeType challengeType);
void EndChallenge(PackageGeneral& startingPackage);
}
