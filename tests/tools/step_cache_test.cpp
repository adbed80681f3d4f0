/*
 * Checks that a stored step result is handed out again while the program, the step's name and the
 * files it was made of stay the same, and that a blank in a path is escaped in the written
 * dependency list. Each test works inside a scratch folder made the current one, so short relative
 * names do for files, and the cache lands there too.
 */
#include "step_cache.h"

#include "engine/data/files.h"
#include "engine/log.h"
#include "step.h"

#include <gtest/gtest.h>

#include <chrono>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {
class StepCacheTest : public testing::Test {
protected:
    // Read at construction, before SetUp changes the current folder. The process id keeps test
    // processes that run at the same time apart.
    const fs::path before = fs::current_path(), folder = fs::temp_directory_path() / Join("torvex_steps_", getpid());

    void SetUp() override {
        fs::create_directories(folder);
        fs::current_path(folder);
        setenv("XDG_CACHE_HOME", (folder / "cache").c_str(), 1);
        Write("program", "1.0");
        Write("drawing", "circle");
        Write("colours", "red");
    }
    void TearDown() override {
        unsetenv("XDG_CACHE_HOME");
        // Comes before the removal, since the next test asks for the current folder as soon as it
        // is constructed.
        fs::current_path(before);
        fs::remove_all(folder);
    }

    static void Write(const std::string& file, const std::string& text, int secondsFromNow = -5) {
        WriteFile(file, text);
        fs::last_write_time(file, fs::file_time_type::clock::now() + std::chrono::seconds(secondsFromNow));
    }
    // Names only the drawing as input, so "colours" has to come back out of the stored list.
    static bool IsKept() {
        std::set<std::string> used;
        return StepCache("program", "draw", {"drawing"}).Fetch("again", used) && ReadFile("again") == "picture" &&
               used == std::set<std::string>{"drawing", "colours"};
    }
};

TEST_F(StepCacheTest, AResultCountsWhileAllThatItWasMadeOfIsTheSame) {
    EXPECT_FALSE(IsKept());
    Write("picture", "picture");
    StepCache("program", "draw", {"drawing"}).Store("picture", {"drawing", "colours"});
    EXPECT_TRUE(IsKept());
    for (const char* file : {"program", "drawing", "colours"}) {
        const std::string old = ReadFile(file).value();
        Write(file, "another");
        EXPECT_FALSE(IsKept()) << file;
        // The old text comes back with a new file time, and the result still has to count.
        Write(file, old);
        EXPECT_TRUE(IsKept()) << file;
    }
    std::set<std::string> used;
    EXPECT_FALSE(StepCache("program", "sketch", {"drawing"}).Fetch("again", used));
}

TEST_F(StepCacheTest, AFileThatWasEditedMeanwhileSpoilsTheResult) {
    const StepCache cache("program", "draw", {"drawing"});
    Write("picture", "picture");
    // Dated five seconds ahead, so it is later than the cache object made above, like an edit
    // during the step.
    Write("colours", "blue", 5);
    cache.Store("picture", {"drawing", "colours"});
    EXPECT_FALSE(IsKept());
}

// Without this, all content is made again at each start of a game whose folder has a blank in its name.
TEST_F(StepCacheTest, ABlankInAPathDoesntEndItInTheListForTheBuildSystem) {
    Write("my colours", "red");
    std::string words[] = {"program", folder, "draw", "picture"};
    char* pointers[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data()};
    const Steps steps = {{"draw", [](Step& step) { step.used.insert("my colours"); }}};
    ASSERT_EQ(RunStep(steps, 4, pointers, false), 0);
    EXPECT_EQ(ReadFile("picture.d"), "picture: my\\ colours\n");
}
}
