/*
 * Answers which challenges of a group are open or won, and carries wins across runs. Each group is
 * a list of types, and a type's index is its place in `challenges`, so that list must follow the
 * order of the enum. A win set aside when a challenge is taken again comes back through
 * RestoreEarlierWin, which EndChallengesOfRun calls for each entry.
 */
#include "core/profile/challenges.h"

namespace {
using Type = ProfileChallenges::ChallengeType;

constexpr Type kWeapon[] = {Type::BazookaKills, Type::ShotgunKills, Type::SniperRifleKills};
constexpr Type kBasicGeneral[] = {Type::ComboChallenge, Type::SpeedChallenge2}; // SpeedChallenge has no room
constexpr Type kGeneral[] = {Type::GeneralMeleeKills, Type::GeneralCombo};
constexpr Type kMelee[] = {Type::MeleeWeaponChallenge1, Type::MeleeWeaponChallenge2, Type::MeleeWeaponChallenge3};

bool AnyOpen(const ProfileChallenges& data, std::span<const Type> group) {
    return std::ranges::any_of(group, [&](Type type) { return data.challenges[Index(type)].CanBeCompleted(); });
}
bool AllComplete(const ProfileChallenges& data, std::span<const Type> group) {
    return std::ranges::all_of(group, [&](Type type) { return data.challenges[Index(type)].isCompleted; });
}
// Compares addresses, not contents: a copy of a challenge belongs to no group, and neither does
// null.
bool IsOneOf(const ProfileChallenges& data, std::span<const Type> group,
             const ProfileChallenges::Challenge* challenge) {
    return std::ranges::any_of(group, [&](Type type) { return &data.challenges[Index(type)] == challenge; });
}
}

// Whoever takes a challenge that he has won before has to win it once more. Meanwhile `isCompletedLocally` keeps the
// earlier win.
void ProfileChallenges::Challenge::SetEarlierWinAside() {
    // Must come before the next line clears the flag. A second call without a new win changes
    // nothing, because `isCompletedLocally` is only ever set here.
    if (isCompleted) isCompletedLocally = true;
    isCompleted = false;
}

// The challenge is over, and the earlier win counts again.
void ProfileChallenges::Challenge::RestoreEarlierWin() {
    // A challenge first won in this run has no earlier win, and keeps its `isCompleted` as it is.
    if (isCompletedLocally) isCompleted = true;
    isCompletedLocally = false;
}

// Called when a run ends. What was won stays won. In the fields' names, a run is a session.
void ProfileChallenges::EndChallengesOfRun() {
    for (Challenge& challenge : challenges) {
        challenge.RestoreEarlierWin();
        challenge.hadBeenCompletedThisSession = false;
        if (challenge.isSessionBased) challenge.isUnlocked = false; // until somebody gives it again
    }
}

bool ProfileChallenges::AreWeaponChallengeActive() const {
    return AnyOpen(*this, kWeapon);
}
// A challenge that is being won once more counts as incomplete here, until its earlier win is
// restored.
bool ProfileChallenges::AreAllWeaponChallengeComplete() const {
    return AllComplete(*this, kWeapon);
}
bool ProfileChallenges::IsWeaponChallenge(const Challenge* challenge) const {
    return IsOneOf(*this, kWeapon, challenge);
}
bool ProfileChallenges::AreAllBasicGeneralChallengeComplete() const {
    return AllComplete(*this, kBasicGeneral);
}
bool ProfileChallenges::AreGeneralChallengeChallengeActive() const {
    return AnyOpen(*this, kGeneral);
}
bool ProfileChallenges::IsMeleeWeaponChallenge(const Challenge* challenge) const {
    return IsOneOf(*this, kMelee, challenge);
}
// Needs a reference to the entry in `challenges` itself, since its address decides.
bool ProfileChallenges::IsOfLentWeapon(const Challenge& challenge) const {
    return IsWeaponChallenge(&challenge) || IsMeleeWeaponChallenge(&challenge);
}
bool ProfileChallenges::AreMeleeChallengeActive() const {
    return AnyOpen(*this, kMelee);
}
bool ProfileChallenges::AreAllMeleeChallengeComplete() const {
    return AllComplete(*this, kMelee);
}

ProfileChallenges::Achievement* ProfileChallenges::GetAchievementWithXBOId(int id) {
    auto found = std::ranges::find(achievements, id, &Achievement::idForXBO);
    return found == achievements.end() ? nullptr : &*found;
}

void ProfileChallenges::MeetAchievement(AchievementName name, int count) {
    Achievement& achievement = achievements[Index(name)];
    // Reaching the value is enough: with 10 required, a count of 9 does nothing and 10 meets it. A
    // lower count later doesn't take that back.
    if (count >= achievement.requiredValue) achievement.conditionMet = true;
}
