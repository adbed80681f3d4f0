// A run that was left with saving, taken up again.
#include "core/session_data.h"

void GameData::OverrideValuesFromSave(const std::string&) {
    throw GameError("runs can't be stored yet");
}

void SessionData::OverrideValuesFromSave(const std::string&) {
    throw GameError("runs can't be stored yet");
}
