/*
 * Keeps the settings as one JSON object in memory, which the getters and setters use and Load
 * replaces from the save folder. Both ways of saving number the current state and pass it to
 * Write, the one part that may run on a worker. `stored` has no lock, so all else belongs on one
 * thread. The folder must be set before Load; an empty one turns loading and saving off.
 */
#include "engine/data/preferences.h"

#include "engine/data/files.h"
#include "engine/data/parse_record.h"
#include "engine/log.h"
#include "engine/workers.h"

#include <nlohmann/json.hpp>

#include <filesystem>
#include <mutex>

using Json = nlohmann::json;

namespace {
Json stored = Json::object();
bool areUnread = false; // the file is there, but can't be read
int lastSave = 0;

std::string Path() {
    return folders::Saves() + "/preferences.json";
}

// The type is checked before the conversion, so a missing key or a value of another type gives
// `otherwise` and doesn't throw. Any number fits both number getters: a stored 2.7 is 2 as an int.
template <class T> T Get(std::string_view key, T otherwise, bool (Json::*fits)() const noexcept) {
    auto found = stored.find(key);
    return found != stored.end() && ((*found).*fits)() ? found->get<T>() : otherwise;
}
}

int Preferences::GetInt(std::string_view key, int otherwise) {
    return Get(key, otherwise, &Json::is_number);
}
float Preferences::GetFloat(std::string_view key, float otherwise) {
    return Get(key, otherwise, &Json::is_number);
}
std::string Preferences::GetText(std::string_view key, std::string_view otherwise) {
    return Get(key, std::string(otherwise), &Json::is_string);
}
void Preferences::SetInt(std::string_view key, int value) {
    stored[std::string(key)] = value;
}
void Preferences::SetFloat(std::string_view key, float value) {
    stored[std::string(key)] = value;
}
void Preferences::SetText(std::string_view key, std::string_view value) {
    stored[std::string(key)] = value;
}
bool Preferences::Has(std::string_view key) {
    return stored.contains(key);
}
void Preferences::Remove(std::string_view key) {
    stored.erase(std::string(key));
}

namespace {
// Writes the file, from any thread. Saves are numbered, so that a late old one doesn't undo a newer one.
bool Write(const std::string& path, const Json& newValues, int saveNumber) {
    static std::mutex mutex;
    static int newest = 0;
    std::lock_guard lock(mutex);
    // If save 5 gets the lock before save 4 from a worker, 4 is dropped here and counts as done.
    if (saveNumber < newest) return true;
    newest = saveNumber;
    // Without `replace`, dump would throw on a text that isn't valid UTF-8.
    bool saved = WriteFile(path, newValues.dump(2, ' ', false, Json::error_handler_t::replace) + "\n");
    if (!saved) LogError("The settings could not be written to ", path);
    return saved;
}
}

bool Preferences::Save() {
    if (folders::Saves().empty()) return true; // some tests keep nothing
    if (areUnread) return false;
    ++lastSave;
    return Write(Path(), stored, lastSave);
}

void Preferences::SaveInBackground() {
    if (folders::Saves().empty() || areUnread) return;
    ++lastSave;
    // The task gets its own copy of the values, so later changes can't disturb the writing. The
    // number is taken before it starts, so the order of the calls decides, not that of the
    // workers.
    Workers::Run([path = Path(), newValues = stored, number = lastSave] { Write(path, newValues, number); });
}

void Preferences::Load() {
    stored = Json::object();
    areUnread = false;
    if (folders::Saves().empty()) return;
    std::optional<std::string> text = ReadFile(Path());
    areUnread = !text && !IsMissing(Path());
    if (areUnread) LogWarning("The settings in ", Path(), " can't be read. They stay as they are.");
    if (!text) return;
    try {
        // Valid JSON that is no object, such as a list, throws here as well, since the setters
        // need an object. After a throw `stored` is still the empty one from above.
        stored = ParseRecord(*text).get<Json::object_t>();
    } catch (const std::exception& error) {
        // The damaged file is kept beside, in case somebody can mend it by hand.
        std::error_code ignored;
        std::filesystem::rename(Path(), Path() + ".damaged", ignored);
        LogWarning("The settings in ", Path(), " are damaged, and the game starts with its own: ", error.what());
    }
}

bool Preferences::AreUnread() {
    return areUnread;
}
