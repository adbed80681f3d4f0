#include "core/profile/storage_module.h"

#include "common/texts.h"
#include "core/game_master.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/workers.h"

#include <pugixml.hpp>
#include <zlib.h>

#include <charconv>
#include <cstring>
#include <filesystem>

namespace {
// Returns the number that the whole text is, or `otherwise` if it is none.
template <class T> T Number(const std::string* text, T otherwise) {
    if (!text) return otherwise;
    T value{};
    const char* end = text->data() + text->size();
    const auto [stop, error] = std::from_chars(text->data(), end, value);
    const bool isNumber = error == std::errc() && stop == end && std::isfinite(double(value));
    return isNumber ? value : otherwise;
}

// Collects the text of every element, whatever stands inside it.
class EntryReader : public pugi::xml_tree_walker {
public:
    std::vector<StorageData::Entry> entries;

    // Called for each element and each text, in the order of the file.
    bool for_each(pugi::xml_node& node) override {
        open_.resize(size_t(depth())); // the others have ended before this node
        if (node.type() == pugi::node_element) {
            const std::string_view name = node.name();
            const std::string_view nameWithoutPrefix = name.substr(name.find(':') + 1);
            open_.push_back(entries.size());
            entries.push_back({std::string(nameWithoutPrefix), ""});
        } else {
            for (const size_t element : open_) entries[element].value += node.value();
        }
        return true; // go on to the next node
    }

private:
    std::vector<size_t> open_; // the elements around the current node, as places in `entries`
};
}

void StorageData::StoreValue(std::string_view parameterName, std::string value) {
    entries.push_back({std::string(parameterName), std::move(value)});
}
void StorageData::StoreValue(std::string_view parameterName, int value) {
    StoreValue(parameterName, std::to_string(value));
}
void StorageData::StoreValue(std::string_view parameterName, float value) {
    StoreValue(parameterName, CommonTools::NumberText(value, 7));
}
void StorageData::StoreValue(std::string_view parameterName, double value) {
    StoreValue(parameterName, CommonTools::NumberText(value, 15));
}
void StorageData::StoreZippedValue(std::string_view parameterName, std::string value) {
    entries.push_back({std::string(parameterName), std::move(value), true});
}

// Values are mostly read in the order in which they were stored, so the search begins at the one that was found last.
const std::string* StorageData::Find(std::string_view parameterName) {
    for (size_t i = 0; i < entries.size(); ++i) {
        const size_t index = (previousValueIndex + i) % entries.size();
        if (entries[index].key != parameterName) continue;
        previousValueIndex = index;
        return &entries[index].value;
    }
    return nullptr;
}

bool StorageData::HasKey(std::string_view parameterName) const {
    return std::ranges::any_of(entries, [&](const Entry& entry) { return entry.key == parameterName; });
}
std::string StorageData::GetStringValue(std::string_view parameterName, std::string_view defaultValue) {
    const std::string* value = Find(parameterName);
    return value ? *value : std::string(defaultValue);
}
int StorageData::GetIntValue(std::string_view parameterName, int defaultValue) {
    return Number(Find(parameterName), defaultValue);
}
float StorageData::GetFloatValue(std::string_view parameterName, float defaultValue) {
    return Number(Find(parameterName), defaultValue);
}
double StorageData::GetDoubleValue(std::string_view parameterName, double defaultValue) {
    return Number(Find(parameterName), defaultValue);
}
bool StorageData::GetBoolValue(std::string_view parameterName, bool defaultValue) {
    return GetIntValue(parameterName, defaultValue) == 1;
}

// Writes an XML file with one element for each value.
void StorageData::StoreToStream(std::ostream& fileStream) const {
    pugi::xml_document document;
    pugi::xml_node declaration = document.append_child(pugi::node_declaration);
    declaration.append_attribute("version") = "1.0";
    declaration.append_attribute("encoding") = "utf-8";
    pugi::xml_node root = document.append_child("Root");
    for (const Entry& entry : entries) {
        pugi::xml_node element = root.append_child(entry.key.c_str());
        std::string value = entry.zip ? StorageModule::Zip(entry.value) : entry.value;
        if (!value.empty()) element.append_child(pugi::node_pcdata).set_value(value.c_str());
    }
    document.save(fileStream, "  ", pugi::format_indent, pugi::encoding_utf8);
}

