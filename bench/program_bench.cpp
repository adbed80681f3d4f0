#include "engine/log.h"

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

namespace {
struct Cost {
    double milliseconds; // of the processor
    double megabytes;    // at the most
    bool isGood;
};

// Runs the game beside this program, and has it draw its last frame: where there is no graphics card, the pictures and
// the software that draws them count too.
Cost Play(std::vector<std::string> options) {
    const std::filesystem::path here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string scratch = std::filesystem::temp_directory_path() / Join("torvex-program-", getpid());
    options.insert(options.begin(), here / "../torvex");
    options.insert(options.end(), {"--seed", "1", "--saves", scratch, "--picture", scratch + ".png"});
    std::vector<char*> words;
    for (std::string& option : options) words.push_back(option.data());
    words.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t game = 0;
    int status = posix_spawn(&game, words[0], &files, nullptr, words.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    rusage used{};
    const bool isGood = status == 0 && wait4(game, &status, 0, &used) == game && status == 0;
    std::filesystem::remove_all(scratch);
    std::filesystem::remove(scratch + ".png");
    const auto inMilliseconds = [](const timeval& time) {
        return double(time.tv_sec) * 1e3 + double(time.tv_usec) / 1e3;
    };
    return {inMilliseconds(used.ru_utime) + inMilliseconds(used.ru_stime), double(used.ru_maxrss) / 1024, isGood};
}

void Measure(benchmark::State& state, const char* counter, double Cost::*cost,
             const std::vector<std::string>& options) {
    for (auto _ : state) {
        const Cost all = Play(options);
        if (!all.isGood) return state.SkipWithError("the game failed");
        state.counters[counter] = all.*cost;
    }
}
const std::vector<std::string> kToTitle{"--frames", "60"};
BENCHMARK_CAPTURE(Measure, StartToTitle, "milliseconds", &Cost::milliseconds, kToTitle)->Iterations(1)->Repetitions(3);
BENCHMARK_CAPTURE(Measure, MemoryAtTitle, "megabytes", &Cost::megabytes, kToTitle)->Iterations(1)->Repetitions(1);
BENCHMARK_CAPTURE(Measure, MemoryInPlay, "megabytes", &Cost::megabytes,
                  std::vector<std::string>{"--self-play", "--book", "1", "--frames", "3000"})
    ->Iterations(1)
    ->Repetitions(1);
}
