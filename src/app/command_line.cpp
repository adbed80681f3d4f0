/*
 * Turns the words of the command line into Settings, or throws a GameError that tells the user
 * what is wrong. A table describes each option and points to the member of Settings that it fills,
 * and the help is printed from the same table. ReadCommandLine first stores the plain values, then
 * looks up the names of boss and mode, then checks how the options go together, and only then
 * fills in what follows from them. An empty text, a 0 or a false means that an option wasn't
 * given, and the checks rely on that.
 */
#include "app/command_line.h"

#include "common/current.h"
#include "core/profile/game_data.h"
#include "devtools/quick_start.h"
#include "engine/log.h"
#include "world/generator/boss_lists.h"

#include <charconv>
#include <cstdio>
#include <random>

namespace {
// The three pointers say which member of Settings the option fills. A flag is set by the name
// alone, while text and number need the word behind it. --room-server has both a flag and a text,
// so its value may be missing.
struct Option {
    const char* name;
    const char* value; // what it takes, if anything; an option with a flag does without it, too
    const char* help;
    std::string Settings::*text = nullptr;
    int Settings::*number = nullptr;
    bool Settings::*flag = nullptr;
};
// The help keeps this order, and lines that begin with "..." continue the option above them, so a
// new one must go below the option it belongs to.
constexpr Option kOptions[] = {
    {"--room", "NAME", "start in this scene, with a new profile", &Settings::room},
    {"--boss", "NAME", "start that fight, with a new profile and what a hero usually has by then", &Settings::bossName},
    {"--mode", "NAME", "  ... in that mode, Easy (as without it) to RhythmBased; goes with --self-play, too",
     &Settings::modeName},
    {"--script", "FILE", "play from a text, see src/engine/input/play_script.h", &Settings::script},
    {"--self-play", nullptr, "let the game play a run by itself, or the fight of that --room or --boss", nullptr,
     nullptr, &Settings::selfPlay},
    {"--pages", "N", "  ... and stop after so many pages", nullptr, &Settings::pages},
    {"--book", "N", "  ... in this comic, 1 to 4, without the tutorial", nullptr, &Settings::book},
    {"--page", "N", "  ... from this page on, 1 to 4", nullptr, &Settings::page},
    {"--for-two", nullptr, "  ... with a second hero on the same device", nullptr, nullptr, &Settings::isForTwo},
    {"--mortal", nullptr, "  ... without being healed", nullptr, nullptr, &Settings::mortal},
    {"--hasty", nullptr, "  ... and tap jump and Enter until a new page was seen for a second", nullptr, nullptr,
     &Settings::hasty},
    {"--save-after", "SECONDS", "  ... and save and quit after so long; with --saves the next start goes on", nullptr,
     &Settings::saveAfter},
    {"--interrupt", "N", "  ... and break it off N times, in many ways; those that end the program want --saves",
     nullptr, &Settings::interruptions},
    {"--kick-after", "SECONDS", "  ... and, as the host of an online game, send the friend away after so long", nullptr,
     &Settings::kickAfter},
    {"--speed", "N", "  ... online, N times as fast as the clock", nullptr, &Settings::speed},
    {"--developer", nullptr, "allow cheats and developer keys", nullptr, nullptr, &Settings::developer},
    {"--spider-paths", nullptr, "draw the loops on which spiders walk", nullptr, nullptr, &Settings::spiderPaths},
    {"--frames", "N", "end after so many frames", nullptr, &Settings::frames},
    {"--picture", "FILE", "save the last frame as PNG", &Settings::picture},
    {"--seed", "N", "repeat the chances of another run", nullptr, &Settings::seed},
    {"--saves", "FOLDER", "keep the player's progress there; that of --room and --boss isn't kept", &Settings::saves},
    {"--describe-classes", "FILE", "write down all classes for the content builder", &Settings::classes},
    {"--host", nullptr, "host an online game", nullptr, nullptr, &Settings::host},
    {"--join", nullptr, "join the first online game that has a place", nullptr, nullptr, &Settings::join},
    {"--server", "HOST[:PORT]", "the machine on which players meet; this one without it", &Settings::server},
    {"--room-server", "[PORT]", "let players meet here, and run no game; ADDRESS:PORT is open only to that network",
     &Settings::roomServerPlace, nullptr, &Settings::roomServer},
    {"--help", nullptr, "show this", nullptr, nullptr, &Settings::help},
};

// The name must match exactly. Those passed on the way are collected, so that the error can list
// all of them.
DamageSource BossNamed(const std::string& name) {
    std::vector<std::string> known;
    for (const DamageSource boss : AllBosses()) {
        if (NameOf(boss) == name) return boss;
        known.push_back(NameOf(boss));
    }
    throw NoSuch("boss", name, known);
}

// Without --mode this returns nothing, which is different from choosing Easy: the checks of modes
// are then skipped, and the game's own mode isn't touched.
std::optional<GameData::GameMode> ModeNamed(const std::string& name) {
    if (name.empty()) return {};
    std::vector<std::string> known;
    // Counts through the enum, so its values must run from 0 without a gap, and RhythmBased must
    // stay the last one.
    for (int mode = 0; mode <= int(GameData::GameMode::RhythmBased); ++mode) {
        if (NameOf(GameData::GameMode(mode)) == name) return GameData::GameMode(mode);
        known.push_back(NameOf(GameData::GameMode(mode)));
    }
    throw NoSuch("mode", name, known);
}

// The first refusal throws, so the order of the calls decides which reason the user reads when
// several things are wrong.
void RefuseIf(bool isWrong, const std::string& reason) {
    if (isWrong) throw GameError(reason);
}

// Some options say more about another one, and mean nothing without it.
void RefuseIncompleteOptions(const Settings& settings) {
    // A number counts as given when it isn't 0. That works because ReadNumber refuses 0.
    const bool isAboutSelfPlay = settings.pages || settings.book || settings.page || settings.mortal ||
                                 settings.hasty || settings.saveAfter || settings.interruptions || settings.isForTwo;
    // A single --room has no mode to choose, not even with --self-play.
    const bool hasModeToChoose = settings.room.empty() && (settings.HasBoss() || settings.selfPlay);
    RefuseIf(
        isAboutSelfPlay && !settings.selfPlay,
        "--pages, --book, --page, --for-two, --mortal, --hasty, --save-after and --interrupt go with --self-play.");
    RefuseIf(settings.mode && !hasModeToChoose, "--mode goes with --boss, or with a run of --self-play.");
    RefuseIf(settings.speed && !settings.PlaysTogether(), "--speed goes with --self-play online.");
    RefuseIf(settings.kickAfter && !(settings.selfPlay && settings.host), "--kick-after goes with --self-play --host.");
}

// Refuses options that don't go together, and says which to leave out.
void RefuseContradictions(const Settings& settings) {
    const bool isRoom = !settings.room.empty(), isBoss = settings.HasBoss();
    // Only the name tells a practice room, as in W01_PracticeRoom_Pit, so such scenes must keep
    // that word.
    const bool isPractice = settings.room.find("Practice") != std::string::npos;
    const bool isOnline = settings.host || settings.join;
    RefuseIf(settings.host && settings.join, "A game can be hosted or joined, but not both.");
    RefuseIf(isRoom && isBoss, "Each boss has a room of his own: leave out --room or --boss.");
    // This holds for what the user typed. Complete() later sets a book or a room for a boss by
    // itself.
    RefuseIf((isRoom || isBoss) && (settings.book || settings.page),
             "--room and --boss say where the game begins: leave out --book and --page.");
    RefuseIf(isOnline && isRoom, "An online game doesn't begin in a --room.");
    RefuseIf(isOnline && isBoss && !settings.selfPlay, "Only with --self-play does an online game lead to a --boss.");
    RefuseIf(isOnline && settings.isForTwo, "--for-two is for one device: leave out --host and --join.");
    RefuseIf(settings.join && settings.saveAfter,
             "An online game is saved by its host: --save-after doesn't go with --join.");
    RefuseIf(isRoom && settings.saveAfter, "--save-after doesn't go with --room: a single room isn't saved.");
    RefuseIf(isPractice && (settings.pages || settings.interruptions),
             "No page follows a practice room: leave out --pages and --interrupt.");
}

// Options count comics and pages from 1.
void RefuseMissingPage(const Settings& settings, int book) {
    // The game counts books and pages from 0 and the options from 1, hence each + 1. The epilogue
    // has a single page, so --page 2 is refused there. Options that weren't given are 0 and pass.
    constexpr int kLastBook = kEpilogue + 1;
    const int lastPage = book == kLastBook ? 1 : kMainBossPage + 1;
    RefuseIf(settings.book > kLastBook, Join("There are only ", kLastBook, " comics."));
    RefuseIf(settings.page > lastPage, Join("That comic ends with page ", lastPage, "."));
}

// Not every mode has the epilogue, or lets two play.
void RefuseUnsuitedMode(const Settings& settings, int book) {
    if (!settings.mode) return;
    const bool isSingleComic = GameData::IsSingleComicMode(*settings.mode);
    const bool isOnline = settings.host || settings.join;
    // The book may also come from --boss, so a boss of the epilogue is refused in these modes as
    // well.
    RefuseIf(isSingleComic && book == kEpilogue + 1, Join(settings.modeName, " has no epilogue."));
    RefuseIf(isSingleComic && isOnline, Join(settings.modeName, " isn't played online."));
    RefuseIf(settings.isForTwo && !GameData::IsModeAvailableInCoOp(*settings.mode),
             Join(settings.modeName, " is for one hero."));
}

// Throws when the options don't make sense together.
void Check(const Settings& settings) {
    RefuseIncompleteOptions(settings);
    RefuseContradictions(settings);
    // A boss brings his own book, as --book can't be given with him. Without either this is 0,
    // which is treated like an ordinary comic.
    const int book = settings.HasBoss() ? DamageInfo::BookOfBoss(settings.boss) + 1 : settings.book;
    RefuseMissingPage(settings, book);
    RefuseUnsuitedMode(settings, book);
}

// Fills in what follows from the options that were given. They must have been checked before: it also sets some that
// may not be given together.
void Complete(Settings& settings) {
    // A boss played alone gets a room, in which the fight is started directly. Online the room
    // stays empty and the book is set instead, so that the title opens and a run leads to him.
    if (settings.HasBoss() && settings.PlaysTogether())
        settings.book = DamageInfo::BookOfBoss(settings.boss) + 1; // two begin a run, and go to him
    else if (settings.HasBoss())
        settings.room = QuickStart::kQuickestRoom;
    // Interruptions need a run that goes on through pages: without --pages this makes it 1, while
    // --pages 3 stays 3.
    if (settings.interruptions) settings.pages = std::max(1, settings.pages);
    // A failure must say how it is repeated.
    if (settings.selfPlay && !settings.seed) settings.seed = int(std::random_device()() % 1000000) + 1;
}
}

