#pragma once
#include "core/profile/game_data.h"

class Collider;
class InteractableItem;
class Inventory;

// What a run counts and remembers. All of it is stored as it stands, and every new run begins with these values, so
// that another one only needs its line here and its name in FIELDS.
struct RunValues {
    static constexpr int kNoBook = -1;
    HeroStats heroStats;
    std::vector<DamageSource> generatedBosses;
    std::vector<ItemType> collectedItemTypes;  // it offers only one resurrection
    float sessionTime = 1, sessionRuntime = 0; // seconds; the HUD shows sessionRuntime
    double pageStartTime = 0;
    int sessionStartInk = 0, goldenInk = 0;
    bool hasStartedOneCombo = false;
    bool wasDevilInWorld = false, wasMonkPaidLastTime = false; // who is met next depends on it
    bool hasPageTurnedSinceFriendLeft = false;                 // who left dead lives again with the next page
    std::string friendWhoLeft;                                 // his name; empty when he played on this device
    int comicToBegin = kNoBook;                                // the book that the heroes are on their way to
    bool isLastBossBeaten = false, isCompleted = false;
    std::array<int, 3> onBoards{};  // what the leaderboards have of it: kills, combo, ink
    std::array<bool, 4> isRecord{}; // kills, combo, damage a second, ink; not stored
    FIELDS(heroStats, generatedBosses, collectedItemTypes, sessionTime, sessionRuntime, pageStartTime, sessionStartInk,
           goldenInk, hasStartedOneCombo, wasDevilInWorld, wasMonkPaidLastTime, hasPageTurnedSinceFriendLeft,
           friendWhoLeft, comicToBegin, isLastBossBeaten, isCompleted, onBoards)
};

// The state of the current run: its values, the two hero slots, which heroes are active and alive, and challenge
// results. newSession resets it for every run.
class SessionData : public Component, public RunValues {
public:
    // Each hero's health record; changed only through the operations below.
    struct PlayerStats {
        int MaxHealth = 150, Health = 0;
        float healthBarTimer = 0;
        FIELDS(MaxHealth, Health, healthBarTimer)
    };

    struct CompletedChallenge {
        GameData::Challenge* challenge = nullptr; // the profile's record
        Ref<InteractableItem> challengeReward;    // none for a failed one
        bool challengeFailed = false, worldHasOpenedReward = false;
        int gold = 0, ink = 0; // what the reward pays, filled in when the run is recorded
        bool legendary = false;
        int challengedPlayerIdx = 0; // the hero that took the challenge
        FIELDS(challengeReward, challengeFailed, worldHasOpenedReward, gold, ink, legendary, challengedPlayerIdx)

        CompletedChallenge() = default;
        CompletedChallenge(GameData::Challenge* challenge_, const Ref<InteractableItem>& reward, int playerIndex,
                           bool failed)
            : challenge(challenge_), challengeReward(failed ? Ref<InteractableItem>() : reward),
              challengeFailed(failed), challengedPlayerIdx(playerIndex) {}
    };

    struct UnlockedItem {
        ItemGroup itemGroup = ItemGroup::Other;
        FIELDS(itemGroup)
    };

    std::vector<Ref<Inventory>> inventories;
    Ref<PlatformerCharacter2D> player;               // the main hero, slot 0
    std::vector<Ref<PlatformerCharacter2D>> players; // both slots, always two; the second is hidden outside co-op
    // Who takes part, and who of them is in play: read them, but change them by the functions of party.cpp alone.
    std::vector<Ref<PlatformerCharacter2D>> activePlayers, alivePlayers;
    bool isCoOpPlayerTemporarilyDisabled = false; // one of them is set aside while the other plays alone
    std::string friendsRecord;                    // the hero of a friend who is away, until he comes back
    bool isOnlineSession = false;
    std::vector<CompletedChallenge> activeChallengeRewards;
    std::vector<std::string> lastItemsSeenInPackagesNames;
    std::vector<UnlockedItem> itemsUnlockedThisSession;
    std::vector<Ref<Collider>> ammoToIgnoreCollisionColliders;
    std::vector<int> ItemTypeGenerationChances, ItemRarityGenerationChances; // weights of a roll
    bool testQuit = false;
    FIELDS(player, players, isOnlineSession, activeChallengeRewards, lastItemsSeenInPackagesNames,
           ItemTypeGenerationChances, ItemRarityGenerationChances, testQuit)
    AUTHORED(inventories)

    static inline Ref<SessionData> instance;
    static Ref<SessionData> FindInstance();

    void Created() override;
    void Update() override;
    void Quitting() override;
    void Destroyed() override;

