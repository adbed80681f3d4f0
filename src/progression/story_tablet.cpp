#include "progression/story_tablet.h"

#include "common/parts/lifetimes.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "engine/random.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/music_manager.h"

namespace {
// Each of these bosses leaves a letter when he is beaten.
constexpr DamageSource kLetterWriters[] = {DamageSource::W04VampireBoss, DamageSource::W04DemonBoss,
                                           DamageSource::W04VikingBoss};

// The player has beaten all who write letters, and his own story has come to them. Who hasn't got that far may have
// beaten them as a client, in somebody else's story.
bool HasAllLetters(const GameData& profile) {
    const GameData::StoryVariant lastStepWithoutLetter = GameData::StoryVariant::EpilogueMainBossFightLost;
    const bool hasLetter = profile.GetCurrentStoryVariantIdx() > lastStepWithoutLetter;
    return hasLetter &&
           std::ranges::all_of(kLetterWriters, [&](DamageSource boss) { return profile.heroStats.WinsOver(boss) > 0; });
}
}

// Shows only this fragment of the story. The end of the story has the last one. For a step without a fragment nothing
// changes.
void StoryTablet::EnableStoryFragment(int storyFragmentIdx) {
    const int last = int(storyFragments.size()) - 1;
    const bool isEndOfStory = storyFragmentIdx == int(GameData::StoryVariant::EpilogueMainBoss);
    const int shown = isEndOfStory ? last : storyFragmentIdx;
    if (shown < 0 || shown > last) return;
    for (int i = 0; i <= last; ++i) SetShown(storyFragments[size_t(i)], i == shown);
}

// The player sees the tablet: a boss's letter, or the story as far as he has got. Only then he gets on by what he has
// read.
void StoryTablet::Enabled() {
    const GameData::StoryVariant currentStory = GameData::FindInstance()->GetCurrentStoryVariantIdx();
    EnableStoryFragment(int(epilogueLetter ? epilogueLetterStoryFragment : currentStory));
    AdvanceStory();
}

// Whoever sees a letter gets on in the story by it, and gets on once more when he has them all.
void StoryTablet::AdvanceStory() const {
    GameData& profile = *GameData::FindInstance();
    if (epilogueLetter) profile.ReachStory(epilogueLetterStoryFragment);
    if (HasAllLetters(profile)) profile.ReachStory(GameData::StoryVariant::EpilogueAllLetterCollected);
}
COMPONENT(StoryTablet)

// On the last fragment, readers begin to like what the author has posted.
class TabletLikesIncrementation : public Component {
public:
    std::vector<Ref<Label>> likesTexts; // three
    FIELDS(likesTexts)

    void Start() override {
        for (size_t post = 0; post < kPosts; ++post) SetLikes(post, CommonElementsLoader::isMainMenu ? INT_MAX : 0);
    }

    void Update() override {
        time += Time::Delta();
        nextLikeCounter -= Time::Delta();
        const bool isLikeDue = time > kFirstLikeAfter && nextLikeCounter < 0;
        if (CommonElementsLoader::isMainMenu || !isLikeDue) return;
        if (!firstLikeAdded) EndBossMusic();
        firstLikeAdded = true;
        const size_t post = DrawPost();
        SetLikes(post, likesCounts[post] + 1);
        nextLikeCounter = Random(0.f, LongestPause());
    }

private:
    static constexpr size_t kPosts = 3;
    static constexpr int maxValues[kPosts] = {94, 65, 41};
    static constexpr float kFirstLikeAfter = 8, kRushAt = 20; // seconds

    // Readers like the first post best, and the last one least.
    static size_t DrawPost() {
        if (Random(0, 10) < 6) return 0;
        return Random(0, 10) < 6 ? 1 : 2;
    }

    // The likes come faster and faster until the rush, and slowly become rarer after it.
    float LongestPause() const {
        const float beforeRush = (kRushAt - time) / 4, afterRush = (time - kRushAt) / 12;
        return std::max({beforeRush, afterRush, 1.f});
    }

    void SetLikes(size_t post, int likes) {
        likesCounts[post] = std::min(likes, maxValues[post]);
        likesTexts.at(post)->text = std::to_string(likesCounts[post]);
    }

    static void EndBossMusic() {
        GameMaster::gm->musicManager->bossFightStatus = MusicManager::BossFightStatus::Stage3;
        for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
            hero->hasCompletedGame = true;
    }

    int likesCounts[kPosts] = {};
    float time = 0, nextLikeCounter = 0;
    bool firstLikeAdded = false;
};
COMPONENT(TabletLikesIncrementation)
