#include "common/current.h"
#include "coop/lobby/lobbies_list_panel.h"
#include "core/settings/screen_settings.h"
#include "core/start/build_version.h"
#include "devtools/quick_start.h"
#include "devtools/self_play/self_player.h"
#include "enemies/spiders/spider_paths.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/data/save_folder.h"
#include "engine/data/texts.h"
#include "engine/engine.h"
#include "engine/input/play_script.h"
#include "engine/log.h"
#include "engine/net/network.h"
#include "engine/render/sprite.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "progression/tutorial.h"
#include "world/generator/boss_lists.h"

#include <SDL.h>

#include <charconv>
#include <chrono>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <thread>

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {
constexpr int kFramesPerSecond = 60; // where no window sets the pace

struct Settings {
    std::string room, boss, script, picture, saves, classes, server, roomServerPlace, mode;
    int seed = 0, frames = 0, pages = 0, book = 0, page = 0, saveAfter = 0, kickAfter = 0, speed = 0, interruptions = 0;
    bool help = false, roomServer = false, selfPlay = false, mortal = false, hasty = false, developer = false,
         spiderPaths = false;
    bool host = false, join = false, isForTwo = false;

    bool PlaysTogether() const { return selfPlay && (host || join); }
    bool IsMeasured() const { return !script.empty() || !picture.empty() || frames > 0 || selfPlay; }
};

struct Option {
    const char* name;
    const char* value; // what it takes, if anything; an option with a flag does without it, too
    const char* help;
    std::string Settings::*text = nullptr;
    int Settings::*number = nullptr;
    bool Settings::*flag = nullptr;
};
constexpr Option kOptions[] = {
    {"--room", "NAME", "start in this scene, with a new profile", &Settings::room},
    {"--boss", "NAME", "start that fight, with a new profile and what a hero usually has by then", &Settings::boss},
    {"--mode", "NAME", "  ... in that mode, Easy (as without it) to RhythmBased; goes with --self-play, too",
     &Settings::mode},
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
    {"--join", nullptr, "join the first online game that there is", nullptr, nullptr, &Settings::join},
    {"--server", "HOST[:PORT]", "the machine on which players meet; this one without it", &Settings::server},
    {"--room-server", "[PORT]", "let players meet here, and run no game; ADDRESS:PORT is open only to that network",
     &Settings::roomServerPlace, nullptr, &Settings::roomServer},
    {"--help", nullptr, "show this", nullptr, nullptr, &Settings::help},
};

void PrintHelp() {
    std::puts("Torvex, a comic book that you play.\n");
    for (const Option& option : kOptions)
        std::printf("  %-26s %s\n", Join(option.name, " ", option.value ? option.value : "").c_str(), option.help);
    std::puts(
        "\nWithout a display the game runs only with --script, --self-play, --frames or --picture, as fast as it can.");
}

GameError NoSuch(const char* kind, const std::string& name, const std::vector<std::string>& known) {
    std::string text = Join("There is no ", kind, " ", name, ". These exist:");
    for (const std::string& each : known) text += " " + each;
    return GameError(text);
}

DamageSource BossNamed(const std::string& name) {
    std::vector<std::string> known;
    for (const DamageSource boss : AllBosses()) {
        if (NameOf(boss) == name) return boss;
        known.push_back(NameOf(boss));
    }
    throw NoSuch("boss", name, known);
}

std::optional<GameData::GameMode> ModeNamed(const std::string& name) {
    if (name.empty()) return {};
    std::vector<std::string> known;
    for (int mode = 0; mode <= int(GameData::GameMode::RhythmBased); ++mode) {
        if (NameOf(GameData::GameMode(mode)) == name) return GameData::GameMode(mode);
        known.push_back(NameOf(GameData::GameMode(mode)));
    }
    throw NoSuch("mode", name, known);
}

// Throws when options don't go together.
void Check(const Settings& settings) {
    const bool isRoom = !settings.room.empty(), isBoss = !settings.boss.empty();
    const bool isPractice = settings.room.find("Practice") != std::string::npos;
    const bool isOnline = settings.host || settings.join;
    const bool isAboutSelfPlay = settings.pages || settings.book || settings.page || settings.mortal ||
                                 settings.hasty || settings.saveAfter || settings.interruptions || settings.isForTwo;
    const int book = isBoss ? DamageInfo::BookOfBoss(BossNamed(settings.boss)) + 1 : settings.book;
    const int pages = book == kEpilogue + 1 ? 1 : kMainBossPage + 1;
    const std::optional<GameData::GameMode> mode = ModeNamed(settings.mode);
    const bool isSingleComic = mode && GameData::IsSingleComicMode(*mode);
    const struct {
        bool isBroken;
        std::string reason;
    } rules[] = {
        {isAboutSelfPlay && !settings.selfPlay,
         "--pages, --book, --page, --for-two, --mortal, --hasty, --save-after and --interrupt go with --self-play."},
        {mode && (isRoom || !(isBoss || settings.selfPlay)), "--mode goes with --boss, or with a run of --self-play."},
        {settings.speed && !settings.PlaysTogether(), "--speed goes with --self-play online."},
        {settings.kickAfter && !(settings.selfPlay && settings.host), "--kick-after goes with --self-play --host."},
        {settings.host && settings.join, "A game can be hosted or joined, but not both."},
        {isRoom && isBoss, "Each boss has a room of his own: leave out --room or --boss."},
        {(isRoom || isBoss) && (settings.book || settings.page),
         "--room and --boss say where the game begins: leave out --book and --page."},
        {isOnline && isRoom, "An online game doesn't begin in a --room."},
        {isOnline && isBoss && !settings.selfPlay, "Only with --self-play does an online game lead to a --boss."},
        {isOnline && settings.isForTwo, "--for-two is for one device: leave out --host and --join."},
        {settings.join && settings.saveAfter,
         "An online game is saved by its host: --save-after doesn't go with --join."},
        {isRoom && settings.saveAfter, "--save-after doesn't go with --room: a single room isn't saved."},
        {isPractice && (settings.pages || settings.interruptions),
         "No page follows a practice room: leave out --pages and --interrupt."},
        {settings.book > kEpilogue + 1, Join("There are only ", kEpilogue + 1, " books.")},
        {settings.page > pages, Join("That book ends with page ", pages, ".")},
        {isSingleComic && book == kEpilogue + 1, Join(settings.mode, " has no epilogue.")},
        {isSingleComic && isOnline, Join(settings.mode, " isn't played online.")},
        {mode && settings.isForTwo && !GameData::IsModeAvailableInCoOp(*mode),
         Join(settings.mode, " is for one hero.")},
    };
    for (const auto& rule : rules)
        if (rule.isBroken) throw GameError(rule.reason);
}

// Fills in what follows from the options that were given.
void Complete(Settings& settings) {
    if (!settings.boss.empty()) {
        const DamageSource boss = BossNamed(settings.boss);
        if (settings.PlaysTogether())
            settings.book = DamageInfo::BookOfBoss(boss) + 1; // two begin a run, and go to him
        else
            settings.room = QuickStart::kQuickestRoom;
    }
    if (settings.interruptions) settings.pages = std::max(1, settings.pages);
    // A failure must say how it is repeated.
    if (settings.selfPlay && !settings.seed) settings.seed = int(std::random_device()() % 1000000) + 1;
}

Settings Read(const std::vector<std::string>& words) {
    Settings settings;
    for (size_t i = 0; i < words.size(); ++i) {
        const Option* option = std::find_if(std::begin(kOptions), std::end(kOptions),
                                            [&](const Option& known) { return words[i] == known.name; });
        if (option == std::end(kOptions)) throw GameError(Join("Unknown option ", words[i], ". See --help."));
        if (option->flag) settings.*option->flag = true;
        const bool hasValue = i + 1 < words.size() && !words[i + 1].starts_with("--");
        if (!option->value || (option->flag && !hasValue)) continue;
        if (!hasValue) throw GameError(Join(option->name, " needs a value: ", option->value));
        const std::string& value = words[++i];
        if (option->text) settings.*option->text = value;
        if (!option->number) continue;
        auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), settings.*option->number);
        if (error != std::errc() || end != value.data() + value.size() || settings.*option->number <= 0)
            throw GameError(Join(option->name, " needs a whole number above 0, not ", value));
    }
    Check(settings);
    Complete(settings);
    return settings;
}

