/*
 * Runs the static preferences store in its own temporary folder through a save and a reload, a
 * file that opens but fails while it is read, and two damaged files. Load discards what is in
 * memory, so after it the expectations tell what came from the disk.
 */
#include "engine/data/preferences.h"

#include "engine/data/files.h"
#include "engine/log.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {
TEST(PreferencesTest, SurviveARestartAnUnreadableAndADamagedFile) {
    const std::string saves = std::filesystem::temp_directory_path() / Join("torvex-preferences-", getpid());
    folders::Set("", saves);
    Preferences::Load();
    Preferences::SetFloat("volume", 0.25f);
    // The byte 0xff is not valid UTF-8 and the quote needs escaping in JSON; Save has to cope with
    // both.
    Preferences::SetText("name", "Zo\xff\"");
    Preferences::SetInt("width", 1280);
    EXPECT_TRUE(Preferences::Save());
    Preferences::Load();
    EXPECT_EQ(Preferences::GetFloat("volume"), 0.25f);
    EXPECT_EQ(Preferences::GetInt("width"), 1280);
    EXPECT_EQ(Preferences::GetInt("name", 7), 7); // another kind of value
    EXPECT_TRUE(Preferences::Has("name"));

    const std::string file = saves + "/preferences.json";
    std::filesystem::rename(file, file + ".away");
    std::filesystem::create_symlink("/proc/self/mem", file); // the disk fails while it is read
    Preferences::Load();
    Preferences::SetFloat("volume", 1);
    // Saving now would replace the unread settings with this single value.
    EXPECT_FALSE(Preferences::Save());
    std::filesystem::rename(file + ".away", file);
    Preferences::Load();
    EXPECT_EQ(Preferences::GetFloat("volume"), 0.25f);

    std::string text = *ReadFile(file), endless;
    // Closed by as many braces this is valid JSON, but so deep that a recursive reader could
    // exhaust the stack.
    for (int i = 0; i < 100'000; ++i) endless += "{\"a\":";
    for (const std::string& damaged : {text.substr(0, text.size() / 2), endless + '0' + std::string(100'000, '}')}) {
        WriteFile(file, damaged);
        Preferences::Load();
        EXPECT_EQ(Preferences::GetFloat("volume", 1), 1);
        EXPECT_EQ(ReadFile(file + ".damaged"), damaged);
    }
    std::filesystem::remove_all(saves);
    folders::Set("", "");
    Preferences::Load();
}
}
