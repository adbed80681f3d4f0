#pragma once
#include <nlohmann/json.hpp>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A bundle is one file of named entries, written by the content builder and read piece by piece by the game. Every
// entry is packed and carries a checksum. Kinds: "template", "scene", "animator", "atlas", "sound", "texts", ...
class BundleWriter {
public:
    void Add(std::string kind, std::string name, std::string_view bytes);
    void Add(std::string kind, std::string name, const nlohmann::json& value); // read back with Bundles::ReadJson
    // Copies all entries of another bundle, still packed, except those of the kind `without`.
    void AddAll(const std::string& path, std::string_view without = "");
    void Save(const std::string& path) const; // writes a temporary file, then renames it

private:
    struct Entry {
        std::string kind, name, packed;
        size_t size;
        uint32_t checksum;
    };
    std::vector<Entry> entries_;
};

// All open bundles, searched from the last one opened. Reading is safe from any thread. A bundle that is replaced on
// the disk is read as it was until the program ends.
class Bundles {
public:
    static bool Open(const std::string& path); // false, with a log line, for a missing or damaged file
    static void OpenFolder(const std::string& folder);
    static void Close(std::string_view path);
    static void CloseAll();
    static bool IsUsable(std::string_view path); // it is open, and no scene or template in it has turned out damaged

    static bool Has(std::string_view kind, std::string_view name);
    static std::vector<std::string> Names(std::string_view kind);
    static int TimesOpened(); // while this count stays the same, there are no new names
    // Empty when there is no such entry or when it is damaged, which is logged.
    static std::optional<std::string> Read(std::string_view kind, std::string_view name);
    static std::optional<nlohmann::json> ReadJson(std::string_view kind, std::string_view name);
};
