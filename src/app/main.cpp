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
constexpr int kFramesUntilManagersCome = 2;

// The content builder asks for this. An unchanged answer leaves the file alone, so that nothing is built again.
int DescribeClasses(const std::string& path) {
    const std::string classes = ClassInfo::DescribeAll();
    const bool isWritten = ReadFile(path) == classes || WriteFile(path, classes);
    if (!isWritten) throw GameError(Join("Can't write ", path));
    return 0;
}

// The place is an address with a port, or only a port, or nothing.
int RunServer(const std::string& place) {
    if (place.empty()) return RunRoomServer();
    const bool isOnlyPort = place.find(':') == place.npos;
    const auto [address, port] = Network::ReadPlace(isOnlyPort ? ":" + place : place);
    return RunRoomServer(port, address);
}

// Tries to show something, and returns by which driver that would work.
std::string FindVideoDriver() {
    const bool isReady = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    if (!isReady) return "dummy";
    const std::string driver = SDL_GetCurrentVideoDriver();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return driver;
}

// Returns whether there is a screen on which somebody can see the game.
bool HasDisplay() {
    // The search complains when this variable is missing. So it is set, but only for the search: the sound's driver
    // would complain about a wrong folder.
    const bool hasFolder = std::getenv("XDG_RUNTIME_DIR");
    if (!hasFolder) setenv("XDG_RUNTIME_DIR", "/tmp", 1);
    const std::string driver = FindVideoDriver();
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

// Called before each frame. The game of another player doesn't wait for one that runs as fast as it can, so online this
// waits until the frame is due. Frames that come late are made up for.
void KeepPace(const Settings& settings) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds kMostLate{200};
    const bool isOnline = settings.host || settings.join;
    if (!isOnline || !settings.IsMeasured()) return; // then nobody waits, or the screen sets the pace
    static Clock::time_point frameIsDue = Clock::now();
    const std::chrono::microseconds frameTime(1'000'000 / kFramesPerSecond / std::max(1, settings.speed));
    frameIsDue += frameTime;
    frameIsDue = std::max(frameIsDue, Clock::now() - kMostLate); // after a longer halt the game doesn't hurry for long
    std::this_thread::sleep_until(frameIsDue);
}

// Called when a signal asks the program to end. The game quits after its frame. If it hangs, the system kills it.
void EndSoon(int /*signal*/) {
    constexpr unsigned kSecondsUntilKilled = 10;
    Engine::Quit();
    alarm(kSecondsUntilKilled);
}

// Returns whether this is the program's connection to the X server.
bool IsDisplay(int socket) {
    sockaddr_un server{};
    socklen_t size = sizeof server;
    const bool isConnected = getpeername(socket, reinterpret_cast<sockaddr*>(&server), &size) == 0;
    if (!isConnected || server.sun_family != AF_UNIX) return false;
    const std::string_view path(server.sun_path, sizeof server.sun_path);
    return path.find("X11-unix") != path.npos;
}

void WaitForEndOf(int socket) {
    constexpr int kForEver = -1;
    pollfd connection{socket, 0, 0}; // asks for nothing, so that only the end is told
    bool hasEnded = false;
    while (!hasEnded) hasEnded = poll(&connection, 1, kForEver) > 0; // a signal interrupts it
}

// When the display goes, as at a logout, its driver may never come back from a frame, and the next program would find
// the progress locked. So a thread waits for the end of the connection, which is among the program's first ones.
void WatchDisplay() {
    constexpr int kSockets = 256;
    for (int socket = 0; socket < kSockets; ++socket) {
        if (!IsDisplay(socket)) continue;
        std::thread watch([socket] {
            WaitForEndOf(socket);
            EndSoon(SIGTERM);
        });
        watch.detach();
        return;
    }
}

SelfPlayOptions SelfPlayOptionsFrom(const Settings& settings) {
    return {.pages = settings.pages,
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
            .boss = settings.PlaysTogether() ? settings.boss : DamageSource::NotSet};
}

// Ends the program with a picture of where the game got stuck, and says how that is repeated.
[[noreturn]] void FailToPlayItself(const Settings& settings, const std::string& reason) {
    std::string picture = settings.picture;
    if (picture.empty())
        picture = std::filesystem::temp_directory_path() / Join("torvex_self_play_", settings.seed, ".png");
    Engine::SavePicture(picture);
    throw GameError(Join("The game failed to play itself with --seed ", settings.seed, " in frame ", Time::Frame(),
                         ": ", reason, "\n  picture: ", picture));
}

