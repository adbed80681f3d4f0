#pragma once
#include "coop/messages/multiplayer_message.h"

class PlatformerCharacter2D;
struct RoomMember;

// Messages for joining, running and leaving a session.

std::optional<RoomMember> FindMember(int number); // of the room in which this device is
// Takes the name of the hero's player from the room's list of members. One in a message could have any length.
void TakeName(PlatformerCharacter2D& hero, const RoomMember& member);

struct RequestGameStateMessage : Message<RequestGameStateMessage> {
    void Process() override;
    void HandleGameStateRequest();                      // gives the second hero to the client who has asked last
    void SayWhatHostIsDoing();                          // to that client, who reads it while he waits
    std::optional<RoomMember> FindWhoAskedLast() const; // none once he has left
};
struct GameJoinedMessage : Message<GameJoinedMessage> {};
struct RestartGameMessage : Message<RestartGameMessage> {
    void Process() override;
};

struct GameStateMessage : Message<GameStateMessage> {
    int GameMasterGameState = 0;
    FIELDS(GameMasterGameState)
    static void Send();
    void Process() override;
};

struct CashSharingModeMessage : Message<CashSharingModeMessage> {
    int cashSharingMode = 0;
    FIELDS(cashSharingMode)
    static void Send();
    void Process() override;
};

struct EasyModeSettingsMessage : Message<EasyModeSettingsMessage> {
    float easyEnemiesGlobalHealth = 0, easyDamageReduction = 0, easyHealingValue = 0, easyGlobalGameSpeedValue = 0;
    FIELDS(easyEnemiesGlobalHealth, easyDamageReduction, easyHealingValue, easyGlobalGameSpeedValue)
    static void Send();
    void Process() override;
};

struct GamePauseMessage : Message<GamePauseMessage> {
    bool pauseActive = false;
    FIELDS(pauseActive)
    static void Send(bool paused) { SendValues(paused); }
    void Process() override;
};

// The whole run of the host, as it would be saved. Much longer than a packet.
struct WorldStateMessage : Message<WorldStateMessage> {
    int currentWorldIndex = 0;
    std::string jsonSavedWorld, jsonSavedPlayer1, jsonSavedPlayer2, jsonSavedSession, jsonSavedGameData,
        jsonSavedChallengesList, jsonSavedPackagesList; // zipped
    FIELDS(currentWorldIndex, jsonSavedWorld, jsonSavedPlayer1, jsonSavedPlayer2, jsonSavedSession, jsonSavedGameData,
           jsonSavedChallengesList, jsonSavedPackagesList)
    static void Send();
    void Process() override;
};

struct PlayerInitialStateMessage : Message<PlayerInitialStateMessage> {
    int actorNumber = 0;
    std::string userName;
    int playerIndex = 0, fragsCount = 0;
    FIELDS(actorNumber, userName, playerIndex, fragsCount)
    static void Send(const PlatformerCharacter2D& hero);
    void Process() override;
};

// How a hero looks on the device of its player.
struct PlayerCustomizationMessage : Message<PlayerCustomizationMessage> {
    std::vector<int> playerCustomizablesValues, playerCustomColorsValues;
    bool isCustomHeadActive = false;
    int chosenGender = 0;
    std::vector<uint8_t> customHeadData0, customHeadData1, customHeadData2, customHeadData3, customHeadData4;
    Vec3 customHeadSkinColor; // red, green, blue
    float headScale = 0;
    FIELDS(playerCustomizablesValues, playerCustomColorsValues, isCustomHeadActive, chosenGender, customHeadData0,
           customHeadData1, customHeadData2, customHeadData3, customHeadData4, customHeadSkinColor, headScale)
    static void Send(const PlatformerCharacter2D& hero);
    void Process() override;
    void PutOn(PlatformerCharacter2D& hero) const;
};

struct PingMessage : Message<PingMessage> {
    int messageID = 0;
    bool needResponse = false;
    int actorNumber = 0; // of the device that measures
    FIELDS(messageID, needResponse, actorNumber)
    static constexpr bool kQuestion = true, kAnswer = false;
    static void Send(int id, bool isQuestion, int from) { SendValues(id, isQuestion, from); }
    void Process() override;
};

struct ChatMessage : Message<ChatMessage> {
    std::string text;
    uint64_t Player = 0;
    FIELDS(text, Player)
    void Process() override;
};
