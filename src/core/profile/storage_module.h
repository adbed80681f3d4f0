#pragma once
#include "engine/objects/event.h"

#include <atomic>
#include <iosfwd>
#include <mutex>
#include <thread>

// The contents of a save file: named strings in the order in which they were stored. Names are letters, digits and
// dots.
class StorageData {
public:
    struct Entry {
        std::string key, value;
        bool zip = false; // the value is zipped when the file is written
    };
    std::vector<Entry> entries;
    size_t previousValueIndex = 0; // the next search starts here, so reading in file order is fast

    void StoreValue(std::string_view parameterName, std::string value);
    void StoreValue(std::string_view parameterName, int value);
    void StoreValue(std::string_view parameterName, float value);
    void StoreValue(std::string_view parameterName, double value);
    void StoreValue(std::string_view parameterName, std::same_as<bool> auto value) {
        StoreValue(parameterName, int(value));
    }
    // Stores a long text. It is zipped later on the saving thread, so the caller does not wait.
    void StoreZippedValue(std::string_view parameterName, std::string value);

    bool HasKey(std::string_view parameterName) const;
    // These return the default when the key is missing or its value is not a number.
    std::string GetStringValue(std::string_view parameterName, std::string_view defaultValue);
    int GetIntValue(std::string_view parameterName, int defaultValue);
    float GetFloatValue(std::string_view parameterName, float defaultValue);
    double GetDoubleValue(std::string_view parameterName, double defaultValue);
    bool GetBoolValue(std::string_view parameterName, bool defaultValue);

    void StoreToStream(std::ostream& fileStream) const;
    bool LoadFromStream(std::istream& stream); // false and unchanged when the stream is no save file

private:
    const std::string* Find(std::string_view parameterName);
};

// Writes and reads the save file on a worker thread. The previous file is kept as a backup and is loaded when the
// newest is damaged.
class StorageModule {
public:
    bool useLocalStorage = false; // no file is touched
    bool storageDisabled = false; // requests to save or load are ignored
    StorageData storageData;      // what was loaded last, once Finish has returned

    static StorageModule& Get();
    ~StorageModule() { Finish(); }

    bool IsWorking() const { return isSaving_ || isLoading_; }
    // Both return at once. Data that arrives during a save is written next; only the newest waiting data is kept.
    void SaveData(StorageData data);
    void LoadData();
    void Finish();    // waits until all of it is done
    void BeginAnew(); // sets the files aside that couldn't be read

    // The text key of a warning about the save file; empty when there is none.
    static inline std::string notice;
    static inline Event<> whenNoticeChanged;
    static void Tell(std::string key); // from any thread

    // Zip compresses a text into one line of letters and digits. Unzip throws for invalid or oversized input, because
    // some of it comes from other players.
    static std::string Zip(std::string_view str);
    static std::string Unzip(std::string_view str);

private:
    std::string Path() const;
    void LogCallOfSave() const;

    // These run on the worker thread.
    void ReadFileOrBackup(const std::string& path);
    void WriteAllWaiting(const std::string& path);
    std::optional<StorageData> TakeNextOrEndWork();

    std::mutex mutex_; // guards `next_` and changes of the flags
    std::optional<StorageData> next_;
    std::atomic<bool> isSaving_ = false, isLoading_ = false;
    std::atomic<bool> isUnread_ = false; // the file is there, but can't be read: nothing may take its place
    std::thread worker_;
};