// Takes the values of a save file in place of its own. Returns false, and changes nothing, when the text is none.
bool StorageData::LoadFromStream(std::istream& stream) {
    pugi::xml_document document;
    // Texts come back as they were, those of blanks alone included.
    constexpr unsigned kExactly = pugi::parse_escapes | pugi::parse_cdata | pugi::parse_ws_pcdata_single;
    pugi::xml_parse_result result = document.load(stream, kExactly);
    pugi::xml_node root = document.child("Root");
    if (!result || !root) {
        LogWarning("This is no save file: ", result ? "it has no root" : result.description());
        return false;
    }
    EntryReader reader;
    root.traverse(reader);
    entries = std::move(reader.entries);
    previousValueIndex = 0;
    return true;
}

// The save file itself.
namespace {
// The last line tells whether the ones above it are as they were written.
std::string ChecksumLine(std::string_view text) {
    uLong sum = crc32_z(0, reinterpret_cast<const Bytef*>(text.data()), text.size());
    char line[100];
    std::snprintf(line, sizeof line, "<!-- Checksum %08lx. Delete this line after changing another by hand. -->\n",
                  sum);
    return line;
}

bool IsAsWritten(std::string_view text) {
    size_t line = text.rfind("<!-- Checksum ");
    return line == text.npos || text.substr(line) == ChecksumLine(text.substr(0, line));
}

std::string BackupOf(const std::string& path) {
    return path + ".backup";
}

std::string ToText(const StorageData& data) {
    std::ostringstream stream;
    data.StoreToStream(stream);
    const std::string text = std::move(stream).str();
    return text + ChecksumLine(text);
}

// The file before it becomes the backup.
void WriteSaveFile(const std::string& path, const StorageData& data) {
    const bool isWritten = WriteFile(path, ToText(data), BackupOf(path));
    if (!isWritten) LogError("The player's progress could not be saved to ", path, ": ", std::strerror(errno));
    StorageModule::Tell(isWritten ? "" : "SaveFile.NotWritten"); // an earlier warning is settled, or this one is new
}

// Every profile has "Ink". Other keys without it would pass for a new player's, whose first save overwrites the backup.
bool HasLostItsProfile(const StorageData& data) {
    return !data.entries.empty() && !data.HasKey("Ink");
}

// Somebody may be able to mend it.
void SetAside(const std::string& file) {
    std::error_code ignored;
    std::filesystem::rename(file, file + ".damaged", ignored);
}

struct SaveFile {
    enum class State { Missing, Unreadable, Damaged, Whole } state;
    StorageData data{}; // of a whole one
};

// Returns what the text of a save file holds, or says that it is damaged.
SaveFile CheckText(std::istringstream text) {
    StorageData data;
    const bool isWhole = IsAsWritten(text.view()) && data.LoadFromStream(text) && !HasLostItsProfile(data);
    if (!isWhole) return {SaveFile::State::Damaged};
    return {SaveFile::State::Whole, std::move(data)};
}

SaveFile ReadAndCheck(const std::string& file) {
    if (IsMissing(file)) return {SaveFile::State::Missing};
    std::error_code ignored;
    const bool isFolder = std::filesystem::is_directory(file, ignored); // which is as bad as an empty file
    const std::optional<std::string> text = isFolder ? "" : ReadFile(file);
    if (!text) return {SaveFile::State::Unreadable};
    return CheckText(std::istringstream(*text));
}

// Reads one file. A damaged one is set aside. The player is told of one that can't be read.
SaveFile ReadOrSetAside(const std::string& file) {
    SaveFile found = ReadAndCheck(file);
    if (found.state == SaveFile::State::Unreadable) {
        LogError("The save file ", file, " can't be read.");
        StorageModule::Tell("SaveFile.NotRead");
    } else if (found.state == SaveFile::State::Damaged) {
        SetAside(file);
        LogError("The save file ", file, " is damaged. It is kept as ", file, ".damaged.");
    }
    return found;
}

// Whoever quit rather than begin anew is told again, so one that was set aside before counts, too.
bool HasDamagedBeside(const std::string& path) {
    std::error_code ignored;
    return std::filesystem::exists(path + ".damaged", ignored);
}

// Called when the newest save file is missing or damaged. Tells the player whether the backup could take its place. A
// new player is told nothing: there has never been a file.
void TellWhatIsLeft(SaveFile::State newest, SaveFile::State backup, const std::string& path) {
    using enum SaveFile::State;
    const bool isNothingLeft = backup == Missing || backup == Damaged;
    const bool hasBeenAny = newest == Damaged || backup == Damaged || HasDamagedBeside(path);
    if (isNothingLeft && hasBeenAny) StorageModule::Tell("SaveFile.Lost");
    if (newest == Damaged && backup == Whole) StorageModule::Tell("SaveFile.Restored");
}

// Returns the save file, or its backup when it is missing or damaged, and tells the player of any trouble. The backup
// doesn't replace a file that only can't be read now: that one has the newest progress.
SaveFile ReadSaveFileOrBackup(const std::string& path) {
    using enum SaveFile::State;
    SaveFile newest = ReadOrSetAside(path);
    if (newest.state == Whole || newest.state == Unreadable) return newest;
    SaveFile backup = ReadOrSetAside(BackupOf(path));
    TellWhatIsLeft(newest.state, backup.state, path);
    return backup;
}
}

