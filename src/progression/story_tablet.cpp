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

void StoryTablet::EnableStoryFragment(int storyFragmentIdx) {
    const int count = int(storyFragments.size());
    if (storyFragmentIdx == int(GameData::StoryVariant::EpilogueMainBoss)) storyFragmentIdx = count - 1;
    if (storyFragmentIdx < 0 || storyFragmentIdx >= count) return;
    for (int i = 0; i < count; ++i) SetShown(storyFragments[size_t(i)], i == storyFragmentIdx);
}

void StoryTablet::Enabled() {
    const auto story = GameData::FindInstance()->GetCurrentStoryVariantIdx();
    EnableStoryFragment(int(epilogueLetter ? epilogueLetterStoryFragment : story));
    TellOn();
}

void StoryTablet::TellOn() const {
    constexpr auto kAllLetters = GameData::StoryVariant::EpilogueAllLetterCollected;
    constexpr DamageSource kSenders[] = {DamageSource::W04VampireBoss, DamageSource::W04DemonBoss,
                                         DamageSource::W04VikingBoss};
    GameData& profile = *GameData::FindInstance();
    if (epilogueLetter) profile.ReachStory(epilogueLetterStoryFragment);
    const auto isBeaten = [&](DamageSource boss) { return profile.heroStats.winCount.at(Index(boss)) > 0; };
    // Who is still before the letters has beaten them as a guest in somebody else's story.
    const bool getsLetters = profile.GetCurrentStoryVariantIdx() > GameData::StoryVariant::EpilogueMainBossFightLost;
    if (getsLetters && std::ranges::all_of(kSenders, isBeaten)) profile.ReachStory(kAllLetters);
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
        if (CommonElementsLoader::isMainMenu || time <= kFirstLikeAfter || nextLikeCounter >= 0) return;
        if (!std::exchange(firstLikeAdded, true)) EndBossMusic();
        const size_t post = Random(0, 10) < 6 ? 0 : Random(0, 10) < 6 ? 1 : 2;
        SetLikes(post, likesCounts[post] + 1);
        nextLikeCounter = Random(0.f, std::max({(kRushAt - time) / 4, (time - kRushAt) / 12, 1.f}));
    }

private:
    static constexpr size_t kPosts = 3;
    static constexpr int maxValues[kPosts] = {94, 65, 41};
    static constexpr float kFirstLikeAfter = 8, kRushAt = 20; // seconds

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