// Lets the game play itself. A script may go with it, to take pictures.
void PlayItself(const Settings& settings, PlayScript& script, float frameTime, const FirstError& error) {
    SelfPlayer player(SelfPlayOptionsFrom(settings));
    const auto playBeforeFrame = [&] { // returns false when the game is over
        KeepPace(settings);
        script.Play(Time::Now());
        player.Play();
        if (!error.text.empty()) player.Fail("an error was logged: " + error.text);
        const bool isTimeOver = settings.frames && Time::Frame() >= settings.frames;
        return !player.IsOver() && !isTimeOver;
    };
    Engine::Run(playBeforeFrame, frameTime);
    if (!player.IsOver()) Log("Closed", player.Describe());
    if (!player.Failure().empty()) FailToPlayItself(settings, player.Failure());
}

// Opens a room without the way through the title, which usually gets ready what a room needs.
void BeginInRoom(const std::string& room) {
    if (!Bundles::Has("scene", room)) Bundles::OpenFolder(folders::Content() + "/AssetBundles");
    if (!Bundles::Has("scene", room)) throw NoSuch("room", room, Bundles::Names("scene"));
    Scenes::Load(room);
    // Whatever is seen before its picture is ready is read at once, or the room and the HUD would come in piece by
    // piece.
    for (const char* shared : {"core", "playeratlas/", "spriteatlasbundle/"}) Atlases::Load(shared);
    Atlases::SetPatient(/*patient=*/true);
}

PlayScript ReadScript(const std::string& path) {
    if (path.empty()) return PlayScript();
    const std::optional<std::string> text = ReadFile(path);
    if (!text) throw GameError(Join("Can't read ", path));
    return PlayScript(*text, path);
}

// Opens the room that was asked for, or else the title.
void OpenFirstScene(const Settings& settings) {
    constexpr int kTitle = 0;
    if (!settings.room.empty())
        BeginInRoom(settings.room);
    else if (!Scenes::BuildList().empty())
        Scenes::Load(kTitle);
}

// Begins the fight that was asked for. It needs the game's managers, which come with the first room.
void BeginBossFight(const Settings& settings) {
    for (int frame = 0; frame < kFramesUntilManagersCome; ++frame) Engine::Frame(/*seconds=*/0);
    if (settings.mode) GameData::FindInstance()->gameMode = *settings.mode;
    QuickStart::BossFight(settings.boss);
}

// Returns after how many frames the game ends, or 0 if it has no such limit.
int FrameLimit(const Settings& settings) {
    const bool wantsOnlyPicture = !settings.picture.empty() && settings.script.empty();
    if (!settings.frames && wantsOnlyPicture) return kFramesPerSecond; // it shows the game after its first second
    return settings.frames;
}

// Runs the game until its player quits, or until its last frame. Without a window, and without a last frame, it ends
// behind the script's last line.
void PlayFrames(const Settings& settings, PlayScript& script, bool window, float frameTime) {
    const int frames = FrameLimit(settings);
    const bool endsWithScript = !frames && settings.IsMeasured() && !window;
    const auto playBeforeFrame = [&] { // returns false when the game is over
        KeepPace(settings);
        ExpectCoreContent();
        const bool isTimeOver = frames && Time::Frame() >= frames;
        // The script is asked before it plays, so that there is a frame in which its last line takes effect.
        const bool isScriptOver = endsWithScript && script.IsOver();
        script.Play(Time::Now());
        return !isTimeOver && !isScriptOver;
    };
    Engine::Run(playBeforeFrame, frameTime);
}

void SavePictureIfAsked(const Settings& settings) {
    if (!settings.picture.empty() && !Renderer::SavePicture(settings.picture))
        throw GameError(Join("The picture ", settings.picture, " wasn't saved."));
}

