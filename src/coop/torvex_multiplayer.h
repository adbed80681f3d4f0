#pragma once
#include "coop/messages/multiplayer_message.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"

#include <deque>
#include <set>

class PersistentObject;
class SyncedObject;
class MultiplayerLobby;
class NetworkService;
struct Level;

// The co-op hub. Offline and in local co-op this device is its own host and sent messages are dropped, so the rest of
// the game can ask IsHost() and send messages in every mode.
//
// Its files: session_life.cpp, join_handshake.cpp and world_transfer.cpp bring two devices together and apart;
// packets.cpp, object_ids.cpp and positions.cpp keep them alike in between.
class TorvexMultiplayer : public Component {
public:
    CLASS_ENUM(MultiplayerMode, Public, Friends, Private, Local) // Local: no online session
    CLASS_ENUM(CashSharingMode, IndividualLimit, AnyoneCanBuy, OnlyHostCanBuy)
    // The codes of messages. Some codes are unused.
    CLASS_ENUM(MessageType, GameState, ObjectPosition, RequestGameState, PlayerInitialStateMessage, EnemyCreate,
               EnemyKilledMessage, BulletFired, WeaponChange, ItemAvailability, GameModeChange, ItemSale, NextNight,
               PlaceItem, ItemDropped, ItemCollected, TurretRotation, RemoveItem, Chat, RocketExploded,
               ExtraSpeedActivated, ItemBought, KickPlayer, RequestItem, ObstacleExploded, GrenadeDistance, PlayerStats,
               PlayerHit, PlayerRespawn, Ping, PropaneTankExploded, PlayerRespawned, CashSharingMode,
               RequestPacketRetry, GameJoined, WorldStateMessage, PlayerInputMessage, SpiderJumpMessage,
               SpiderLandMessage, EntranceEnteredMessage, SpiderWalkingMessage, TemplateMessage, FastTravelMessage,
               PlayerPositionMessage, PlayerHealthMessage, MachineSyncMessage, BufferedMessage,
               InteractableItemUsedMessage, InteractableItemContentsMessage, UIControlPassedOnMessage,
               InteractableItemUIActionMessage, WeaponsCompareSlotChangedMessage, BossFightStartedMessage,
               BossStateChangedMessage, EnemyTargetChangedMessage, CircularMovementSyncMessage,
               HeadAnimationSyncMessage, RandomValuesMessage, AssignObjectIDMessage,
               ClientCoopPlayerTemporarilyActiveMessage, SpeedChallengeEndMessage, RewardOpenMessage,
               ChangeLevelSettingMessage, UIActionMessage, GamePauseMessage, MakeEliteMessage, ToggleStoryLevelMessage,
               FinalBossStateChanged, PlayerStateMessage, ResourcesStateMessage, ViewingMapMessage,
               ActiveWavePointMessage, PreInstantiateEnemiesWavePointMessage, PlayerDiedMessage,
               EasyModeSettingsChanged, DeveloperToolsMessage, ComboChallengeMessage, PlayerCustomizationMessage,
               ConsumableSpawnedMessage, SketchTrapEndMessage, Invalid, MarkNinjaContractTargetMessage,
               HeroStatsChallengeMessage, NextWorldWaitingForRewardsMessage, ForceBlueprintCollectorMessage,
               StreamChallengeFinishMessage, PageStatsBoxMessage, SpeedChallengeNextMessage, RestartGameMessage,
               ReplaceW03LaserTrapsMessage, DoorsEnemyExitMessage, ChosenBossFirearmMessage, EventUISubmitMessage,
               ChosenPathPointMessage, EnableMonsterTrapMessage, EnableSkullTrapMessage,
               InteractableItemTrapStatusMessage, BossFightClientClickedMessage, RandomSpawnMessage,
               FirstNpcAppearanceMessage, IncredibleUpgradeParameterMessage, OnStartSpawnMessage, TankPathSyncMessage,
               CheatItemsUsedMessage, DropCollecitbleMessage, ContractTimeMessage, BossDamageMessage, NumTypes)

    static constexpr int MAX_PACKET_SIZE = 1180; // a packet stays below it

    MultiplayerMode multiplayerMode = MultiplayerMode::Local;
    CashSharingMode cashSharingMode = CashSharingMode::IndividualLimit;
    bool isOnlineMultiplayer = false; // somebody plays from another device
    GameMaster::GameState remotePlayerGameState = GameMaster::GameState::Unknown;
    bool isOtherPlayerPaused = false;