// The content builder asks for this. An unchanged answer leaves the file alone, so that nothing is built again.
int DescribeClasses(const std::string& path) {
    const std::string classes = ClassInfo::DescribeAll();
    return ReadFile(path) == classes || WriteFile(path, classes) ? 0 : 1;
}

int RunServer(const std::string& place) {
    if (place.empty()) return RunRoomServer();
    const auto [address, port] = Network::ReadPlace(place.find(':') == place.npos ? ":" + place : place);
    return RunRoomServer(port, address);
}

bool HasDisplay() {
    // Without this folder the search for a display ends in a complaint, and with a wrong one that for a sound server.
    const bool hasFolder = std::getenv("XDG_RUNTIME_DIR");
    if (!hasFolder) setenv("XDG_RUNTIME_DIR", "/tmp", 1);
    const bool isReady = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    const std::string driver = isReady ? SDL_GetCurrentVideoDriver() : "dummy";
    if (isReady) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    if (!hasFolder) unsetenv("XDG_RUNTIME_DIR");
    return driver != "offscreen" && driver != "dummy"; // what is taken when there is nothing better
}

std::string ProgramFolder() {
    char* beside = SDL_GetBasePath();
    std::string folder = beside ? beside : "";
    SDL_free(beside);
    return folder;
}

