// A run that was left with saving, taken up again.
#include "core/session_data.h"

void GameData::OverrideValuesFromSave(const std::string&) {
    throw GameError("runs can't be stored yet");
}

void SessionData::OverrideValuesFromSave(const std::string&) {
    throw GameError("runs can't be stored yet");
}

void GameData::CheckCanContinueLastGame() {
    Ref<GameData> data = FindInstance();
    canContinueLastGame = !data->jsonSavedWorld.empty() && !data->jsonSavedPlayer1.empty() &&
                          !data->jsonSavedSession.empty() && !data->jsonSavedGameData.empty();
}

void GameData::CleanJsons() {
    GameData& data = *FindInstance();
    for (std::string* part :
         {&data.jsonSavedWorld, &data.jsonSavedPlayer1, &data.jsonSavedPlayer2, &data.jsonSavedSession,
          &data.jsonSavedGameData, &data.jsonSavedChallengesList, &data.jsonSavedPackagesList})
        part->clear();
    canContinueLastGame = false;
}
