// A run that was left with saving, taken up again.
#include "core/session_data.h"
#include "core/storage_module.h"
#include "engine/log.h"

namespace {
// Pairs each storage key with the field that holds its text. Storing, loading and clearing all
// loop over this table, so an entry added here takes part in all three. If a key changes, texts
// stored under the old one are no longer found.
constexpr std::pair<const char*, std::string GameData::*> kRunTexts[] = {
    {"ChallengesListString", &GameData::jsonSavedChallengesList},
    {"GameDataString", &GameData::jsonSavedGameData},
    {"SessionString", &GameData::jsonSavedSession},
    {"WorldString", &GameData::jsonSavedWorld},
    {"PackagesListString", &GameData::jsonSavedPackagesList},
    {"PlayerString", &GameData::jsonSavedPlayer1},
    {"PlayerString2", &GameData::jsonSavedPlayer2},
};
}

void GameData::StoreSaveAndQuitJsons(StorageData& storageData) const {
    for (auto [key, text] : kRunTexts) storageData.StoreZippedValue(key, this->*text);
}

void GameData::LoadSaveAndQuit(StorageData& storageData) {
    try {
        for (auto [key, text] : kRunTexts) this->*text = StorageModule::Unzip(storageData.GetStringValue(key, ""));
    } catch (const std::exception& error) {
        LogError("The suspended run isn't packed: ", error.what());
        // Starts again from the first key, because the failure may come midway: if the third text
        // throws, the first two are already unzipped and have to be replaced as well.
        for (auto [key, text] : kRunTexts) this->*text = storageData.GetStringValue(key, "");
    }
    CheckCanContinueLastGame();
}

void GameData::CheckCanContinueLastGame() {
    const GameData& data = *FindInstance();
    // The two lists and the second player may be empty; the other four texts are enough to
    // continue.
    canContinueLastGame = !data.jsonSavedWorld.empty() && !data.jsonSavedPlayer1.empty() &&
                          !data.jsonSavedSession.empty() && !data.jsonSavedGameData.empty();
}

void GameData::CleanJsons() {
    GameData& data = *FindInstance();
    for (auto [key, text] : kRunTexts) (data.*text).clear();
    canContinueLastGame = false;
}

void GameData::OverrideValuesFromSave(const std::string&) {
    throw GameError("runs can't be stored yet");
}

void SessionData::OverrideValuesFromSave(const std::string&) {
    throw GameError("runs can't be stored yet");
}
