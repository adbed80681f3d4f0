#include "engine/log.h"

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>

namespace {
struct Cost {
    double milliseconds; // of the processor
    double byTheClock;   // milliseconds
    double megabytes;    // at the most
    bool isGood;
};

// Runs the game beside this program, in a window where a display is named, and has it draw its last frame: where there
// is no graphics card, the pictures and the software that draws them count too.
Cost Play(std::vector<std::string> options, const std::string& display = "") {
    const std::filesystem::path here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string scratch = std::filesystem::temp_directory_path() / Join("torvex-program-", getpid());
    options.insert(options.begin(), {"/usr/bin/env", "DISPLAY=" + display, here / "../torvex"});
    options.insert(options.end(), {"--seed", "1", "--saves", scratch, "--picture", scratch + ".png"});
    std::vector<char*> words;
    for (std::string& option : options) words.push_back(option.data());
    words.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t game = 0;
    const auto start = std::chrono::steady_clock::now();
    int status = posix_spawn(&game, words[0], &files, nullptr, words.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    rusage used{};
    const bool isGood = status == 0 && wait4(game, &status, 0, &used) == game && status == 0;
    const std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - start;
    std::filesystem::remove_all(scratch);
    std::filesystem::remove(scratch + ".png");
    const auto inMilliseconds = [](const timeval& time) {
        return double(time.tv_sec) * 1e3 + double(time.tv_usec) / 1e3;
    };
    return {inMilliseconds(used.ru_utime) + inMilliseconds(used.ru_stime), passed.count(),
            double(used.ru_maxrss) / 1024, isGood};
}

void Measure(benchmark::State& state, const char* counter, double Cost::*cost,
             const std::vector<std::string>& options) {
    for (auto _ : state) {
        const Cost all = Play(options);
        if (!all.isGood) return state.SkipWithError("the game failed");
        state.counters[counter] = all.*cost;
    }
}
// Without a window this says what the start takes of the processor, but not how long a player waits.
const std::vector<std::string> kToTitle{"--frames", "60"};
BENCHMARK_CAPTURE(Measure, StartToTitle, "milliseconds", &Cost::milliseconds, kToTitle)->Iterations(1)->Repetitions(3);
BENCHMARK_CAPTURE(Measure, MemoryInPlay, "megabytes", &Cost::megabytes,
                  std::vector<std::string>{"--self-play", "--book", "1", "--frames", "3000"})
    ->Iterations(1)
    ->Repetitions(1);

// A program beside this one. It is told to end when nobody needs it any more.
class Helper {
public:
    explicit Helper(const std::string& command)
        : output_(popen(("echo $$; exec " + command).c_str(), "r")), id_(std::atoi(ReadLine().c_str())) {}
    Helper(const Helper&) = delete;
    ~Helper() {
        if (id_ > 0) kill(id_, SIGTERM);
        pclose(output_);
    }
    std::string ReadLine() { // empty after its end
        std::string line;
        for (int letter; (letter = std::fgetc(output_)) != EOF && letter != '\n';) line += char(letter);
        return line;
    }
    double Megabytes() const {
        size_t all = 0, inMemory = 0;
        std::ifstream(Join("/proc/", id_, "/statm")) >> all >> inMemory;
        return double(inMemory) * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
    }

private:
    FILE* const output_;
    const pid_t id_;
};

// What a player waits for: the time by the clock until the whole title is seen in a window, and the memory then.
void Title(benchmark::State& state, bool isMemory) {
    const std::filesystem::path here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::filesystem::path saves = std::filesystem::temp_directory_path() / Join("torvex-title-", getpid());
    for (auto _ : state) {
        Helper screen("Xvfb -displayfd 1 -screen 0 1280x720x24");
        const std::string display = screen.ReadLine();
        const auto start = std::chrono::steady_clock::now();
        Helper game(Join("env DISPLAY=:", display, " stdbuf -oL ", here / "../torvex", " --saves ", saves));
        std::string line;
        do line = game.ReadLine();
        while (!line.empty() && line != "The title stands");
        const std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - start;
        if (line.empty()) return state.SkipWithError("the game ended before its title");
        state.counters[isMemory ? "megabytes" : "milliseconds"] = isMemory ? game.Megabytes() : passed.count();
    }
    std::filesystem::remove_all(saves);
}
// What a frame of play takes in a window. A longer run less a shorter one leaves out the start and the loading.
void FrameInWindow(benchmark::State& state, double Cost::*cost) {
    constexpr int kFrames = 300;
    static const auto [shorter, longer] = [] {
        Helper screen("Xvfb -displayfd 1 -screen 0 1280x720x24");
        const std::string display = ":" + screen.ReadLine();
        const auto play = [&](int frames) {
            return Play({"--self-play", "--book", "1", "--frames", std::to_string(frames)}, display);
        };
        const Cost first = play(kFrames);
        return std::pair(first, play(2 * kFrames));
    }();
    for (auto _ : state) state.counters["milliseconds"] = (longer.*cost - shorter.*cost) / kFrames;
    if (!shorter.isGood || !longer.isGood) state.SkipWithError("the game failed");
}

const bool hasScreen = [] {
    if (std::system("command -v Xvfb >/dev/null") != 0) {
        std::fputs("LEFT OUT: the title and frames in a window. They need Xvfb (apt-get install xvfb).\n", stderr);
        return false;
    }
    for (const auto& [name, isMemory] : {std::pair("Title/Wait", false), std::pair("Title/Memory", true)})
        benchmark::RegisterBenchmark(name, Title, isMemory)->Iterations(1)->Repetitions(3);
    for (const auto& [name, cost] :
         {std::pair("FrameInWindow/Length", &Cost::byTheClock), std::pair("FrameInWindow/Work", &Cost::milliseconds)})
        benchmark::RegisterBenchmark(name, FrameInWindow, cost)->Iterations(1)->Repetitions(1);
    return true;
}();
}
