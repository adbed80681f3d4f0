// How far the player has come: which books are beaten, and what of the story has been told.
#include "common/current.h"
#include "common/types/damage_info.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"

namespace {
// Books count from 0. Whoever beat all three main bosses of one has completed it.
bool HasBeatenBossesOf(const GameData& data, int book) {
    for (int boss = 1; boss <= 3; ++boss)
        if (data.heroStats.WinsOver(DamageInfo::GetMainBossDamageSource(book + 1, boss)) < 1) return false;
    return true;
}
}

// Returns whether the player is still new. As long as he is, the items that he is offered are noted, so that he is
// shown others the next time.
bool GameData::CollectItemsInfo() {
    const bool hasDiedOften = heroStats.GetDeaths() >= 10;
    const bool hasOpenedManyPortals = heroStats.GetPortalsOpened() >= 15;
    const bool isPlayerNew = !hasDiedOften && !hasOpenedManyPortals && !CheckIfAllWeaponsHadBeenSeen();
    collectItemsInfo = isPlayerNew;
    return isPlayerNew;
}

GameData::StoryVariant GameData::GetCurrentStoryVariantIdx() const {
    if (TorvexMultiplayer::IsClient()) return TorvexMultiplayer::Get()->hostStoryVariantIdx;
    return lastStoryVariantIdx;
}

// The story of this run has come to a step, and never goes back. A client plays its host's story, and only notes how
// far that is.
void GameData::ReachStory(StoryVariant step) {
    const bool isHostsStory = TorvexMultiplayer::IsClient();
    StoryVariant& reached = isHostsStory ? TorvexMultiplayer::Get()->hostStoryVariantIdx : lastStoryVariantIdx;
    reached = std::max(reached, step);
    InitalizeStoryFragments(); // what this player's own story has reached counts as told
}

int GameData::GetCurrentDeathsInEpilogue() const {
    if (TorvexMultiplayer::IsClient()) return TorvexMultiplayer::Get()->hostDeathsInEpilogue;
    return heroStats[StatsNames::DeathsInEpilogue];
}

// A run can begin in a book once the one before it is completed.
bool GameData::CanStartFromComicBook(int index) const {
    const bool hasBookBefore = index > kJungle && index <= kEpilogue;
    return !hasBookBefore || HasBeatenBossesOf(*this, index - 1);
}

// The epilogue always counts as completed here, because it has no main bosses like the other books.
bool GameData::HasCompletedComicBook(int index) const {
    const bool hasMainBosses = index >= kJungle && index <= kHive;
    return !hasMainBosses || HasBeatenBossesOf(*this, index);
}

// Returns whether the last two secret rooms were both of this type. Nobody should find a third one in a row.
bool GameData::CheckLastSecretTypes(SecretType type) const {
    const bool wereTwoFound = lastSecretTypes.size() >= 2;
    return wereTwoFound && std::ranges::count(lastSecretTypes, type) == ssize(lastSecretTypes);
}
