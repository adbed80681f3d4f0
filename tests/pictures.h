#pragma once
#include "game_bench.h"

// Pictures for people to look at, of the whole drawn room, whatever the game's own camera shows.

// For judging a weapon or a fight: plays on, and lays all that has changed in every n-th frame over the first one.
void SaveExposure(GameBench& game, const std::string& path, float seconds, int everyFrames = 3);

// For judging a movement: plays on, and puts the figure of every n-th frame into one picture. Below each stand the
// actions that were held then, each in its colour; the log tells which is which.
void SaveStrobe(GameBench& game, const std::string& path, const Ref<SceneObject>& figure, float seconds,
                int everyFrames = 3);