// Called when the player prefers a new profile to files that can't be read. They are kept under another name.
void StorageModule::BeginAnew() {
    const std::string path = folders::Saves() + GameMaster::SaveDataPath;
    for (const std::string& file : {path, BackupOf(path)}) SetAside(file);
    storageDisabled = false; // both have kept SaveData from writing over them
    isUnread_ = false;
}

// Shows the player a warning about his save file, or takes it away when `key` is empty. The worker may call this, too.
void StorageModule::Tell(std::string key) {
    Workers::OnMainThread([key = std::move(key)] {
        if (notice == key) return;
        notice = key;
        whenNoticeChanged.Call();
    });
}

StorageModule& StorageModule::Get() {
    static StorageModule module;
    return module;
}

void StorageModule::LogCallOfSave() const {
    const auto text = [](bool flag) { return flag ? "True" : "False"; };
    Log("SaveDataCall --- storageDisabled=", text(storageDisabled), " isSaving=", text(isSaving_),
        " isLoading=", text(isLoading_));
}

// Returns at once. The data waits for the worker thread, which writes it. A worker that still has something to do takes
// this, too; else a new one begins.
void StorageModule::SaveData(StorageData data) {
    LogCallOfSave();
    if (storageDisabled || isUnread_) return; // nothing is written over a file that LoadData couldn't read
    {
        std::lock_guard lock(mutex_); // a worker can't end between the next two lines, and leave the data unwritten
        next_ = std::move(data);
        if (IsWorking()) return;
        isSaving_ = true;
    }
    Finish(); // the last worker has nothing left to write, and ends by itself
    worker_ = std::thread([this, path = Path()] { WriteAllWaiting(path); });
}

// Returns at once. The worker thread reads the save file into `storageData`, which is complete after Finish.
void StorageModule::LoadData() {
    if (storageDisabled) return;
    Finish();
    isLoading_ = true;
    worker_ = std::thread([this, path = Path()] {
        ReadFileOrBackup(path);
        WriteAllWaiting(path); // what came in meanwhile
    });
}

void StorageModule::Finish() {
    if (worker_.joinable()) worker_.join();
}

// Empty when no file may be touched.
std::string StorageModule::Path() const {
    if (useLocalStorage || folders::Saves().empty()) return "";
    return folders::Saves() + GameMaster::SaveDataPath;
}

// Runs on the worker thread. Nobody else looks at `storageData` before Finish.
void StorageModule::ReadFileOrBackup(const std::string& path) {
    storageData = {};
    isUnread_ = false;
    if (path.empty()) return;
    Guard(nullptr, "loading the save file", [&] {
        SaveFile file = ReadSaveFileOrBackup(path);
        isUnread_ = file.state == SaveFile::State::Unreadable; // nothing may take its place
        storageData = std::move(file.data);
    });
}

void StorageModule::WriteAllWaiting(const std::string& path) {
    while (std::optional<StorageData> data = TakeNextOrEndWork())
        if (!path.empty()) Guard(nullptr, "writing the save file", [&] { WriteSaveFile(path, *data); });
}

// Called by the worker when it has finished something. Returns what it has to write next; without that it ends.
std::optional<StorageData> StorageModule::TakeNextOrEndWork() {
    std::lock_guard lock(mutex_);
    std::optional<StorageData> next = std::move(next_);
    next_.reset();
    // The flags change before the lock opens, so that SaveData starts a new worker for later data.
    isLoading_ = false;
    isSaving_ = next.has_value();
    return next;
}
