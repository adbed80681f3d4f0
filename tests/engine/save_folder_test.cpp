/*
 * Tries the lock on a save folder and the choice of the user data folder, which must be absolute
 * even with HOME and XDG_DATA_HOME unset.
 */
#include "engine/data/save_folder.h"

#include "engine/log.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {
TEST(SaveFolderTest, OnlyOneProgramHasIt) {
    const std::string folder = std::filesystem::temp_directory_path() / Join("torvex-lock-", getpid());
    EXPECT_TRUE(LockFolder(folder));
    EXPECT_FALSE(LockFolder(folder));
    std::filesystem::remove_all(folder);
}

TEST(SaveFolderTest, ItIsTheSameWhereverTheGameIsStarted) {
    std::map<const char*, std::string> variables;
    for (const char* name : {"HOME", "XDG_DATA_HOME"}) {
        if (const char* value = std::getenv(name)) variables[name] = value;
        unsetenv(name);
    }
    EXPECT_TRUE(UserDataFolder().starts_with('/'));
    // The environment belongs to the whole process, so later tests need it back.
    for (const auto& [name, value] : variables) setenv(name, value.c_str(), 1);
}
}
