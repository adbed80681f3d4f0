// The profile's way into the save file and back. There is no file yet: every start is the first.
#include "core/game_data.h"

void GameData::Store(bool, bool) {}
void GameData::LoadFromStorageModule() {}
void GameData::AfterSaveLoaded() {}
