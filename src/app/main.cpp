#include "devtools/self_player.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/input/play_script.h"
#include "engine/log.h"
#include "engine/net/network.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"

#include <SDL.h>

#include <charconv>
#include <cstdio>
#include <cstdlib>

namespace {
struct Settings {
    std::string room, script, picture, saves, classes, server;
    int seed = 0, frames = 0, framesPerSecond = 0;
    bool help = false, roomServer = false, selfPlay = false;

    bool IsMeasured() const { return !script.empty() || !picture.empty() || frames > 0 || selfPlay; }
};

struct Option {
    const char* name;
    const char* value; // what it takes, if anything
    const char* help;
    std::string Settings::*text = nullptr;
    int Settings::*number = nullptr;
    bool Settings::*flag = nullptr;
};
constexpr Option kOptions[] = {
    {"--room", "NAME", "start in this scene", &Settings::room},
    {"--script", "FILE", "play from a text, see src/engine/input/play_script.h", &Settings::script},
    {"--self-play", nullptr, "let the game fight through that room; an error in the log fails", nullptr, nullptr,
     &Settings::selfPlay},
    {"--frames", "N", "end after so many frames", nullptr, &Settings::frames},
    {"--fps", "N", "count every frame as 1/N s, however long it takes", nullptr, &Settings::framesPerSecond},
    {"--picture", "FILE", "save the last frame as PNG", &Settings::picture},
    {"--seed", "N", "repeat the chances of another run", nullptr, &Settings::seed},
    {"--saves", "FOLDER", "keep the player's progress there", &Settings::saves},
    {"--describe-classes", "FILE", "write down all classes for the content builder", &Settings::classes},
    {"--server", "HOST", "the machine whose room server players meet on; this one without it", &Settings::server},
    {"--room-server", nullptr, "run that room server instead of the game", nullptr, nullptr, &Settings::roomServer},
    {"--help", nullptr, "show this", nullptr, nullptr, &Settings::help},
};

void PrintHelp() {
    std::puts("Torvex, a comic book that you play.\n");
    for (const Option& option : kOptions)
        std::printf("  %-26s %s\n", Join(option.name, " ", option.value ? option.value : "").c_str(), option.help);
    std::puts(
        "\nWithout a display the game runs only with --script, --self-play, --frames or --picture, as fast as it can.");
}

Settings Read(const std::vector<std::string>& words) {
    Settings settings;
    for (size_t i = 0; i < words.size(); ++i) {
        const Option* option = std::find_if(std::begin(kOptions), std::end(kOptions),
                                            [&](const Option& known) { return words[i] == known.name; });
        if (option == std::end(kOptions)) throw GameError(Join("Unknown option ", words[i], ". See --help."));
        if (!option->value) {
            settings.*option->flag = true;
            continue;
        }
        if (++i == words.size()) throw GameError(Join(option->name, " needs a value: ", option->value));
        const std::string& value = words[i];
        if (option->text) settings.*option->text = value;
        if (!option->number) continue;
        auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), settings.*option->number);
        if (error != std::errc() || end != value.data() + value.size() || settings.*option->number <= 0)
            throw GameError(Join(option->name, " needs a whole number above 0, not ", value));
    }
    if (settings.selfPlay && settings.room.empty()) throw GameError("--self-play needs a --room to fight in.");
    return settings;
}

// The content builder asks for this. An unchanged answer leaves the file alone, so that nothing is built again.
int DescribeClasses(const std::string& path) {
    const std::string classes = ClassInfo::DescribeAll();
    return ReadFile(path) == classes || WriteFile(path, classes) ? 0 : 1;
}

bool HasDisplay() {
    setenv("XDG_RUNTIME_DIR", "/tmp", 0); // without it the search for a display ends in a complaint
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    std::string driver = SDL_GetCurrentVideoDriver();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return driver != "offscreen" && driver != "dummy"; // what is taken when there is nothing better
}

std::string SaveFolder() {
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data == '/') return Join(data, "/torvex");
    const char* home = std::getenv("HOME");
    return Join(home ? home : ".", "/.local/share/torvex");
}

std::string ContentFolder() {
    char* beside = SDL_GetBasePath();
    std::string folder = Join(beside ? beside : "", "content");
    SDL_free(beside);
    return folder;
}

struct RunningEngine {
    explicit RunningEngine(const EngineOptions& options) { Engine::Start(options); }
    ~RunningEngine() { Engine::Stop(); }
};

struct ErrorCount {
    int errors = 0;
    ErrorCount() {
        ListenToLog([this](LogLevel level, const std::string&) { errors += level == LogLevel::Error; });
    }
    ~ErrorCount() { StopListeningToLog(); }
};

// A script may go with it, to take pictures.
void PlayItself(PlayScript& script, float frameTime) {
    constexpr double kLongest = 300; // seconds of the game's time
    ErrorCount log;
    SelfPlayer player;
    Engine::Run(
        [&] {
            script.Play(Time::Now());
            player.Play();
            return !player.HasWon() && Time::Now() < kLongest;
        },
        frameTime);
    Log(player.Report());
    if (log.errors > 0 || !player.HasWon())
        throw GameError(Join("The game failed to play itself; errors: ", log.errors));
}

void Play(const Settings& settings, bool window) {
    PlayScript script;
    if (!settings.script.empty()) {
        std::optional<std::string> text = ReadFile(settings.script);
        if (!text) throw GameError(Join("Can't read ", settings.script));
        script = PlayScript(*text, settings.script);
    }
    if (!settings.room.empty()) {
        // The game opens the bundles of its worlds on the way there, which is left out here.
        if (!Bundles::Has("scene", settings.room)) Bundles::OpenFolder(folders::Content() + "/AssetBundles");
        Scenes::Load(settings.room);
    } else if (!Scenes::BuildList().empty()) {
        Scenes::Load(0);
    }

    // A picture alone shows the game after its first second.
    int frames = settings.frames ? settings.frames : !settings.picture.empty() && settings.script.empty() ? 60 : 0;
    int fps = settings.framesPerSecond ? settings.framesPerSecond : window ? 0 : 60;
    const float frameTime = fps ? 1 / float(fps) : 0;
    const auto goesOn = [&] {
        // Asked first, so that there is a frame in which the last line takes effect.
        bool isOver = frames ? Time::Frame() >= frames : settings.IsMeasured() && script.IsOver() && !window;
        script.Play(Time::Now());
        return !isOver;
    };
    if (settings.selfPlay)
        PlayItself(script, frameTime);
    else
        Engine::Run(goesOn, frameTime);
    if (!settings.picture.empty()) Engine::SavePicture(settings.picture);
}
}

int main(int count, char** words) {
    try {
        const Settings settings = Read({words + 1, words + count});
        if (settings.help) return PrintHelp(), 0;
        if (!settings.classes.empty()) return DescribeClasses(settings.classes);
        if (settings.roomServer) return RunRoomServer();
        if (!settings.server.empty()) Network::SetServer(settings.server);
        const bool window = HasDisplay();
        if (!window && !settings.IsMeasured())
            throw GameError("There is no display to play on. See --help for what works without one.");
        RunningEngine engine({.contentFolder = ContentFolder(),
                              .saveFolder = settings.saves.empty() ? SaveFolder() : settings.saves,
                              .window = window,
                              .seed = uint64_t(settings.seed)});
        Play(settings, window);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
