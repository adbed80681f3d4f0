#pragma once
#include "core/profile/game_data.h"

class StorageData;

// These write and read everything in the save file except a saved run: progress, both heroes' looks, settings. LoadKeys
// only fills in the values; the caller applies them.
void StoreKeys(GameData& data, StorageData& file);
void LoadKeys(GameData& data, StorageData& file);

// By GameOptions::GraphicQualityElementsNames.
constexpr const char* kQualityKeys[] = {"VisualQualityBackground", "VisualQualityDynamicLights",
                                        "VisualQualityForegrounds", "VisualQualityParticles",
                                        "VisualQualityDistortion"};

// These return the default look and colour of a hero.
int FirstLook(GameData::PlayerCustomizableType type, int playerIndex);
int FirstColor(GameData::PlayerColorType type);

void CopyLooksToProfile(const PlatformerCharacter2D& hero, GameData& data);
