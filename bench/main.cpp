#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <set>
#include <string>
#include <unistd.h>
#include <vector>

namespace {
// What a frame can afford, in milliseconds on one core of an ordinary desktop, and the program in megabytes. Figures
// wander on a busy machine, so the best of several rounds counts, and only three times the budget is a failure.
constexpr std::pair<const char*, double> kBudgets[] = {
    {"Fight/Full", 1.5}, // a whole frame of game and physics
    {"Fight/WithFirePoisonAndPowers", 4},
    {"FightPicture", 1},
    {"HeaviestBossMoment", 2},
    {"QuietComponents/20000", 0.05}, // a whole frame
    {"MovingSprites/3000", 2},       // each with an update; up to the last call to the graphics card
    {"PhysicsFullFight", 1.5},       // 400 shots, 40 enemies, 200 rays, an outline of 300 vertices
    {"HundredRunningFigures", 0.3},
    {"TwoHeroes", 0.3}, // a whole frame of running, jumping and aiming
    {"FiftyCopiesOfTwentyObjects", 50 * 0.04},
    {"ThousandPooledObjects", 1}, // taken and given back
    {"Pool/TakeAndGiveBack", 0.002},
    {"SleepingRooms/27", 0.05}, // a whole frame
    {"GeneratePage/Book", 20},
    {"GeneratePage/Epilogue", 100},
    {"LoadPage/0", 1000}, // all rooms of a page of the first book
    {"LoadPage/3", 2000}, // of the epilogue
    {"ChangeRoom", 8},    // the longest frame, with the stored run
    {"OpenWindow", 8},    // the longest frame, with the rolling of what it offers
    {"PackAndReadMessages", 10},
    {"RoomServerWith500Players", 330}, // for a second of their traffic; three times as much would fill a core
    {"OneFrameInAThousand", 4},        // takes longer, in a whole page with its windows and changes of rooms
    {"LongestFrame", 16},              // of that page
    {"Measure/StartToTitle", 1300},
    {"Measure/MemoryInPlay", 500},  // megabytes, with the software renderer
    {"Title/Wait", 1500},           // by the clock
    {"Title/Memory", 230},          // megabytes, with the software renderer
    {"FrameInWindow/Length", 16.7}, // by the clock; 13.3 at least, because the game waits for a screen
    {"FrameInWindow/Work", 60},     // of all threads, with the software renderer: two cores show 30 pictures a second
    {"StoreProfile", 1},            // the rest happens beside the game
    {"LoadProfile", 50},
};
constexpr double kFailure = 3;

class Summary : public benchmark::BenchmarkReporter {
public:
    // The game's chatter would bury the table, so it is dropped until Finish. Warnings and errors still show.
    bool ReportContext(const Context&) override { return std::freopen("/dev/null", "w", stdout); }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (run.error_occurred) failures_.push_back(run.benchmark_name() + ": " + run.error_message);
            if (run.error_occurred || run.run_type != Run::RT_Iteration) continue;
            double time = run.cpu_accumulated_time / double(run.iterations) * 1000;
            for (const char* own : {"milliseconds", "megabytes"}) // it has measured itself
                if (run.counters.contains(own)) time = run.counters.at(own);
            auto [best, isNew] = best_.emplace(
                run.run_name.function_name + (run.run_name.args.empty() ? "" : "/") + run.run_name.args, time);
            if (run.counters.contains("megabytes")) inMegabytes_.insert(best->first);
            if (run.counters.contains("allocations")) allocations_[best->first] = run.counters.at("allocations");
            if (!isNew) best->second = std::min(best->second, time);
        }
    }
    // Prints all of them and says whether they will do.
    bool Finish() {
        std::fflush(stdout);
        dup2(terminal_, STDOUT_FILENO);
        for (const auto& [name, time] : best_) {
            auto budget = std::find_if(std::begin(kBudgets), std::end(kBudgets),
                                       [&](const auto& known) { return name == known.first; });
            std::printf("%-32s %9.4f %s", name.c_str(), time, inMegabytes_.contains(name) ? "MB" : "ms");
            if (budget != std::end(kBudgets)) {
                std::printf("  of %6.3f", budget->second);
                if (time > budget->second * kFailure) failures_.push_back(name + " takes far too much");
            }
            if (allocations_.contains(name)) std::printf("  %.1f allocations", allocations_[name]);
            std::puts("");
        }
        for (const std::string& failure : failures_) std::printf("FAILED: %s\n", failure.c_str());
        return failures_.empty();
    }

private:
    const int terminal_ = dup(STDOUT_FILENO);
    std::map<std::string, double> best_, allocations_;
    std::set<std::string> inMegabytes_;
    std::vector<std::string> failures_;
};
}

int main(int count, char** words) {
    std::vector<char*> all{words, words + count};
    std::string rounds = "--benchmark_repetitions=5", length = "--benchmark_min_time=0.05";
    all.insert(all.begin() + 1, {rounds.data(), length.data()}); // what is asked for by hand comes later and holds
    count = int(all.size());
    benchmark::Initialize(&count, all.data());
    if (benchmark::ReportUnrecognizedArguments(count, all.data())) return 1;
    Summary summary;
    benchmark::RunSpecifiedBenchmarks(&summary);
    return summary.Finish() ? 0 : 1;
}
