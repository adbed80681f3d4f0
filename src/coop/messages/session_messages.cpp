#include "coop/messages/session_messages.h"

#include "coop/lobby/multiplayer_lobby.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/start/common_elements_loader.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "ui/looks/player_made_heads.h"
#include "ui/ui_root.h"

MESSAGE(GameStateMessage, 0)
MESSAGE(RequestGameStateMessage, 2, ActsOn::Host)
MESSAGE(PlayerInitialStateMessage, 3, ActsOn::Client)
MESSAGE(ChatMessage, 17, ActsOn::Host)
MESSAGE(PingMessage, 28)
MESSAGE(CashSharingModeMessage, 31, ActsOn::Client)
MESSAGE(GameJoinedMessage, 33)
MESSAGE(WorldStateMessage, 34, ActsOn::Client)
MESSAGE(GamePauseMessage, 63)
MESSAGE(EasyModeSettingsMessage, 73, ActsOn::Client)
MESSAGE(PlayerCustomizationMessage, 76)
MESSAGE(RestartGameMessage, 87, ActsOn::Client)

namespace {
constexpr size_t kLongestChat = 500;                              // letters
constexpr size_t kLargestHead = 100'000;                          // bytes: about a second on the way
constexpr float kSmallestHeadScale = 0.5f, kLargestHeadScale = 2; // beyond what the slider allows

// Turns a number from the other device, which may have been made up, into a member of an enum.
template <NamedEnum E> E Checked(int value) {
    if (NameOf(E(value)).empty()) throw GameError(Join(NamesOf(E()).name, " has no ", value));
    return E(value);
}

// Returns the key of the text that tells a waiting client what its host is doing, if that is worth telling.
const char* ReasonToWait(GameMaster::GameState ofHost) {
    using enum GameMaster::GameState;
    switch (ofHost) {
    case MainMenu:
    case DeskPanel:
    case Handbook:
        return CommonElementsLoader::isMainMenu ? "OnlineSessionStatus.AwaitingForHostToStart"
                                                : "OnlineSessionStatus.AwaitingForHostToRestart";
    case LoadingWorld: return "OnlineSessionStatus.AwaitingForHostToLoadLevels";
    case AwaitingForContinue: return "OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue";
    case BossFight: return "OnlineSessionStatus.BossFight";
    case SpecialEvent: return "OnlineSessionStatus.SpecialEvent";
    case GameOver: return "OnlineSessionStatus.AwaitingForHostToRestart";
    default: return nullptr;
    }
}

// Notes how long that question and its answer have taken.
void NoteRoundTrip(int questionID, int answeredBy) {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    const auto asked = hub.pingMessages.find(questionID);
    if (asked == hub.pingMessages.end()) return;          // it was given up
    const double roundTrip = Time::Now() - asked->second; // seconds
    hub.pingMessages.erase(asked);
    hub.pings[answeredBy] = roundTrip;
    hub.highestPing = int(roundTrip * 1000);
    DeveloperTools::persistentDebugText = Join("Ping: ", hub.highestPing, " ms");
}

// Writes the picture that the player has made for his hero's head, and the skin colour that goes with it. A picture
// that is too large isn't sent, because it would hold up all messages that follow.
void WritePictureOfHead(PlayerCustomizationMessage& message, const PlatformerCharacter2D& hero) {
    const std::string& picture = hero.headByteData[PlayerMadeHead::kNormal];
    if (picture.size() <= kLargestHead) message.customHeadData3.assign(picture.begin(), picture.end());
    const Color& skin = hero.customHeadSkinColor;
    message.customHeadSkinColor = {skin.r, skin.g, skin.b};
}

// Of the five pictures of a head only the normal one is ever shown, which is `customHeadData3`. The others stay empty.
void WriteHead(PlayerCustomizationMessage& message, const PlatformerCharacter2D& hero) {
    message.isCustomHeadActive = hero.isCustomHeadActive;
    message.headScale = hero.headScale;
    message.customHeadData3.clear();
    const bool hasPicture = hero.isCustomHeadActive && hero.headByteData.size() > PlayerMadeHead::kNormal;
    if (hasPicture) WritePictureOfHead(message, hero);
}

// A choice that this game lacks is left out.
void TakeChoices(auto& choices, const std::vector<int>& received) {
    for (size_t i = 0; i < std::min(choices.size(), received.size()); ++i) choices[i].remoteValue = received[i];
}

// The hero has it by itself, and once more among the choices of his look.
void TakeGender(PlatformerCharacter2D& hero, int gender) {
    hero.remoteChosenGender = gender;
    hero.GetPlayerCustomizable(GameData::PlayerCustomizableType::Gender).remoteValue = gender;
}

// Heads may have another size, and a picture of the friend's own.
void TakeHead(PlatformerCharacter2D& hero, const PlayerCustomizationMessage& look) {
    hero.remoteLook = {.headScale = look.headScale};
    if (!look.isCustomHeadActive) return;
    const std::vector<uint8_t>& picture = look.customHeadData3;
    const Vec3 skin = look.customHeadSkinColor;
    hero.remoteLook.head = MakeHeadSprite("heads/of a friend", {picture.begin(), picture.end()});
    hero.remoteLook.skin = Color{skin.x, skin.y, skin.z};
}

constexpr float kSliderRounding = 0.001f; // some processors round a sum of steps a hair below 0

bool IsWithin(float value, float least, float most) {
    return value >= least && value <= most;
}

// The other device may send any look, also one that no player can choose.
bool IsPossible(const PlayerCustomizationMessage& look) {
    const Vec3 skin = look.customHeadSkinColor;
    const bool isGender = look.chosenGender == 0 || look.chosenGender == 1;
    const bool isHeadSize = IsWithin(look.headScale, kSmallestHeadScale, kLargestHeadScale);
    const bool isColor = IsWithin(skin.x, 0, 1) && IsWithin(skin.y, 0, 1) && IsWithin(skin.z, 0, 1);
    return isGender && isHeadSize && isColor;
}

// Asks whether the easy mode's sliders can be set like that.
bool CanBeSet(const EasyModeSettingsMessage& sliders) {
    const auto within = [](float value, float least, float most) {
        return IsWithin(value, least - kSliderRounding, most + kSliderRounding);
    };
    return within(sliders.easyEnemiesGlobalHealth, 0.1f, 1) && within(sliders.easyDamageReduction, 0, 1) &&
           within(sliders.easyHealingValue, 1, 5) && within(sliders.easyGlobalGameSpeedValue, 0, 0.9f);
}
}