// Opens what was asked for, and plays it to the end.
void Play(const Settings& settings, bool window) {
    ExpectCoreContent();
    std::optional<FirstError> error;
    if (settings.selfPlay) error.emplace(); // it must be there before the first scene, whose errors count too
    PlayScript script = ReadScript(settings.script);
    OpenFirstScene(settings);
    if (settings.HasBoss() && !settings.PlaysTogether()) BeginBossFight(settings); // two begin a run

    const float frameTime = window ? 0 : 1.f / kFramesPerSecond; // 0: as long as the frame really took
    if (settings.selfPlay)
        PlayItself(settings, script, frameTime, *error);
    else
        PlayFrames(settings, script, window, frameTime);
    ExpectCoreContent(); // the game quits by itself when its first scenes fail
    SavePictureIfAsked(settings);
}

// Hands the options to the parts of the game that look for them later.
void SetSwitchesOfGame(const Settings& settings) {
    const bool isServerGiven = !settings.server.empty();
    if (isServerGiven) Network::SetServer(settings.server);
    LobbiesListPanel::bringsRoomServer = !isServerGiven;
    if (settings.host) LobbiesListPanel::sessionHandle = "host";
    if (settings.join) LobbiesListPanel::sessionHandle = "join";
    const bool isPlaceChosen = settings.book || settings.HasBoss() || !settings.room.empty();
    Tutorial::isLeftOut = isPlaceChosen;
    BuildVersion::runsInEditor = settings.developer; // allows cheats and developer keys
    SpiderPaths::showsDebugLines = settings.spiderPaths;
}

// Returns the folder of the player's progress. If that mustn't be touched, this makes a scratch folder in its place,
// also when --saves names another one for a single room or boss.
std::string ChooseSaveFolder(const Settings& settings, std::optional<ScratchFolder>& scratch) {
    const bool isForPractice = !settings.room.empty() || settings.HasBoss(); // which must not cost a stored run
    const bool hasFolder = !settings.saves.empty();
    if (isForPractice || (settings.IsMeasured() && !hasFolder)) return scratch.emplace().path;
    return hasFolder ? settings.saves : UserDataFolder() + "/torvex";
}

void ClaimSaveFolder(const std::string& saves) {
    umask(S_IRWXG | S_IRWXO); // for the player alone: a profile holds the key by which room servers know him
    if (LockFolder(saves)) return;
    throw GameError(
        Texts::InSystemLanguage(Join("Torvex is already running with the progress in ", saves,
                                     ".\nClose it first, or start this one with --saves and another folder."),
                                Join("Torvex läuft schon, mit dem Spielstand in ", saves,
                                     ".\nBeende es zuerst, oder starte dieses mit --saves und einem anderen Ordner.")));
}

// Starts the engine, plays, and cleans up.
void RunGame(const Settings& settings, bool window) {
    std::optional<ScratchFolder> scratch; // made before the engine, so that it goes after it, with its last files
    const std::string saves = ChooseSaveFolder(settings, scratch);
    ClaimSaveFolder(saves); // before the engine reads anything there
    RunningEngine engine({.contentFolder = ProgramFolder() + "content",
                          .saveFolder = saves,
                          .window = window,
                          .seed = uint64_t(settings.seed)});
    for (const int end : {SIGTERM, SIGHUP}) std::signal(end, EndSoon); // the second when its terminal closes
    WatchDisplay();                                                    // which the engine has opened
    ScreenSettings::SizeFirstWindow();
    Play(settings, window);
}

void ReportFailure(const char* reason, bool withBox) {
    std::fflush(stdout); // the reason comes last
    std::fprintf(stderr, "%s\n", reason);
    // The box knows no umlauts in a language that the system names but doesn't have.
    if (!std::setlocale(LC_ALL, "")) setenv("LC_ALL", "C.UTF-8", 1);
    if (withBox) SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Torvex", reason, nullptr);
}
}

int main(int count, char** words) {
    bool isWatched = false; // by a player, who may have no terminal
    try {
        const Settings settings = ReadCommandLine({words + 1, words + count});
        if (settings.help) {
            PrintHelp();
            return 0;
        }
        if (!settings.classes.empty()) return DescribeClasses(settings.classes);
        if (settings.roomServer) return RunServer(settings.roomServerPlace);

        SetSwitchesOfGame(settings);
        const bool window = HasDisplay();
        if (!window && !settings.IsMeasured())
            throw GameError("There is no display to play on. See --help for what works without one.");
        isWatched = window && !settings.IsMeasured();
        RunGame(settings, window);
        return 0;
    } catch (const std::exception& error) {
        ReportFailure(error.what(), isWatched);
        return 1;
    }
}