void PrintHelp() {
    std::puts("Torvex, a comic book that you play.\n");
    // Name and value share a column of 26 characters. The longest, "--describe-classes FILE", has
    // 23; one beyond 26 would push its help text out of line.
    for (const Option& option : kOptions)
        std::printf("  %-26s %s\n", Join(option.name, " ", option.value ? option.value : "").c_str(), option.help);
    std::puts(
        "\nWithout a display the game runs only with --script, --self-play, --frames or --picture, as fast as it can.");
}

// Also used for rooms in main.cpp. The caller throws it, so that the compiler sees where a search
// ends.
GameError NoSuch(const char* kind, const std::string& name, const std::vector<std::string>& known) {
    std::string text = Join("There is no ", kind, " ", name, ". These exist:");
    for (const std::string& each : known) text += " " + each;
    return GameError(text);
}

// The whole word must match: "--seed 5" is understood, but "--seed=5" is an unknown option.
static const Option& OptionNamed(const std::string& word) {
    for (const Option& option : kOptions)
        if (word == option.name) return option;
    throw GameError(Join("Unknown option ", word, ". See --help."));
}

static int ReadNumber(const Option& option, const std::string& value) {
    int number = 0;
    const char* valueEnd = value.data() + value.size();
    const auto [end, error] = std::from_chars(value.data(), valueEnd, number);
    // from_chars stops at the first character that doesn't fit, so "12x" gives 12 with the end
    // before the x, and is refused. Empty text and numbers too large for an int come back as
    // errors.
    const bool isNumber = error == std::errc() && end == valueEnd;
    if (!isNumber || number <= 0) throw GameError(Join(option.name, " needs a whole number above 0, not ", value));
    return number;
}