    // Client state. Until the host's game state has arrived, the client ignores all other messages.
    bool gameStateReceived = false, isAwaitingForWorldData = false, restartGameRequestReceived = false,
         KickRequestReceived = false;
    bool isRunUnreadable = false;  // the host plays rooms that this game lacks
    bool hasPageComeEarly = false; // the host's next page, before this device began to wait for it
    GameData::StoryVariant hostStoryVariantIdx = GameData::StoryVariant::Tutorial;
    int hostDeathsInEpilogue = 0;
    float remoteEasyEnemiesGlobalHealth = 0, remoteEasyDamageReduction = 0, remoteEasyHealingValue = 0,
          remoteEasyGlobalGameSpeedValue = 0;

    // Host state: how far the client has joined. Nothing is sent while the client needs the initial data.
    bool clientIsAwaitingToBeAddedToSession = false, clientNeedsInitialWorldData = false,
         clientNeedsNextPageWorldData = false, isAwaitingForClientLoading = false,
         needToShowClientJoinedNotification = false;
    std::map<std::string, float> hpWhenLeft; // by the player's name

    std::map<int, double> pingMessages, pings; // send time by ping id; round trip by member
    int highestPing = 0;                       // milliseconds
    static constexpr int kUsualUpdateFrequency = 2;
    int updateFrequency = kUsualUpdateFrequency; // higher values send enemy positions less often
    float updateFrequencyTimer = 0;

    struct CustomMessage {
        std::string data; // a packet
        bool isHost;      // true: sent to all others; false: sent to the host
    };
    std::vector<std::string> messagesToSend{""}; // packets that are being written, the newest first
    std::deque<CustomMessage> customToSendBytesListReliable, customToSendBytesListUnreliable;
    bool isLeaving = false;
    struct LongMessage {
        int sender = 0;
        std::string bytes{};
        bool isTooLong = false, isBeingRead = false;
    } incoming; // a message that is arriving in chunks
    // Puts the friend's newest look on his hero, once a frame: that takes long, and a changed game may send hundreds.
    std::function<void()> dressFriend;
    struct EarlyMessage {
        int objectID, sender;
        std::string bytes;
    };
    std::vector<EarlyMessage> earlyMessages; // about objects that this client hasn't found yet
    struct ReceivedID {
        int objectID;
        Vec2 position;
        int prefabID;
    };
    std::vector<ReceivedID> receivedIDs; // of objects in the host's room, which this client has yet to reach
    std::vector<std::unique_ptr<MultiplayerMessage>> messagesByCode;
    MessageType lastProcessedMessage = MessageType::GameState;

    static inline Ref<TorvexMultiplayer> instance;
    static Ref<TorvexMultiplayer> Get();
    static bool IsHost();
    static bool IsClient() { return !IsHost(); } // this device follows another one's game, which decides
    static bool HasJoined();          // this device plays in another one's run; while it still knocks there, it has not
    static MultiplayerLobby* Lobby(); // none before the game master is there

    static constexpr int kHostsHero = 0, kClientsHero = 1; // their player indices
    static int GetLocalPlayerIndex();
    static int GetRemotePlayerIndex() { return 1 - GetLocalPlayerIndex(); }
    static Ref<PlatformerCharacter2D> GetLocalPlayer();
    static Ref<PlatformerCharacter2D> GetRemotePlayer();
    static bool IsPlayerNameInvalid(const PlatformerCharacter2D& player);
    static Ref<SyncedObject> GetSyncedObjectFromID(int syncedObjectID); // searches the current room
    // Sets the object's id and registers it with the current room.
    static void UpdateSyncedObject(SyncedObject& syncedObject, int newObjectID);
    static void UpdatePersistentObject(PersistentObject& persistentObject);         // registers it under its current id
    static Ref<PersistentObject> GetPersistentObjectFromID(int persistentObjectID); // searches the current room
    bool TemporarilyBlockInOnlineCoOp() const { return multiplayerMode != MultiplayerMode::Local; }

