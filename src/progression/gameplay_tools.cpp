#include "progression/gameplay_tools.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "npcs/packages/package.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/challenge_life.h"
#include "progression/challenge_reward.h"
#include "world/level.h"

namespace {
constexpr float kOutOfSight = 500, kBetweenGivers = 1000; // units above the hero

GameData::Challenge* OrStreamChallenge(GameData::Challenge* challenge) {
    return challenge ? challenge
                     : &GameData::FindInstance()->challenges[Index(GameData::ChallengeType::StreamChallenge)];
}

void AddOutcome(GameData::Challenge* challenge, const Ref<InteractableItem>& reward, int playerIndex) {
    SessionData::FindInstance()->activeChallengeRewards.emplace_back(challenge, reward, playerIndex, false);
}

// The place is far above the hero. Online a box is known by its place, so the boxes of two givers never have the same.
Vec3 PlaceOfUnseenBox(const PlatformerCharacter2D& hero, NPCType giver) {
    return hero.Position() + Vec3(0, kOutOfSight + kBetweenGivers * float(Index(giver)));
}

// He has stepped aside for an attempt. Now he stands there as before, and can be asked again.
void BringBackGeneral(PackageGeneral& general) {
    general.Object().SetActive(true);
    general.activeAnimator->ResetTrigger("Hide");
    general.activeAnimator->CrossFade("OpenIdle", 0);
    general.started = false;
}
}

// Gives the hero the reward of `chosenChallenge`, or of the stream challenge when that is null.
Ref<ChallengeReward> GameplayTools::GenerateChallengeReward(const Ref<PlatformerCharacter2D>& player,
                                                            bool legandaryReward, int goldRewardCount,
                                                            GameData::Challenge* chosenChallenge) {
    Ref<ChallengeReward> reward =
        Instantiate(PrefabReference::GetInstance()->challengeReward, Ref<SceneObject>(player->Object()));
    reward->player = player;
    reward->unlocked = true;
    reward->gold = true;
    reward->gotUi = true;
    reward->legandaryReward = legandaryReward;
    reward->goldReward = goldRewardCount;
    reward->challenge = OrStreamChallenge(chosenChallenge);
    AddOutcome(reward->challenge, reward, player->playerIndex);
    return reward;
}

// Creates the box that pays a challenge. Nobody sees it, and its hero can open it wherever he goes.
Ref<Package> GameplayTools::CreateRewardPackage(const Ref<PlatformerCharacter2D>& hero, bool isGolden, NPCType giver) {
    const Ref<Package> box = Instantiate(PrefabReference::GetInstance()->package, PlaceOfUnseenBox(*hero, giver),
                                         Rotation(0), SessionData::FindInstance()->Object())
                                 ->GetComponent<Package>();
    box->isGolden = isGolden;
    box->challengeRewardPackage = true;
    box->rewardNpcType = giver;
    box->player = hero;
    box->playersInRange.push_back(hero); // he never leaves, so he always counts as near enough to open it
    return box;
}

// Gives the hero a box for `chosenChallenge`, or for the stream challenge when that is null.
void GameplayTools::GenerateChallengeRewardPackage(const Ref<PlatformerCharacter2D>& player, bool legandaryReward,
                                                   GameData::Challenge* chosenChallenge) {
    const Ref<Package> box = CreateRewardPackage(player, legandaryReward,
                                                 chosenChallenge ? chosenChallenge->npcType : NPCType::StreamPackage);
    AddOutcome(OrStreamChallenge(chosenChallenge), box, player->playerIndex);
}

GameData::Challenge* GameplayTools::GetChallengeByName(std::string_view name) {
    auto& all = GameData::FindInstance()->challenges;
    const auto found = std::ranges::find(all, name, &GameData::Challenge::name);
    return found == all.end() ? nullptr : &*found;
}

// Messages name a challenge by its place in the profile's list, which is what this returns. Types have the same order.
// A record that isn't in the list passes for the first, which is no challenge.
int GameplayTools::GetChallengeType(const GameData::Challenge* challenge) {
    const auto& records = GameData::FindInstance()->challenges;
    const auto found = std::ranges::find_if(records, [&](const auto& record) { return &record == challenge; });
    return found == records.end() ? 0 : int(found - records.begin());
}

// Called when the hero has met the General's challenge. Pays him `inkReward` if there is a `challengeObject`, opens the
// room and removes the General.
void GameplayTools::ChallengeComplete(PackageGeneral& startingPackage, const Ref<SceneObject>& challengeObject,
                                      int inkReward) {
    ChallengeLife::Win(*startingPackage.chosenChallenge, startingPackage.player);
    if (inkReward > 0 && challengeObject) {
        ChallengeReward& reward = *GenerateChallengeReward(startingPackage.player, /*legandaryReward=*/false,
                                                           /*goldRewardCount=*/0, startingPackage.chosenChallenge);
        reward.gold = false;
        reward.ink = true;
        reward.inkReward = inkReward;
    }
    Level& room = *CurrentRoom();
    room.hasPackage = false;
    room.hasNPC = NPCType::None;
    EndChallenge(startingPackage);
    Destroy(startingPackage.Object());
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_Challenge_Success", 1);
}

// The General offers his challenge again, unless that was the last attempt.
void GameplayTools::ChallengeFailed(PackageGeneral& startingPackage, GameData::ChallengeType challengeType) {
    ChallengeLife::Break(*startingPackage.player, {challengeType}); // the next attempt gives it to him anew
    const bool mayTryAgain = startingPackage.numAttempts < PackageGeneral::kAttempts;
    if (mayTryAgain)
        BringBackGeneral(startingPackage);
    else
        CurrentRoom()->hasPackage = false; // he stays away
    EndChallenge(startingPackage);
    SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_Challenge_Fail", 1);
}

// However the challenge has ended, its room is open again, and the hero who was set aside for it is back.
void GameplayTools::EndChallenge(PackageGeneral& startingPackage) {
    startingPackage.GetComponent<Collider>()->SetEnabled(true);
    SetShown(startingPackage.onLevelTipTextObject, false);
    ComboSystem::Release(ComboHold::Challenge);
    startingPackage.OpenRoom();
    SessionData::FindInstance()->BringBackWhoIsSetAside();
}
