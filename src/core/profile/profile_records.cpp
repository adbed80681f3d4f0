// Questions about challenges, blueprints, beaten books and the story, and how a blueprint is bought and unlocked.
#include "common/types/damage_info.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"

namespace {
using Type = GameData::ChallengeType;
using Blueprint = GameData::BlueprintCollectionStatus;
using BlueprintStatus = GameData::BlueprintStatus;

// Each list holds places in GameData::challenges. The helpers below use a type's number as the
// index, so the challenges must stand in the order of ChallengeType.
constexpr Type kWeapon[] = {Type::BazookaKills, Type::ShotgunKills, Type::SniperRifleKills};
constexpr Type kBasicGeneral[] = {Type::SpeedChallenge, Type::ComboChallenge, Type::SpeedChallenge2};
constexpr Type kGeneral[] = {Type::GeneralMeleeKills, Type::GeneralCombo};
constexpr Type kMelee[] = {Type::MeleeWeaponChallenge1, Type::MeleeWeaponChallenge2, Type::MeleeWeaponChallenge3};

bool AnyOpen(const GameData& data, std::span<const Type> group) {
    return std::ranges::any_of(group, [&](Type type) { return data.challenges[Index(type)].CanBeCompleted(); });
}
bool AllComplete(const GameData& data, std::span<const Type> group) {
    return std::ranges::all_of(group, [&](Type type) { return data.challenges[Index(type)].isCompleted; });
}
// Compares addresses, not contents: a copy of a challenge belongs to no group, and neither does
// null.
bool IsOneOf(const GameData& data, std::span<const Type> group, const GameData::Challenge* challenge) {
    return std::ranges::any_of(group, [&](Type type) { return &data.challenges[Index(type)] == challenge; });
}

// A reference to the profile's own list, so what the functions below change through it stays
// changed.
std::vector<Blueprint>& Blueprints() {
    return GameData::FindInstance()->blueprintsStatusList;
}
// Online the friend's steps are repeated on this profile, which may be further along.
void SetStatusOfGroup(ItemGroup group, BlueprintStatus status) {
    for (Blueprint& blueprint : Blueprints()) {
        const BlueprintStatus now = blueprint.blueprintStatus;
        // Unlocking is asked for by name and not left to the order of the enum: it works from
        // every other status, and nothing leads back from it. Among the others only a higher
        // status replaces a lower one, so a repeated or late step changes nothing.
        const bool isForward =
            now != BlueprintStatus::isUnlocked && (status == BlueprintStatus::isUnlocked || status > now);
        if (blueprint.itemGroup == group && isForward) blueprint.SetStatus(status);
    }
}
bool IsAny(BlueprintStatus status) {
    return std::ranges::any_of(Blueprints(), [&](const Blueprint& one) { return one.blueprintStatus == status; });
}

// Books count from 0. Whoever beat all three main bosses of one has completed it.
bool HasBeatenBossesOf(const GameData& data, int book) {
    // One boss without a win is enough for a no: wins of 4, 1 and 0 fail at the third. The book is
    // passed on plus one, so book 0 asks for the bosses of 1. `at` throws while the list of wins
    // is too short.
    for (int boss = 1; boss <= 3; ++boss)
        if (data.heroStats.winCount.at(Index(DamageInfo::GetMainBossDamageSource(book + 1, boss))) < 1) return false;
    return true;
}
}

// Session-based challenges are locked again for the next run. A win that was kept apart in
// isCompletedLocally becomes an ordinary one here, and the flag is cleared in the same step. The
// save file counts either flag as completed, so it says the same before and after.
void GameData::EndChallengesOfRun() {
    for (Challenge& challenge : challenges) {
        challenge.hadBeenCompletedThisSession = false;
        if (challenge.isSessionBased) challenge.isUnlocked = false;
        // Also when the client has left the host by now.
        if (std::exchange(challenge.isCompletedLocally, false)) challenge.isCompleted = true;
    }
}

bool GameData::AreWeaponChallengeActive() const {
    return AnyOpen(*this, kWeapon);
}
bool GameData::AreAllWeaponChallengeComplete() const {
    return AllComplete(*this, kWeapon);
}
bool GameData::IsWeaponChallenge(const Challenge* challenge) const {
    return IsOneOf(*this, kWeapon, challenge);
}
bool GameData::AreAllBasicGeneralChallengeComplete() const {
    return AllComplete(*this, kBasicGeneral);
}
// Asks about kGeneral, whereas the function above asks about kBasicGeneral. The two groups share
// no challenge, so neither answer follows from the other.
bool GameData::AreGeneralChallengeChallengeActive() const {
    return AnyOpen(*this, kGeneral);
}
bool GameData::IsMeleeWeaponChallenge(const Challenge* challenge) const {
    return IsOneOf(*this, kMelee, challenge);
}
bool GameData::AreMeleeChallengeActive() const {
    return AnyOpen(*this, kMelee);
}
bool GameData::AreAllMeleeChallengeComplete() const {
    return AllComplete(*this, kMelee);
}

GameData::Achievement* GameData::GetAchievementWithXBOId(int id) {
    auto found = std::ranges::find(achievements, id, &Achievement::idForXBO);
    return found == achievements.end() ? nullptr : &*found;
}

