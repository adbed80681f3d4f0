#pragma once
#include "engine/objects/event.h"

#include <atomic>
#include <iosfwd>
#include <mutex>
#include <thread>

// What a save file holds: texts by name, in the order in which they were stored. Names are letters, digits and dots.
class StorageData {
public:
    struct Entry {
        std::string key, value;
        bool zip = false; // when the file is written
    };
    std::vector<Entry> entries;
    size_t previousValueIndex = 0; // the next search starts here: whoever reads in the order of the file finds at once

    void StoreValue(std::string_view parameterName, std::string value);
    void StoreValue(std::string_view parameterName, int value);
    void StoreValue(std::string_view parameterName, float value);
    void StoreValue(std::string_view parameterName, double value);
    void StoreValue(std::string_view parameterName, std::same_as<bool> auto value) {
        StoreValue(parameterName, int(value));
    }
    // For long texts: the file has what StorageModule::Zip makes of it, and whoever stores doesn't wait for that.
    void StoreZippedValue(std::string_view parameterName, std::string value);

    bool HasKey(std::string_view parameterName) const;
    // The default also stands in for what doesn't read as a number.
    std::string GetStringValue(std::string_view parameterName, std::string_view defaultValue);
    int GetIntValue(std::string_view parameterName, int defaultValue);
    float GetFloatValue(std::string_view parameterName, float defaultValue);
    double GetDoubleValue(std::string_view parameterName, double defaultValue);
    bool GetBoolValue(std::string_view parameterName, bool defaultValue);

    void StoreToStream(std::ostream& fileStream) const;
    bool LoadFromStream(std::istream& stream); // false, and nothing changes, for what isn't a save file

private:
    const std::string* Find(std::string_view parameterName);
};

// Writes the save file and reads it, beside the main thread. The file before the last one is kept, too, and takes over
// when the newest is damaged.
class StorageModule {
public:
    bool useLocalStorage = false; // no file is touched
    bool storageDisabled = false; // nothing is taken on
    StorageData storageData;      // what was loaded last, once Finish has returned

    static StorageModule& Get();
    ~StorageModule() { Finish(); }

    bool IsWorking() const { return isSaving_ || isLoading_; }
    // Both return at once. What comes while another list is being written is written next; of several that wait, only
    // the newest.
    void SaveData(StorageData data);
    void LoadData();
    void Finish(); // waits until all of it is done

    // What the player should know of the save file: the key of a text, empty while all is well.
    static inline std::string notice;
    static inline Event<> whenNoticeChanged;
    static void Tell(std::string key); // from any thread

    // Any text as a short line of letters and digits. Unzip throws for what isn't one, and for what would fill the
    // memory: some of it comes from other players.
    static std::string Zip(std::string_view str);
    static std::string Unzip(std::string_view str);

private:
    void Start();
    std::optional<StorageData> TakeNext();

    std::mutex mutex_; // for the next list, and for changes of the flags
    std::optional<StorageData> next_;
    std::atomic<bool> isSaving_ = false, isLoading_ = false;
    std::thread worker_;
};
