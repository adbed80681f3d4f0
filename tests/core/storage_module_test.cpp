/*
 * Checks the saved game from the inside out: the text of a StorageData, the packing of strings,
 * and the file on disk when it is damaged, unreadable, edited, refused by the system or cut short
 * by a kill. SaveData and LoadData hand work over, Finish waits for it, and Workers::Deliver
 * brings the outcome back, so Save and Load below take these steps in that order. Saved lists hold
 * one number throughout, which makes a mixture of two saves visible. What the player is to be told
 * arrives in StorageModule::notice.
 */
#include "core/profile/storage_module.h"

#include "core/game_master.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/workers.h"
#include "expected_errors.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>
#include <filesystem>

namespace {
TEST(StorageDataTest, ValuesAreWrittenTheSameEverywhereAndReadBack) {
    StorageData data;
    data.StoreValue("Level", -1);
    data.StoreValue("Volume", 0.7f);
    data.StoreValue("Full", 1.f);
    data.StoreValue("Tiny", 0.00001f);
    data.StoreValue("Hours", 123456.789012345);
    data.StoreValue("On", true);
    // Holds what a text file easily loses: outer blanks, letters beyond ASCII, markup signs, and a
    // carriage return, which XML readers commonly turn into a plain line feed.
    data.StoreValue("Name", " <Zoë>\r\n& \"co\" ");
    data.StoreValue("Blank", " ");
    data.StoreValue("Nothing", "");
    std::ostringstream file;
    data.StoreToStream(file);
    EXPECT_EQ(file.str(), "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
                          "<Root>\n"
                          "  <Level>-1</Level>\n"
                          "  <Volume>0.7</Volume>\n"
                          "  <Full>1</Full>\n"
                          "  <Tiny>1E-05</Tiny>\n"
                          "  <Hours>123456.789012345</Hours>\n"
                          "  <On>1</On>\n"
                          "  <Name> &lt;Zoë&gt;\r\n&amp; \"co\" </Name>\n"
                          "  <Blank> </Blank>\n"
                          "  <Nothing />\n"
                          "</Root>\n");

    StorageData read;
    std::istringstream stream(file.str());
    ASSERT_TRUE(read.LoadFromStream(stream));
    EXPECT_EQ(read.GetIntValue("Level", 5), -1);
    EXPECT_EQ(read.GetFloatValue("Volume", 5), 0.7f);
    EXPECT_EQ(read.GetFloatValue("Tiny", 5), 0.00001f);
    EXPECT_EQ(read.GetDoubleValue("Hours", 5), 123456.789012345);
    EXPECT_TRUE(read.GetBoolValue("On", false));
    EXPECT_EQ(read.GetStringValue("Name", ""), " <Zoë>\r\n& \"co\" ");
    EXPECT_EQ(read.GetStringValue("Blank", ""), " ");
    // An empty value that was stored is not a missing one, so the default is not used.
    EXPECT_EQ(read.GetStringValue("Nothing", "something"), "");
}

TEST(StorageDataTest, WhatIsMissingOrNoNumberReadsAsTheDefault) {
    StorageData data;
    EXPECT_EQ(data.GetIntValue("A", 7), 7);
    // The whole text has to be an int: no blank before it, nothing after it, no fraction and
    // nothing too large for the type.
    for (const char* text : {"", "x", "1x", " 1", "0.5", "99999999999"}) {
        data.StoreValue("A", text);
        EXPECT_EQ(data.GetIntValue("A", 7), 7) << text;
        // StoreValue adds an entry and does not replace the one of the same name, so the old text
        // has to go first.
        data.entries.clear();
    }
    data.StoreValue("A", "nan");
    data.StoreValue("B", 2);
    EXPECT_EQ(data.GetFloatValue("A", 7), 7);
    // 2 is a readable value, so the answer is no and not the default.
    EXPECT_FALSE(data.GetBoolValue("B", true)); // only 1 means yes
    EXPECT_EQ(data.GetIntValue("a", 7), 7);
    EXPECT_EQ(data.GetIntValue("B", 7), 2);
}

TEST(StorageDataTest, OfANameStoredTwiceTheOneThatComesNextIsRead) {
    StorageData data;
    // Each value is its own position: Twice holds 0, 2 and 3, Before holds 1.
    for (const char* key : {"Twice", "Before", "Twice", "Twice"}) data.StoreValue(key, int(data.entries.size()));
    data.GetIntValue("Before", 0);
    // The search goes on from where the last value was found. A name that is not there must not
    // move that place, or the next read would not give 2.
    EXPECT_EQ(data.GetIntValue("Missing", -1), -1);
    EXPECT_EQ(data.GetIntValue("Twice", -1), 2);
}

TEST(ZippedTextTest, AnyTextComesBack) {
    std::string noise;
    // Random bytes hardly shrink and may include zeros, so neither the length nor the end of the
    // text may depend on its content.
    for (int i = 0; i < 100000; ++i) noise += char(Random(0, 256));
    for (const std::string& text : {std::string(), std::string("a"), std::string("Zoë"), noise})
        EXPECT_EQ(StorageModule::Unzip(StorageModule::Zip(text)), text);
    EXPECT_EQ(StorageModule::Unzip("H4sIAAAAAAACA4vKP7xaoTixLLUYAAtTXcQKAAAA"),
              "Zoë saves"); // as other programs pack it
}

TEST(ZippedTextTest, WhatIsNoPackedTextIsRefused) {
    std::string packed = StorageModule::Zip("Once upon a time in a comic book");
    // 20 MiB of one letter pack into very little. Unzip has to refuse the size it would grow to,
    // as the packed text itself is in order.
    std::string bomb = StorageModule::Zip(std::string(20 << 20, 'a'));
    // In turn: the end is missing, the first letter is missing, plain JSON, valid letters with
    // nothing packed behind them, a sign outside the Base64 alphabet, and the text that grows too
    // large.
    for (const std::string& text : {packed.substr(0, packed.size() - 8), packed.substr(1), std::string("{\"a\":1}"),
                                    std::string("AAAA"), "*" + packed.substr(1), bomb})
        EXPECT_THROW(StorageModule::Unzip(text), std::exception) << text.substr(0, 50);
}

class SaveFileTest : public testing::Test {
protected:
    // The process id keeps test programs that run side by side out of each other's folder.
    const std::string folder = std::filesystem::temp_directory_path() / Join("torvex-saves-", getpid());
    const std::string path = folder + GameMaster::SaveDataPath;

