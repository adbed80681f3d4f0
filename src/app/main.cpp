#include "app/command_line.h"
#include "coop/lobby/lobbies_list_panel.h"
#include "core/profile/game_data.h"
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

#include <SDL.h>

#include <chrono>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {
constexpr int kFramesPerSecond = 60; // where no window sets the pace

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

// Nothing can be played without this file, while a damaged picture or sound elsewhere is only missed.
void ExpectCoreContent() {
    static const std::string path = folders::Content() + "/core.bundle";
    if (Bundles::IsUsable(path)) return;
    throw GameError(Texts::InSystemLanguage(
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
    SelfPlayer player({.pages = settings.pages,
                       .book = std::max(1, settings.book),
                       .page = settings.page,
                       .isMortal = settings.mortal,
                       .isHasty = settings.hasty,
                       .staysInRoom = !settings.room.empty() && !settings.pages,
                       .saveAfter = settings.saveAfter,
                       .isForTwo = settings.isForTwo,
                       .mode = settings.mode,
                       .interruptions = settings.interruptions,
                       .isOnline = settings.PlaysTogether(),
                       .awaitsFriend = settings.host,
                       .kickAfter = settings.kickAfter,
                       .boss = settings.PlaysTogether() ? settings.boss : DamageSource::NotSet});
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
    Tutorial::isLeftOut = settings.book || settings.HasBoss() || !settings.room.empty();
    if (!settings.room.empty())
        BeginIn(settings.room);
    else if (!Scenes::BuildList().empty())
        Scenes::Load(0);

    if (settings.HasBoss() && !settings.PlaysTogether()) {
        for (int frame = 0; frame < 2; ++frame) Engine::Frame(0); // the managers come with the first room
        GameData::GameMode& mode = GameData::FindInstance()->gameMode;
        mode = settings.mode.value_or(mode);
        QuickStart::BossFight(settings.boss);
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
        const Settings settings = ReadCommandLine({words + 1, words + count});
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
        const bool isForPractice = !settings.room.empty() || settings.HasBoss(); // which must not cost a stored run
        if (isForPractice || (settings.IsMeasured() && settings.saves.empty())) scratch.emplace();
        const std::string saves = scratch                  ? scratch->path
                                  : settings.saves.empty() ? UserDataFolder() + "/torvex"
                                                           : settings.saves;
        umask(S_IRWXG | S_IRWXO); // for the player alone: a profile holds the key by which room servers know him
        if (!LockFolder(saves))
            throw GameError(Texts::InSystemLanguage(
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