void GameStateMessage::Send() {
    SendValues(GameMaster::gm->gameState);
}
// The other device says what it is doing. For a client that waits for the run, that is the reason why it waits.
void GameStateMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.remotePlayerGameState = Checked<GameMaster::GameState>(GameMasterGameState);
    if (TorvexMultiplayer::IsHost() || !hub.isAwaitingForWorldData) return;
    if (const char* reason = ReasonToWait(hub.remotePlayerGameState))
        UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(reason);
}

void CashSharingModeMessage::Send() {
    SendValues(TorvexMultiplayer::Get()->cashSharingMode);
}
void CashSharingModeMessage::Process() {
    TorvexMultiplayer::Get()->cashSharingMode = Checked<TorvexMultiplayer::CashSharingMode>(cashSharingMode);
}

// The other player has paused, or goes on. A client that waits for its host tells its player that this is why.
void GamePauseMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.isOtherPlayerPaused = pauseActive;
    const bool isWaitingForHost = TorvexMultiplayer::IsClient() && hub.isAwaitingForWorldData;
    if (pauseActive && isWaitingForHost)
        UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.OtherPlayerPaused");
}

// A device asks how slow the line is, and gets the same message back from the other one.
void PingMessage::Process() {
    const bool isAnswer = actorNumber == TorvexMultiplayer::Lobby()->service.LocalNumber(); // it names who has asked
    if (isAnswer)
        NoteRoundTrip(messageID, sender);
    else if (needResponse)
        Send(messageID, kAnswer, actorNumber);
}

// The host passes it on. A long one would hold up all that follow.
void ChatMessage::Process() {
    if (text.size() > kLongestChat) throw GameError("an endless text");
    Send();
}

void PlayerCustomizationMessage::Send(const PlatformerCharacter2D& hero) {
    PlayerCustomizationMessage& message = instance();
    message.playerCustomizablesValues.clear();
    message.playerCustomColorsValues.clear();
    for (const auto& look : hero.playerCustomizables) message.playerCustomizablesValues.push_back(look.value);
    for (const auto& color : hero.playerCustomColors) message.playerCustomColorsValues.push_back(color.value);
    message.chosenGender = hero.chosenGender;
    WriteHead(message, hero);
    message.Write();
}

// The friend has dressed his hero. The hub puts on only the newest look, once a frame, because that takes long.
void PlayerCustomizationMessage::Process() {
    if (!IsPossible(*this)) throw GameError("a hero can't look like that");
    TorvexMultiplayer::Get()->dressFriend = [look = *this] { look.PutOn(*TorvexMultiplayer::GetRemotePlayer()); };
}

// Makes the friend's hero look as he has chosen. The figure is built anew for that, with the gun that each hero begins
// with. He has no other gun to lose yet, because his device sends his look only before he plays.
void PlayerCustomizationMessage::PutOn(PlatformerCharacter2D& hero) const {
    TakeChoices(hero.playerCustomizables, playerCustomizablesValues);
    TakeChoices(hero.playerCustomColors, playerCustomColorsValues);
    TakeGender(hero, chosenGender);
    TakeHead(hero, *this);

    // Both of these read what the hero has taken over.
    hero.ReinitializeAfterGenderChange(); // builds his figure, whatever has changed
    hero.ApplyCustomization();
}

void EasyModeSettingsMessage::Send() {
    const GameMaster& master = *GameMaster::gm;
    SendValues(master.easyEnemiesGlobalHealth, master.easyDamageReduction, master.easyHealingValue,
               master.easyGlobalGameSpeedValue);
}

// The host has chosen how easy the game is. It becomes as easy here.
void EasyModeSettingsMessage::Process() {
    if (!CanBeSet(*this)) throw GameError("The host's settings for the easy mode are out of range");
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.remoteEasyEnemiesGlobalHealth = easyEnemiesGlobalHealth;
    hub.remoteEasyDamageReduction = easyDamageReduction;
    hub.remoteEasyHealingValue = easyHealingValue;
    hub.remoteEasyGlobalGameSpeedValue = easyGlobalGameSpeedValue;
    GameplayTools::SetGlobalValues(); // on a client these are the ones that the hub has from its host
}
