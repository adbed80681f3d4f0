#include "progression/challenge_reward.h"

COMPONENT(ChallengeReward)