// For what is said before the game has its texts.
std::string InPlayersLanguage(std::string english, std::string german) {
    return Texts::SystemLanguage().starts_with("de") ? german : english;
}

// Nothing can be played without this file, while a damaged picture or sound elsewhere is only missed.
void ExpectCoreContent() {
    static const std::string path = folders::Content() + "/core.bundle";
    if (Bundles::IsUsable(path)) return;
    throw GameError(InPlayersLanguage(
        Join("Torvex can't run, because this file is missing or damaged:\n", path,
             "\nInstall Torvex again or, if you built it, delete that file and run ./play. Your progress is safe."),
        Join("Torvex kann nicht starten, weil diese Datei fehlt oder beschädigt ist:\n", path,
             "\nInstalliere Torvex neu oder lösche, wenn du es selbst gebaut hast, die Datei und starte ./play. "
             "Dein Spielstand ist sicher.")));
}

struct RunningEngine {
    explicit RunningEngine(const EngineOptions& options) { Engine::Start(options); }
    ~RunningEngine() { Engine::Stop(); }
};

// Practice with --room or --boss begins with a new profile here, and so do measured runs without --saves. Both leave
// the player's own alone.
struct ScratchFolder {
    std::string path = std::filesystem::temp_directory_path() / "torvex-XXXXXX";
    ScratchFolder() {
        if (!mkdtemp(path.data())) throw GameError(Join("Can't make the folder ", path));
    }
    ~ScratchFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
};

struct FirstError {
    std::string text;
    FirstError() {
        ListenToLog([this](LogLevel level, const std::string& line) {
            if (level == LogLevel::Error && text.empty()) text = line;
        });
    }
    ~FirstError() { StopListeningToLog(); }
};

// The game of another player doesn't wait for one that runs as fast as it can. A frame that comes late is made up for.
void KeepPace(const Settings& settings) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds kMostLate{200};
    if ((!settings.host && !settings.join) || !settings.IsMeasured()) return;
    static Clock::time_point next = Clock::now();
    const std::chrono::microseconds frame(1'000'000 / kFramesPerSecond / std::max(1, settings.speed));
    next = std::max(next + frame, Clock::now() - kMostLate);
    std::this_thread::sleep_until(next);
}

