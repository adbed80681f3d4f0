#pragma once
#include "coop/multiplayer_message.h"
#include "core/game_data.h"
#include "core/game_master.h"

#include <deque>

class PersistentObject;
class SyncedObject;
class MultiplayerLobby;
class NetworkService;
struct Level;

// The hub of playing together. Alone, or with two at one device, this device is its own host, and whatever is sent goes
// nowhere; so the rest of the game asks IsHost() and sends its messages without caring who listens.
class TorvexMultiplayer : public Component {
public:
    CLASS_ENUM(MultiplayerMode, Public, Friends, Private, Local) // Local: no online session
    CLASS_ENUM(CashSharingMode, IndividualLimit, AnyoneCanBuy, OnlyHostCanBuy)
    // The codes of messages. Some have none any more.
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
               CheatItemsUsedMessage, DropCollecitbleMessage, NumTypes)

    static constexpr int MAX_PACKET_SIZE = 1180; // a packet stays below it

    MultiplayerMode multiplayerMode = MultiplayerMode::Local;
    CashSharingMode cashSharingMode = CashSharingMode::IndividualLimit;
    bool isOnlineMultiplayer = false; // somebody plays from another device
    GameMaster::GameState remotePlayerGameState = GameMaster::GameState::Unknown;
    bool isOtherPlayerPaused = false;

    // On a client. Until it has heard of the host's state it acts on nothing else.
    bool gameStateReceived = false, isAwaitingForWorldData = false, restartGameRequestReceived = false,
         KickRequestReceived = false;
    GameData::StoryVariant hostStoryVariantIdx = GameData::StoryVariant::Tutorial;
    int hostDeathsInEpilogue = 0;
    float remoteEasyEnemiesGlobalHealth = 0, remoteEasyDamageReduction = 0, remoteEasyHealingValue = 0,
          remoteEasyGlobalGameSpeedValue = 0;

    // On a host: how far a client has come into the run. While one needs the initial data, nothing at all is sent.
    bool clientIsAwaitingToBeAddedToSession = false, clientNeedsInitialWorldData = false,
         clientNeedsNextPageWorldData = false, isAwaitingForClientLoading = false,
         isAwaitingForClientInitialLoading = false, needToShowClientJoinedNotification = false, KickRequestSent = false;
    std::vector<int> bannedIDs;
    std::map<std::string, float> hpWhenLeft; // by the player's name

    std::map<int, double> pingMessages, pings; // when one was sent, and how long the answer of a member took
    int highestPing = 0;                       // milliseconds
    int updateFrequency = 2;                   // the higher, the rarer enemies tell where they are
    float updateFrequencyTimer = 0;

    struct CustomMessage {
        std::string data; // a packet
        bool isHost;      // for everybody; else for the host
    };
    std::vector<std::string> messagesToSend{""}; // packets that are being written, the newest first
    std::deque<CustomMessage> customToSendBytesListReliable, customToSendBytesListUnreliable;
    bool isLeaving = false;
    struct LongMessage {
        int sender = 0;
        std::string bytes{};
        bool isTooLong = false, isBeingRead = false;
    } incoming;                                                // in pieces
    std::vector<std::unique_ptr<MultiplayerMessage>> messages; // by code
    MessageType lastProcessedMessage = MessageType::GameState;

    static inline Ref<TorvexMultiplayer> instance;
    static Ref<TorvexMultiplayer> Get();
    static bool IsHost();
    static MultiplayerLobby* Lobby(); // none before the game master is there

    static int GetLocalPlayerIndex();
    static int GetRemotePlayerIndex() { return 1 - GetLocalPlayerIndex(); }
    static Ref<PlatformerCharacter2D> GetLocalPlayer();
    static Ref<PlatformerCharacter2D> GetRemotePlayer();
    static bool IsPlayerNameInvalid(const PlatformerCharacter2D& player);
    // Gives it that number, also in the list of the room that is played.
    static void UpdateSyncedObject(SyncedObject& syncedObject, int newObjectID);
    static void UpdatePersistentObject(PersistentObject& persistentObject);         // from now on it has that number
    static Ref<PersistentObject> GetPersistentObjectFromID(int persistentObjectID); // in the room that is played
    bool TemporarilyBlockInOnlineCoOp() const { return multiplayerMode != MultiplayerMode::Local; }

    void UpdateLobbyStatus() {} // lets others see how far an open room is
    void EndCurrentSession();   // also of the heroes' items
    void DisconnectPlayer(int playerIndex, bool showDisconnectedNotification);
    void ConnectionLost();
    void ClearSessionState();

    // What a message writes between the two stays together, in one packet or, when it is too long for any, in chunks.
    std::string& StartMessage();
    void EndMessage();
    // Hands over what was written. What isn't important may get lost on the way.
    void SendMessages(bool important);
    // The client changes rooms as soon as it reads these: each gets a packet of its own, after all that came before.
    void ForceSendEntranceEnteredInASeparatePacket(const Component& enteredEntrance);
    void ForceSendFastTravelInASeparatePacket(const Level& targetLevel, Vec2 enteredEntrancePosition);
    void ClearCustomToSend(); // and half of a message that came in
    void processPacket(std::string_view packet, int sender);

    void Created() override;
    void Destroyed() override;
    void Update() override;

private:
    void realSendMessages(NetworkService& service);
    bool Act(MultiplayerMessage& message); // false when it failed
    void SkipUnknown(MessageType type);
    void HandleException(const std::exception& error) const;

    // The steps of a frame. Those for somebody who joins a run have nothing to do yet.
    void SendClientWorldDataIfNeeded() {}
    void CheckIfClientIsDoneLoading() {}
    void processFrequencyTimer();
    void sendPositions() {}
    void ReadPackets();
    void processPingMessages();
    void HandleKickRequests();
    void HandleOnlyAlivePlayerDisconnect() {}
    void HandleRestartRequest() {}
    void LeaveSession();

    size_t lastMessageStart_ = 0;
};