// Sets each status directly, because SetStatusOfGroup would refuse to lead an unlocked blueprint
// back. World 0 and the gear carried at first stay unlocked, by the same rule that is applied when
// a save file is loaded.
void GameData::ResetBlueprints() {
    for (Blueprint& blueprint : blueprintsStatusList) {
        bool isCarried = std::ranges::count(kCarriedAtFirst, blueprint.itemGroup);
        bool isLocked = blueprint.worldAssigment > 0 && !isCarried;
        blueprint.SetStatus(isLocked ? BlueprintStatus::isLocked : BlueprintStatus::isUnlocked);
        blueprint.itemDiscoverdStatus = isCarried ? ItemDiscoverStatus::itemDiscovered : ItemDiscoverStatus::neverSeen;
    }
}

void GameData::PickUpBlueprint(ItemGroup itemGroup) {
    SetStatusOfGroup(itemGroup, BlueprintStatus::hasBlueprint);
}
void GameData::DeliverBlueprint(ItemGroup itemGroup) {
    SetStatusOfGroup(itemGroup, BlueprintStatus::blueprintDelivered);
}
void GameData::UnlockItemGroup(ItemGroup itemGroup) {
    SetStatusOfGroup(itemGroup, BlueprintStatus::isUnlocked);
}
bool GameData::HasBlueprint() {
    return IsAny(BlueprintStatus::hasBlueprint);
}
bool GameData::HasBlueprintDelivered() {
    return IsAny(BlueprintStatus::blueprintDelivered);
}

// Finds the first blueprint of the group and points into the list itself, so callers can change
// it. Null when the group has none.
Blueprint* GameData::GetBlueprint(ItemGroup itemGroup) {
    auto found = std::ranges::find(Blueprints(), itemGroup, &Blueprint::itemGroup);
    return found == Blueprints().end() ? nullptr : &*found;
}

void GameData::DiscoverItemGroup(ItemGroup itemGroup) {
    if (Blueprint* blueprint = GetBlueprint(itemGroup))
        blueprint->itemDiscoverdStatus = ItemDiscoverStatus::itemDiscovered;
}

bool GameData::HasSomethingToUnlock(int worldIndex) {
    return std::ranges::any_of(Blueprints(), [&](const Blueprint& one) {
        return one.worldAssigment == worldIndex && one.blueprintStatus == BlueprintStatus::isLocked;
    });
}

// Not the opposite of HasSomethingToUnlock: a blueprint that is found or delivered is neither
// locked nor unlocked, so if it is the only one of its world, both answer no. A world without
// blueprints counts as fully unlocked.
bool GameData::HasEverythingUnlocked(int worldIndex) {
    return std::ranges::all_of(Blueprints(), [&](const Blueprint& one) {
        return one.worldAssigment != worldIndex || one.blueprintStatus == BlueprintStatus::isUnlocked;
    });
}

float GameData::CalculateItemsUnlockedRatio() {
    auto unlocked = std::ranges::count(Blueprints(), BlueprintStatus::isUnlocked, &Blueprint::blueprintStatus);
    return float(unlocked) / float(Blueprints().size());
}

// Also stores the answer in collectItemsInfo. Ten deaths, fifteen opened portals or four noted
// firearms end the collecting, and from then on saving skips the collected items. The statistics
// must be filled before, since their getters throw on an empty table.
bool GameData::CollectItemsInfo() {
    // Whoever has played this much knows the items.
    bool isExperienced =
        heroStats.GetDeaths() > 9 || heroStats.GetPortalsOpened() > 14 || CheckIfAllWeaponsHadBeenSeen();
    return collectItemsInfo = !isExperienced;
}

bool GameData::CheckIfAllWeaponsHadBeenSeen() const {
    // Firearms are noted as three numbers ("6-12-3"), everything else as two.
    return std::ranges::count_if(collectedItemsIndexList,
                                 [](const std::string& item) { return std::ranges::count(item, '-') >= 2; }) > 3;
}

// A client follows the host's story, so the variant in its own profile stays out of play while it
// is a guest.
GameData::StoryVariant GameData::GetCurrentStoryVariantIdx() const {
    if (TorvexMultiplayer::IsHost()) return lastStoryVariantIdx;
    return StoryVariant(TorvexMultiplayer::Get()->hostStoryVariantIdx);
}

int GameData::GetCurrentDeathsInEpilogue() const {
    if (TorvexMultiplayer::IsHost()) return heroStats[StatsNames::DeathsInEpilogue];
    return TorvexMultiplayer::Get()->hostDeathsInEpilogue;
}

// Book `index` opens once the one before it is beaten: 2 asks for the bosses of book 1. Book 0 and
// numbers above 3 are open without any win.
bool GameData::CanStartFromComicBook(int index) const {
    return index < 1 || index > 3 || HasBeatenBossesOf(*this, index - 1);
}

// Asks about the book itself, not the one before. Numbers outside 0 to 2 have no bosses to look up
// here and count as completed.
bool GameData::HasCompletedComicBook(int index) const {
    return index < 0 || index > 2 || HasBeatenBossesOf(*this, index);
}

// Yes only if the whole list is of this type and has at least two entries; a single secret is no
// series yet.
bool GameData::CheckLastSecretTypes(SecretType type) const {
    return lastSecretTypes.size() >= 2 && std::ranges::count(lastSecretTypes, type) == ssize(lastSecretTypes);
}

// A client's own hero is the second one, which wears a copy of the first one's choices.
bool GameData::Choice::IsOwn(int playerIndex) {
    // With no hub or in local play both heroes are this device's own. Online only the host's first
    // hero is; for the others GetMPAdjustedValue takes remoteValue.
    Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    return !hub || hub->multiplayerMode == TorvexMultiplayer::MultiplayerMode::Local ||
           (TorvexMultiplayer::IsHost() && playerIndex == 0);
}