void EndSoon(int) {
    constexpr unsigned kLongest = 10; // seconds
    Engine::Quit();
    alarm(kLongest);
}

// When the display goes, as at a logout, its driver may never come back from a frame, and the next program would find
// the progress locked. So a thread waits for the end of the connection.
void WatchDisplay() {
    constexpr int kSockets = 256;
    for (int socket = 0; socket < kSockets; ++socket) {
        sockaddr_un server{};
        socklen_t size = sizeof server;
        if (getpeername(socket, reinterpret_cast<sockaddr*>(&server), &size) != 0 || server.sun_family != AF_UNIX ||
            std::string_view(server.sun_path, sizeof server.sun_path).find("X11-unix") == std::string_view::npos)
            continue;
        return std::thread([socket] {
                   pollfd connection{socket, 0, 0};
                   while (poll(&connection, 1, -1) < 0) {
                   }
                   EndSoon(SIGTERM);
               })
            .detach();
    }
}

// Lets the game play itself. A script may go with it, to take pictures.
void PlayItself(const Settings& settings, PlayScript& script, float frameTime, const FirstError& error) {
    SelfPlayer player(
        {.pages = settings.pages,
         .book = std::max(1, settings.book),
         .page = settings.page,
         .isMortal = settings.mortal,
         .isHasty = settings.hasty,
         .staysInRoom = !settings.room.empty() && !settings.pages,
         .saveAfter = settings.saveAfter,
         .isForTwo = settings.isForTwo,
         .mode = ModeNamed(settings.mode),
         .interruptions = settings.interruptions,
         .isOnline = settings.PlaysTogether(),
         .awaitsFriend = settings.host,
         .kickAfter = settings.kickAfter,
         .boss = settings.PlaysTogether() && !settings.boss.empty() ? BossNamed(settings.boss) : DamageSource::NotSet});
    Engine::Run(
        [&] {
            KeepPace(settings);
            script.Play(Time::Now());
            player.Play();
            if (!error.text.empty()) player.Fail("an error was logged: " + error.text);
            return !player.IsOver() && (!settings.frames || Time::Frame() < settings.frames);
        },
        frameTime);
    if (!player.IsOver()) Log("Closed", player.Describe());
    if (player.Failure().empty()) return;
    std::string picture = settings.picture;
    if (picture.empty())
        picture = std::filesystem::temp_directory_path() / Join("torvex_self_play_", settings.seed, ".png");
    Engine::SavePicture(picture);
    throw GameError(Join("The game failed to play itself with --seed ", settings.seed, " in frame ", Time::Frame(),
                         ": ", player.Failure(), "\n  picture: ", picture));
}

void BeginIn(const std::string& room) {
    // The game opens the bundles of its worlds on the way there, which is left out here.
    if (!Bundles::Has("scene", room)) Bundles::OpenFolder(folders::Content() + "/AssetBundles");
    if (!Bundles::Has("scene", room)) throw NoSuch("room", room, Bundles::Names("scene"));
    Scenes::Load(room);
    // No title was there to read the pictures behind. Whatever is seen before they are ready is read at once, or the
    // room and the HUD would come in piece by piece.
    for (const char* shared : {"core", "playeratlas/", "spriteatlasbundle/"}) Atlases::Load(shared);
    Atlases::SetPatient(true);
}