    void newSession();
    // Every price in gold is paid here. A client's count may lag behind, so it can always repeat what its host paid. It
    // pays nothing then, as the host tells it what is left.
    bool CanPay(int price, bool repeatsHost = false) const { return repeatsHost || price <= goldenInk; }
    void Pay(int price, bool repeatsHost = false) {
        if (!repeatsHost) goldenInk = std::max(0, goldenInk - price);
    }
    bool IsCoOp() const { return activePlayers.size() > 1; }
    bool isLocalCoOp() const;
    bool IsRemotePlayerConnected() const;
    bool IsWon() const; // nothing is left to beat: whoever leaves now has completed the game

    Ref<PlatformerCharacter2D> GetRandomAlivePlayer() const; // none when nobody is alive
    Ref<PlatformerCharacter2D> GetClosestPlayer(const Ref<SceneObject>& to) const;
    Ref<PlatformerCharacter2D> GetOtherAlivePlayer(const Ref<PlatformerCharacter2D>& player) const;

    float GetHealthPercent(const Ref<PlatformerCharacter2D>& player) const;
    int GetMaxPlayerHP(const Ref<PlatformerCharacter2D>& player) const;
    int GetActualPlayerHP(const Ref<PlatformerCharacter2D>& player); // also noted in the statistics
    void SetMaxHPInHeroStats();
    // These keep the percentage of health, except when the maximum is recomputed.
    void ModifyHP(const Ref<PlatformerCharacter2D>& activePlayer, int additionalHp); // 0 computes the maximum anew
    void ExtendMaxHp(const Ref<PlatformerCharacter2D>& activePlayer, int additionalHP);
    void ReduceMaxHp(const Ref<PlatformerCharacter2D>& activePlayer, int reducedHP);
    void AddHP(const Ref<PlatformerCharacter2D>& activePlayer, int hp, bool showHealAmount = false);
    void ReduceHP(const Ref<PlatformerCharacter2D>& activePlayer, int hp);

    // Who takes part, in party.cpp.
    bool TakesPart(const Ref<PlatformerCharacter2D>& hero) const;
    bool IsNobodyLeft() const; // all who take part are dead
    void RestoreHeroes();      // those of the stored run, complete, and free to be put anywhere
    void BeginTogether();      // a run begins for all who take part
    void Join();               // the second hero comes, as he left if he did
    void Leave();              // the second hero goes
    void CountAsDead(const Ref<PlatformerCharacter2D>& hero);
    void Revive(const Ref<PlatformerCharacter2D>& hero);
    void SetCoopPlayerTemporarilyActive(int playerIndex, bool active); // false sets the hero aside
    void BringBackWhoIsSetAside();

    void SetMultiplayerClientCoopPlayerTemporarilyActive(int playerIdx, bool active);
    void OverrideDefaultBodyLookWithCoopColored();
    static void CutsceneTakeoverControl(bool playerControl);

    // The session's two parts of a stored run. CheckRecord throws when they can't be played, and changes nothing.
    static std::string ToJson(SessionData& run);
    static std::string ChallengeComponentsToJson();
    void SaveChallengeRewardValues();
    static void CheckRecord(std::string_view jsonSessionData, std::string_view challengesList);
    void OverrideValuesFromSave(const std::string& jsonSessionData);
    void NoteResultsOf(const std::string& jsonSessionData);      // of a run that nobody goes on with
    static void MarkAsPlayedAlone(std::string& jsonSessionData); // a run that was stored while a friend played
    void FillChallengeListFromJson(std::string_view json);

private:
    enum class Presence { Away, Playing, SetAside };
    std::array<Presence, 2> presence_{Presence::Playing, Presence::Away}; // of the two heroes

    Presence& PresenceOf(const PlatformerCharacter2D& hero);
    bool CanComeBack(const PlatformerCharacter2D& hero);
    bool CanBeSetAside(const PlatformerCharacter2D& hero);
    void ChangePresence(const Ref<PlatformerCharacter2D>& hero, Presence presence);

    void UpdateLists(); // activePlayers and alivePlayers, after any change of who takes part
    Ref<PlatformerCharacter2D> StandInFor(const std::vector<Ref<PlatformerCharacter2D>>& takePart) const;
    void PrepareWhoJoins(const Ref<PlatformerCharacter2D>& hero);
    bool MayLiveAgain(const PlatformerCharacter2D& hero) const;
    void NoteHowFriendLeaves(PlatformerCharacter2D& hero);
    void TakeSecondHeroOut();
    void LoseEverything(const Ref<PlatformerCharacter2D>& whoLeft, const Ref<PlatformerCharacter2D>& whoStays);
    void PassRewards(const Ref<PlatformerCharacter2D>& from, const Ref<PlatformerCharacter2D>& to);

    // Steps of newSession.
    void ForgetFormerRun();
    void ResetValues();
    void ResetChancesOfItems();
    void RemoveRewards();
    void FreeFromLastRun(PlatformerCharacter2D& hero);
    void LoseChallengesAndBlueprints();
    void TakeUpStoredRun();

    void FreeHeroesFromRun(); // when the program ends
};