    void CreateNewSession(MultiplayerMode mode); // opens a room that others can join
    void SessionJoined();                        // this device has entered a host's room and asks for its run
    void UpdateLobbyStatus();                    // publishes the run's progress to the lobby list
    void EndCurrentSession();                    // also clears the heroes' items
    // On a client only the host can be disconnected, and the game then goes to the main menu.
    void DisconnectPlayer(int playerIndex, bool showDisconnectedNotification);
    void ConnectionLost();
    static void TellThatNobodyCanJoin();    // this host's game
    void HandleOnlyAlivePlayerDisconnect(); // ends the run when nobody who is left lives
    void ClearSessionState();

    // The bytes written between these two calls stay together: in one packet, or in chunks when they exceed a packet.
    std::string& StartMessage();
    void EndMessage();
    void JoinMessages(); // whatever is written from now until the next sending stays together, too
    static constexpr bool kImportant = true, kMayGetLost = false;
    void SendMessages(bool mustArrive); // those that were written since the last time
    // The client changes rooms as soon as it reads one of these, so each is sent in its own packet after all earlier
    // ones.
    void ForceSendEntranceEnteredInASeparatePacket(const Component& enteredEntrance);
    void ForceSendFastTravelInASeparatePacket(const Level& targetLevel, Vec2 enteredEntrancePosition);
    void ClearCustomToSend(); // also drops what was received too early or in part
    // No message is read until isThere() says yes, or until that has taken too long. Before the next one is read,
    // catchUp() does what had to wait until then.
    void ReadOnWhen(
        std::function<bool()> isThere, std::function<void()> catchUp = [] {});
    void ReadOnInNextRoom();
    void HandReceivedIDsToRoom(); // does nothing while the client is on its way there
    void processPacket(std::string_view packet, int sender);

    void Created() override;
    void Destroyed() override;
    void Update() override;

private:
    std::string TakeBackLastMessage();
    void EndJoinedMessages();
    void QueueWrittenPackets(std::deque<CustomMessage>& queue);
    void realSendMessages(NetworkService& service);
    bool IsWaitingToReadOn() const { return waitToReadOn_.has_value(); }
    void EndWaitIfOver();
    bool IsHeard(int sender) const;
    // A client first has to hear how the host's game stands. Until then it acts on no message.
    bool IsListening() const { return IsHost() || gameStateReceived; }
    bool IsEarly(const MultiplayerMessage& message) const;
    void ReadEarlyMessages();
    void ReadMessages(std::string_view packet, int sender);
    bool IsRestForLater(const std::shared_ptr<Level>& roomBefore) const;
    std::string_view ReadFirstMessage(std::string_view packet, int sender);
    void ForgetWhatHasCome();
    void ActOrKeep(MultiplayerMessage& message, std::string_view bytes, int sender);
    void Act(MultiplayerMessage& message);
    void NoteUnknown(MessageType type);
    void HandleException(const std::exception& error) const;

    // The steps of a frame.
    void KeepOnSamePage();
    void SendNews();
    void SendWhatMustArrive();
    void SendWhatMayGetLost();
    void SendClientWorldDataIfNeeded();
    bool MayShareRun() const; // the client can get the run just now
    void SendClientWorldData();
    void WelcomeClient();
    void HoldGameForClient(const char* reason);
    void TellWhyClientWaits();
    void TellThatClientHasJoined();
    void CheckIfClientIsDoneLoading();
    void PlayOnWithClient();
    void EndWaitForClient();
    void processFrequencyTimer();
    void ShareObjectIDs();
    void AnnounceNewIDs();
    void SendOneTimePresses();
    void sendPositions();
    void ReadPackets();
    void ReadNewPackets(MultiplayerLobby& lobby, const std::shared_ptr<Level>& roomBefore);
    void ReadPacket(std::string_view packet, int sender);
    void DressFriend();
    void WatchLine();
    void NoteIfFriendPlays();
    void processPingMessages();
    void ObeyHost();
    void HandleKickRequests();
    void HandleRestartRequest();
    void LeaveSession();
    void EndHosting();
    void PlayOnAlone();
    void PlayOnWithoutClient(PlatformerCharacter2D& clientsHero);

    size_t lastMessageStart_ = 0;
    bool areMessagesJoined_ = false;
    struct Wait {
        std::function<bool()> isThere;
        std::function<void()> catchUp;
        double endsAt; // even if this device isn't there by then
    };
    std::optional<Wait> waitToReadOn_;
    struct {
        std::set<int> ids;
        const Level* room = nullptr; // the last one of whose objects it was told
        int nextID = 0;              // at that time
    } announced_;                    // what the client has been told
};
