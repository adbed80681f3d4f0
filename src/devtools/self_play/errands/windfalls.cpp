#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "devtools/self_play/errand.h"
#include "devtools/self_play/shortcuts.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/epilogue/epilogue_main_boss_doors.h"
#include "npcs/interactable_item.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "world/world.h"

namespace {
void GiveReward(const Ref<PlatformerCharacter2D>& hero) {
    constexpr int kGold = 300;
    using Type = GameData::ChallengeType;
    const Type type = Random(0, 2) ? Type::PageCombo : Type::PageStompKills;
    GameplayTools::GenerateChallengeReward(hero, false, kGold, &GameData::FindInstance()->challenges[Index(type)]);
}

// Each is tried in every frame until it says that it has been given.
bool WinChallenge(const Ref<PlatformerCharacter2D>& hero) {
    GiveReward(hero);
    return true;
}

// The game opens a reward that is carried to the page's exit.
bool CarryRewardToExit(const Ref<PlatformerCharacter2D>& hero) {
    const World::Room exit = Shortcuts::ExitRoom();
    if (CurrentRoom() != exit) {
        Shortcuts::TravelTo(exit);
        return false;
    }
    GiveReward(hero);
    Shortcuts::LeavePage();
    return true;
}

// One press can only reach one of two persons who stand side by side.
bool MeetDevil(const Ref<PlatformerCharacter2D>& hero) {
    constexpr float kBeside = 8; // units
    for (const Ref<InteractableItem>& other : FindAllIn<InteractableItem>(Scenes::Active()))
        if ((other->Position() - hero->Position()).Length() < kBeside) return false;
    Instantiate(Templates::Find("Devil"), Vec2(hero->playerBottom->Position()));
    return true;
}

bool DieWithLastWill(const Ref<PlatformerCharacter2D>& hero) {
    Shortcuts::Give(hero, "LastWill");
    for (const Ref<PlatformerCharacter2D>& one : std::vector(SessionData::FindInstance()->alivePlayers))
        SessionData::FindInstance()->ReduceHP(one, one->playerData.Health);
    return true;
}

// The doors to the last boss open to whoever has beaten the other three.
bool MeetLastBoss(const Ref<PlatformerCharacter2D>& hero) {
    const Ref<EpilogueMainBossDoors> doors = FindFirstIn<EpilogueMainBossDoors>(Scenes::Active());
    if (!doors) {
        Shortcuts::TravelTo(World::FindInstance()->initialLvl);
        return false;
    }
    GameData& profile = *GameData::FindInstance();
    profile.lastStoryVariantIdx =
        std::max(profile.lastStoryVariantIdx, GameData::StoryVariant::EpilogueAllLetterCollected);
    for (const DamageSource boss :
         {DamageSource::W04VampireBoss, DamageSource::W04DemonBoss, DamageSource::W04VikingBoss})
        SessionData::FindInstance()->heroStats.winCount.at(Index(boss)) = 1;
    if (!doors->opened) return false;
    doors->player = hero;
    doors->OpenPackage();
    return true;
}

struct Gift {
    const char* name;
    bool (*give)(const Ref<PlatformerCharacter2D>& hero);
    enum { InBook = 1, InEpilogue = 2, InTimeShift = 4 }; // where heroes have no health to pay with
    int where;
};
constexpr Gift kGifts[] = {
    {"the reward of a challenge", WinChallenge, Gift::InBook | Gift::InEpilogue | Gift::InTimeShift},
    {"a reward at the page's exit", CarryRewardToExit, Gift::InBook | Gift::InTimeShift},
    {"the Devil", MeetDevil, Gift::InBook},
    {"a last will", DieWithLastWill, Gift::InBook | Gift::InEpilogue | Gift::InTimeShift},
    {"the last boss", MeetLastBoss, Gift::InEpilogue},
};

// Some things are seldom won by a run that is broken off all the time. This one puts them before the heroes. A friend
// who plays online would know nothing of a gift, so there only the main bosses are made weak.
class Windfall : public Errand {
    static constexpr float kRarest = 40, kBossFightsFor = 10; // seconds
    static constexpr int kBossHasLeft = 30;                   // health

    bool Play(Bot& bot) override {
        const World& world = *World::FindInstance();
        if (bot.interruptionsLeft == 0 || TorvexMultiplayer::IsClient() || world.isTutorial) return false;
        if (world.levelTimer > kBossFightsFor) WeakenMainBosses();
        if (bot.isInterrupted || bot.options.isOnline || Time::Now() < next_ || !IsRoomFree()) return false;
        if (!gift_) Choose();
        const bool isGiven = gift_->give(bot.hero);
        if (!isGiven) return false;
        Log("Windfall: ", gift_->name);
        gift_ = nullptr;
        next_ = Time::Now() + Random(0.f, kRarest);
        return false;
    }

    static bool IsRoomFree() {
        const World& world = *World::FindInstance();
        const Level& room = *CurrentRoom();
        return world.isDoneLoading && world.levelTimer > 1 && !room.hasBlockedEnterances && !room.isMainBossLevel &&
               !room.HasBoss() && GameData::CanSaveAndQuit();
    }

    void Choose() {
        int needed = IsInEpilogue() ? Gift::InEpilogue : Gift::InBook;
        if (GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift) needed |= Gift::InTimeShift;
        do gift_ = &kGifts[Random(0, int(std::size(kGifts)))];
        while ((gift_->where & needed) != needed);
    }

    static void WeakenMainBosses() {
        for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
            if (DamageInfo::GetMainBossNumber(enemy->damageInfo.source) > 0 ||
                HasTrait(enemy->damageInfo.source, Trait::FinalBoss))
                enemy->Health = std::min(enemy->Health, kBossHasLeft);
    }

    const Gift* gift_ = nullptr; // that the heroes are on the way to
    double next_ = 0;
};
ERRAND(Windfall, Urgency::Danger)
}
