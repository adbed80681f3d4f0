#pragma once
#include "core/game_data.h"

class StorageData;

// All that the save file holds besides a suspended run: progress, both heroes' looks, the settings. Loading only fills
// in the values; what follows from them is the caller's.
void StoreKeys(GameData& data, StorageData& file);
void LoadKeys(GameData& data, StorageData& file);

// By GameOptions::GraphicQualityElementsNames.
constexpr const char* kQualityKeys[] = {"VisualQualityBackground", "VisualQualityDynamicLights",
                                        "VisualQualityForegrounds", "VisualQualityParticles",
                                        "VisualQualityDistortion"};

// What heroes look like before the player chooses.
int FirstLook(GameData::PlayerCustomizableType type, int playerIndex);
int FirstColor(GameData::PlayerColorType type);