    void SetUp() override {
        folders::Set("", folder);
        // A fixed seed makes the random cuts and waits below draw the same numbers in each run.
        SeedRandom(1);
        StorageModule::notice = "";
    }
    void TearDown() override {
        // Work still under way would otherwise write into the folder while it is removed.
        StorageModule::Get().Finish();
        folders::Set("", "");
        std::filesystem::remove_all(folder);
    }

    // A list as long as a real one, whose values all are `number`.
    static StorageData List(int number) {
        StorageData data;
        data.StoreValue("Ink", number);
        for (int i = 0; i < 799; ++i) data.StoreValue(Join("HS.Value", i), number);
        return data;
    }
    static void Save(int number) {
        StorageModule::Get().SaveData(List(number));
        StorageModule::Get().Finish();
        Workers::Deliver();
    }
    // The number of the list that comes back: 0 for an empty one, -1 for a mixture.
    static int Load() {
        StorageModule::Get().LoadData();
        StorageModule::Get().Finish();
        Workers::Deliver();
        StorageData& data = StorageModule::Get().storageData;
        if (data.entries.empty()) return 0;
        int number = data.GetIntValue("HS.Value0", -1);
        // A save torn in the middle would show as a wrong number of entries or as two different
        // values.
        bool isWhole = data.entries.size() == 800 && std::ranges::all_of(data.entries, [&](const auto& entry) {
                           return entry.value == std::to_string(number);
                       });
        return isWhole ? number : -1;
    }
};

TEST_F(SaveFileTest, WhatComesWhileOneIsWrittenIsWrittenNext) {
    EXPECT_EQ(Load(), 0);
    // SaveData returns before the file is written, so these calls pile up. The last list has to
    // win, and a load asked for meanwhile has to see it.
    for (int i = 1; i <= 20; ++i) StorageModule::Get().SaveData(List(i));
    EXPECT_TRUE(StorageModule::Get().IsWorking());
    EXPECT_EQ(Load(), 20);
    EXPECT_FALSE(StorageModule::Get().IsWorking());
    EXPECT_EQ(StorageModule::notice, "");
}

TEST_F(SaveFileTest, ADamagedFileGivesWayToTheOneBefore) {
    ExpectedErrors errors{"is damaged. It is kept as"};
    struct Damage {
        const char* name;
        std::function<void(std::string&)> act;
    };
    // The cut takes at least the last hundred characters and the changed letter lies before them.
    // A flipped bit can leave the XML well formed, so it takes the checksum to notice it.
    const Damage damages[] = {
        {"emptied", [](std::string& text) { text.clear(); }},
        {"cut", [](std::string& text) { text.resize(size_t(Random(0, int(text.size()) - 100))); }},
        {"zeros", [](std::string& text) { std::fill(text.begin() + 4000, text.end(), '\0'); }},
        {"one letter", [](std::string& text) { text[size_t(Random(0, int(text.size()) - 100))] ^= 1; }},
        {"no ink and no checksum",
         [](std::string& text) {
             // Without its checksum a file passes for one edited by hand, which is allowed. Here
             // the missing Ink entry must give it away.
             text.resize(text.rfind("<!--"));
             text.erase(text.find("<Ink>"), std::string_view("<Ink>2</Ink>").size());
         }},
        {"something else", [](std::string& text) { text = "<html>Not found</html>"; }},
    };
    for (const Damage& damage : damages)
        for (int i = 0; i < 8; ++i) {
            // Two saves are needed: the second moves the first into the backup, which is the one
            // expected back.
            Save(1);
            Save(2);
            std::string text = *ReadFile(path);
            damage.act(text);
            WriteFile(path, text);
            EXPECT_EQ(Load(), 1) << damage.name;
            EXPECT_EQ(StorageModule::notice, "SaveFile.Restored");
            EXPECT_EQ(ReadFile(path + ".damaged"), text);
            Save(3); // must not put the damaged one in the place of the good one
            EXPECT_EQ(StorageModule::notice, "");
            // With the main file gone only the backup can answer, and it must still be 1 and not
            // the damaged 2.
            std::filesystem::remove(path);
            EXPECT_EQ(Load(), 1);
        }

    WriteFile(path, "<Root>");
    WriteFile(path + ".backup", "");
    // The first start must not clear the traces so far that the second one takes the loss for a
    // new player.
    for (int start : {1, 2}) {
        StorageModule::notice = "";
        EXPECT_EQ(Load(), 0);
        EXPECT_EQ(StorageModule::notice, "SaveFile.Lost") << start;
    }
}

TEST_F(SaveFileTest, AFileThatCannotBeReadIsLeftAlone) {
    ExpectedErrors errors{"can't be read"};
    // The first link leads nowhere. Behind the second one is a file that fails while it is read.
    for (const std::string& leadsTo : {path, std::string("/proc/self/mem")}) {
        Save(1);
        std::filesystem::rename(path, path + ".away");
        std::filesystem::create_symlink(leadsTo, path);
        // Unlike a damaged file, one that can't be read gives no backup and blocks saving, since
        // the real one may still be there.
        EXPECT_EQ(Load(), 0);
        EXPECT_EQ(StorageModule::notice, "SaveFile.NotRead");
        Save(2); // by a game that is closed before the player has answered
        EXPECT_TRUE(std::filesystem::is_symlink(path)) << leadsTo;
        // Takes the place of the link, as if the disk had come back. Loading 1 shows that the save
        // of 2 left nothing behind.
        std::filesystem::rename(path + ".away", path);
        EXPECT_EQ(Load(), 1);
    }
}

TEST_F(SaveFileTest, AFileChangedByHandCounts) {
    Save(1);
    std::string text = *ReadFile(path);
    // With the checksum still there the change below would be taken for damage.
    text = text.substr(0, text.rfind("<!--"));
    text.replace(text.find("Value0>1<"), 9, "Value0>2<");
    WriteFile(path, text);
    Load();
    // Read directly, because Load gives -1 for a list in which one value differs.
    EXPECT_EQ(StorageModule::Get().storageData.GetIntValue("HS.Value0", 0), 2);
    EXPECT_EQ(StorageModule::notice, "");
}

TEST_F(SaveFileTest, AFullDiskAndALockedFolderKeepWhatWasThereAndAreTold) {
    ExpectedErrors errors{"could not be saved"};
    Save(1);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Far less than a list of 800 lines needs, so writing breaks off in the middle. The hard limit
    // stays, or the old one could not be set again.
    rlimit small{5000, limit.rlim_max};
    // By default this signal ends the process. Ignored, it leaves the write to fail with an error,
    // as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    Save(2);
    // A second failure in a row must not push the good file out by way of the backup.
    Save(3);
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(StorageModule::notice, "SaveFile.NotWritten");
    EXPECT_EQ(Load(), 1);
    Save(4);
    EXPECT_EQ(StorageModule::notice, "");
    EXPECT_EQ(Load(), 4);

    std::filesystem::remove_all(folder);
    WriteFile(folder, "a file where the folder should be");
    Save(5);
    EXPECT_EQ(StorageModule::notice, "SaveFile.NotWritten");
    EXPECT_EQ(Load(), 0);
}

// Another process saves one list after the other and reports each that is done, until it is killed. Every fifth may
// finish one first: that tells how long saving takes on this disk just now, and the kills are spread over that time.
TEST_F(SaveFileTest, AProgramKilledAtAnyMomentLosesNothingThatWasSaved) {
    int last = 0;
    std::chrono::duration<float> oneSave{};
    for (int i = 0; i < 150; ++i) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        // Text still in the buffers would be copied by the fork and could be printed twice.
        fflush(nullptr);
        pid_t saver = fork();
        if (saver == 0) {
            close(STDOUT_FILENO);
            for (int number = last + 1;; ++number) {
                StorageModule::Get().SaveData(List(number));
                StorageModule::Get().Finish();
                // Sent only after Finish, so a number in the pipe stands for a list that was
                // completely saved.
                if (write(ends[1], &number, sizeof number) < 0) _exit(1);
            }
        }
        // While this process held a writing end, the read loop below would wait forever instead of
        // finding the end of the pipe.
        close(ends[1]);
        if (i % 5 == 0) {
            const auto began = std::chrono::steady_clock::now();
            pollfd report{.fd = ends[0], .events = POLLIN};
            EXPECT_EQ(poll(&report, 1, 30'000), 1);
            oneSave = std::chrono::steady_clock::now() - began;
        }
        // Reaches from the very start of a save to a little beyond its end, so kills fall into
        // each stage of it.
        std::this_thread::sleep_for(oneSave * Random(0.f, 1.2f));
        kill(saver, SIGKILL);
        waitpid(saver, nullptr, 0);
        while (read(ends[0], &last, sizeof last) == sizeof last) {
        }
        close(ends[0]);
        int loaded = Load();
        EXPECT_GE(loaded, last);
        // The saver may die between finishing a list and reporting it, so one more than the last
        // report is allowed, but never one less.
        EXPECT_LE(loaded, last + 1);
        EXPECT_EQ(StorageModule::notice, "");
        last = std::max(loaded, last);
    }
    // Every fifth of the 150 rounds waits for a report, so 30 rounds should each move the number
    // on. Fewer than 21 would mean that little was saved at all.
    EXPECT_GT(last, 20);
}
}
