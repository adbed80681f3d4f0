#include "engine/data/preferences.h"

#include "engine/data/files.h"
#include "engine/log.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {
TEST(PreferencesTest, SurviveARestartAndADamagedFile) {
    const std::string saves = std::filesystem::temp_directory_path() / Join("torvex-preferences-", getpid());
    folders::Set("", saves);
    Preferences::Load();
    Preferences::SetFloat("volume", 0.25f);
    Preferences::SetText("name", "Zo\xff\"");
    Preferences::SetInt("width", 1280);
    EXPECT_TRUE(Preferences::Save());
    Preferences::Load();
    EXPECT_EQ(Preferences::GetFloat("volume"), 0.25f);
    EXPECT_EQ(Preferences::GetInt("width"), 1280);
    EXPECT_EQ(Preferences::GetInt("name", 7), 7); // another kind of value
    EXPECT_TRUE(Preferences::Has("name"));

    std::string text = *ReadFile(saves + "/preferences.json"), endless;
    for (int i = 0; i < 100'000; ++i) endless += "{\"a\":";
    for (const std::string& damaged : {text.substr(0, text.size() / 2), endless + '0' + std::string(100'000, '}')}) {
        WriteFile(saves + "/preferences.json", damaged);
        Preferences::Load();
        EXPECT_EQ(Preferences::GetFloat("volume", 1), 1);
        EXPECT_EQ(ReadFile(saves + "/preferences.json.damaged"), damaged);
    }
    std::filesystem::remove_all(saves);
    folders::Set("", "");
    Preferences::Load();
}
}