static void SetValue(Settings& settings, const Option& option, const std::string& value) {
    if (option.text) settings.*option.text = value;
    if (option.number) settings.*option.number = ReadNumber(option, value);
}

// Each word is an option, or the value of the one before it.
static Settings ReadOptions(const std::vector<std::string>& words) {
    Settings settings;
    for (size_t i = 0; i < words.size(); ++i) {
        const Option& option = OptionNamed(words[i]);
        if (option.flag) settings.*option.flag = true;

        // A word that begins with two dashes is taken for the next option, never for a value. "-5"
        // does count as a value, and is then refused by ReadNumber.
        const bool hasValue = i + 1 < words.size() && !words[i + 1].starts_with("--");
        const bool needsValue = option.value && !option.flag; // that of a flag may be left out
        if (needsValue && !hasValue) throw GameError(Join(option.name, " needs a value: ", option.value));
        // A word behind an option that takes no value is left for the next round: in "--host 5"
        // the 5 is reported as an unknown option.
        if (!option.value || !hasValue) continue;
        // Steps over the value, so that it isn't read as an option. When an option comes twice,
        // its last value stays.
        ++i;
        SetValue(settings, option, words[i]);
    }
    return settings;
}

// The names are looked up before Check(), which asks for the boss and the mode themselves.
// Everything is checked even when --help is among the words, so a mistake beside it is reported
// instead of the help.
Settings ReadCommandLine(const std::vector<std::string>& words) {
    Settings settings = ReadOptions(words);
    if (!settings.bossName.empty()) settings.boss = BossNamed(settings.bossName);
    settings.mode = ModeNamed(settings.modeName);
    Check(settings);
    Complete(settings);
    return settings;
}