void Play(const Settings& settings, bool window) {
    ExpectCoreContent();
    std::optional<FirstError> error;
    if (settings.selfPlay) error.emplace();
    PlayScript script;
    if (!settings.script.empty()) {
        std::optional<std::string> text = ReadFile(settings.script);
        if (!text) throw GameError(Join("Can't read ", settings.script));
        script = PlayScript(*text, settings.script);
    }
    Tutorial::isLeftOut = settings.book || !settings.boss.empty() || !settings.room.empty();
    if (!settings.room.empty())
        BeginIn(settings.room);
    else if (!Scenes::BuildList().empty())
        Scenes::Load(0);

    if (!settings.boss.empty() && !settings.PlaysTogether()) {
        for (int frame = 0; frame < 2; ++frame) Engine::Frame(0); // the managers come with the first room
        GameData::GameMode& mode = GameData::FindInstance()->gameMode;
        mode = ModeNamed(settings.mode).value_or(mode);
        QuickStart::BossFight(BossNamed(settings.boss));
    }

    int frames = settings.frames;
    const bool wantsOnlyPicture = !settings.picture.empty() && settings.script.empty();
    if (!frames && wantsOnlyPicture) frames = 60; // it shows the game after its first second
    const float frameTime = window ? 0 : 1.f / kFramesPerSecond;
    const auto goesOn = [&] {
        KeepPace(settings);
        ExpectCoreContent();
        // The script is asked first, so that there is a frame in which its last line takes effect.
        bool isOver = frames ? Time::Frame() >= frames : settings.IsMeasured() && script.IsOver() && !window;
        script.Play(Time::Now());
        return !isOver;
    };
    if (settings.selfPlay)
        PlayItself(settings, script, frameTime, *error);
    else
        Engine::Run(goesOn, frameTime);
    ExpectCoreContent(); // the game quits by itself when its first scenes fail
    if (!settings.picture.empty() && !Renderer::SavePicture(settings.picture))
        throw GameError(Join("The picture ", settings.picture, " wasn't saved."));
}
}

int main(int count, char** words) {
    bool isWatched = false; // by a player, who may have no terminal
    try {
        const Settings settings = Read({words + 1, words + count});
        if (settings.help) return PrintHelp(), 0;
        if (!settings.classes.empty()) return DescribeClasses(settings.classes);
        if (settings.roomServer) return RunServer(settings.roomServerPlace);
        if (!settings.server.empty()) Network::SetServer(settings.server);
        LobbiesListPanel::bringsRoomServer = settings.server.empty();
        LobbiesListPanel::sessionHandle = settings.host ? "host" : settings.join ? "join" : "";
        const bool window = HasDisplay();
        if (!window && !settings.IsMeasured())
            throw GameError("There is no display to play on. See --help for what works without one.");
        isWatched = window && !settings.IsMeasured();
        BuildVersion::runsInEditor = settings.developer;
        SpiderPaths::showsDebugLines = settings.spiderPaths;
        std::optional<ScratchFolder> scratch;
        const bool isForPractice = !settings.room.empty() || !settings.boss.empty(); // which must not cost a stored run
        if (isForPractice || (settings.IsMeasured() && settings.saves.empty())) scratch.emplace();
        const std::string saves = scratch                  ? scratch->path
                                  : settings.saves.empty() ? UserDataFolder() + "/torvex"
                                                           : settings.saves;
        umask(S_IRWXG | S_IRWXO); // for the player alone: a profile holds the key by which room servers know him
        if (!LockFolder(saves))
            throw GameError(InPlayersLanguage(
                Join("Torvex is already running with the progress in ", saves,
                     ".\nClose it first, or start this one with --saves and another folder."),
                Join("Torvex läuft schon, mit dem Spielstand in ", saves,
                     ".\nBeende es zuerst, oder starte dieses mit --saves und einem anderen Ordner.")));
        RunningEngine engine({.contentFolder = ProgramFolder() + "content",
                              .saveFolder = saves,
                              .window = window,
                              .seed = uint64_t(settings.seed)});
        for (const int end : {SIGTERM, SIGHUP}) std::signal(end, EndSoon); // the second when its terminal closes
        WatchDisplay();
        ScreenSettings::SizeFirstWindow();
        Play(settings, window);
        return 0;
    } catch (const std::exception& error) {
        std::fflush(stdout); // the reason comes last
        std::fprintf(stderr, "%s\n", error.what());
        // The box knows no umlauts in a language that the system names but doesn't have.
        if (!std::setlocale(LC_ALL, "")) setenv("LC_ALL", "C.UTF-8", 1);
        if (isWatched) SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Torvex", error.what(), nullptr);
        return 1;
    }
}
