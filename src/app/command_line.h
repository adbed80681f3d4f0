#pragma once
#include "common/types/damage_info.h"
#include "core/profile/skills.h"

// What the command line asks for. The options and what they do are listed in command_line.cpp.
struct Settings {
    std::string room, bossName, modeName, script, picture, saves, classes, server, roomServerPlace;
    int seed = 0, frames = 0, pages = 0, book = 0, page = 0, saveAfter = 0, kickAfter = 0, speed = 0, interruptions = 0;
    bool help = false, roomServer = false, selfPlay = false, mortal = false, hasty = false, developer = false,
         spiderPaths = false;
    bool host = false, join = false, isForTwo = false;

    DamageSource boss = DamageSource::NotSet; // the one of that name
    std::optional<ProfileSkills::GameMode> mode;

    bool HasBoss() const { return boss != DamageSource::NotSet; }
    bool PlaysTogether() const { return selfPlay && (host || join); }
    bool IsMeasured() const { return !script.empty() || !picture.empty() || frames > 0 || selfPlay; }
};

// Throws with the reason when the words make no sense.
Settings ReadCommandLine(const std::vector<std::string>& words);
void PrintHelp();

// Returns the error for a name that doesn't exist. It lists those that do.
GameError NoSuch(const char* kind, const std::string& name, const std::vector<std::string>& known);
