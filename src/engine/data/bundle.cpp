#include "engine/data/bundle.h"

#include "engine/data/files.h"
#include "engine/log.h"

#include <zlib.h>
#include <zstd.h>

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <mutex>
#include <unordered_map>

// File: magic, length of the index, index (CBOR: [kind, name, offset, packed size, size, checksum]...), entries.
namespace {
constexpr std::string_view kMagic = "TVXBUNDLE1";
constexpr size_t kLargestEntry = 1u << 30;

struct Entry {
    uint64_t offset, packedSize, size;
    uint32_t checksum;
};
struct Bundle {
    std::string path;
    int file = -1; // stays open: an update that replaces the file must not disturb the game, which knows the old one
    std::unordered_map<std::string, std::unordered_map<std::string, Entry>> entries; // by kind and name
    std::atomic<bool> hasLostObjects = false; // a scene or template could not be read

    explicit Bundle(const std::string& path_) : path(path_), file(open(path_.c_str(), O_RDONLY | O_CLOEXEC)) {}
    ~Bundle() {
        if (file >= 0) close(file);
    }

    // Fills `bytes` with what stands there, from any thread. False when the file ends before that.
    bool Read(uint64_t place, std::string& bytes) const {
        for (size_t done = 0; done < bytes.size();) {
            const ssize_t count = pread(file, bytes.data() + done, bytes.size() - done, off_t(place + done));
            if (count < 0 && errno == EINTR) continue;
            if (count <= 0) return false;
            done += size_t(count);
        }
        return true;
    }
};
std::vector<std::shared_ptr<Bundle>> bundles;
std::map<std::string, std::shared_ptr<Bundle>> everOpened; // also those that are closed, by path
std::mutex mutex;
std::atomic<int> timesOpened = 0;

uint32_t Checksum(std::string_view bytes) {
    return static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

const Entry* FindEntry(const Bundle& bundle, std::string_view kind, std::string_view name) {
    auto ofKind = bundle.entries.find(std::string(kind));
    if (ofKind == bundle.entries.end()) return nullptr;
    auto entry = ofKind->second.find(std::string(name));
    return entry == ofKind->second.end() ? nullptr : &entry->second;
}

// Reads where each entry lies in the file. Returns null, or throws, when the file is missing or damaged.
std::shared_ptr<Bundle> ReadIndex(const std::string& path) {
    auto bundle = std::make_shared<Bundle>(path);
    uint32_t length = 0;
    std::string head(kMagic.size() + sizeof length, 0);
    if (!bundle->Read(0, head) || !head.starts_with(kMagic)) return nullptr;
    std::memcpy(&length, head.data() + kMagic.size(), sizeof length);

    const uint64_t firstEntry = head.size() + length, fileSize = uint64_t(lseek(bundle->file, 0, SEEK_END));
    if (firstEntry > fileSize) return nullptr;
    std::string index(length, 0);
    if (!bundle->Read(head.size(), index)) return nullptr;
    for (const auto& row : nlohmann::json::from_cbor(index)) {
        const Entry entry{firstEntry + row.at(2).get<uint64_t>(), row.at(3), row.at(4), row.at(5)};
        const bool isCutShort = entry.offset + entry.packedSize > fileSize;
        if (isCutShort) return nullptr;
        bundle->entries[row.at(0)][row.at(1)] = entry;
    }
    return bundle;
}
}

void BundleWriter::Add(std::string kind, std::string name, std::string_view bytes) {
    std::string packed(ZSTD_compressBound(bytes.size()), 0);
    packed.resize(ZSTD_compress(packed.data(), packed.size(), bytes.data(), bytes.size(), ZSTD_CLEVEL_DEFAULT));
    entries_.push_back({std::move(kind), std::move(name), std::move(packed), bytes.size(), Checksum(bytes)});
}

void BundleWriter::Add(std::string kind, std::string name, const nlohmann::json& value) {
    std::vector<uint8_t> bytes = nlohmann::json::to_cbor(value);
    Add(std::move(kind), std::move(name), std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

// Copies all entries of another bundle, still packed and in the same order, except those of one kind.
void BundleWriter::AddAll(const std::string& path, std::string_view without) {
    const std::shared_ptr<Bundle> bundle = ReadIndex(path);
    if (!bundle) throw std::runtime_error(path + " is missing or damaged");
    std::map<uint64_t, Entry> inOrder; // by their places in the file
    for (const auto& [kind, names] : bundle->entries) {
        if (kind == without) continue;
        for (const auto& [name, entry] : names) {
            std::string packed(entry.packedSize, 0);
            if (!bundle->Read(entry.offset, packed)) throw std::runtime_error(path + " is damaged");
            inOrder[entry.offset] = {kind, name, std::move(packed), entry.size, entry.checksum};
        }
    }
    for (auto& [place, entry] : inOrder) entries_.push_back(std::move(entry));
}

// The file begins with its mark and the length of the index. Then come the index and all entries, one behind the other.
void BundleWriter::Save(const std::string& path) const {
    nlohmann::json index = nlohmann::json::array();
    std::string body;
    for (const Entry& entry : entries_) {
        index.push_back({entry.kind, entry.name, body.size(), entry.packed.size(), entry.size, entry.checksum});
        body += entry.packed;
    }
    std::vector<uint8_t> packedIndex = nlohmann::json::to_cbor(index);
    auto length = static_cast<uint32_t>(packedIndex.size());
    std::string file(kMagic);
    file.append(reinterpret_cast<const char*>(&length), sizeof length);
    file.append(packedIndex.begin(), packedIndex.end());
    file += body;
    if (!WriteFile(path, file)) throw std::runtime_error("can't write " + path);
}

// Reads what a content file has, when it is opened for the first time. Returns null when it is missing or damaged.
static std::shared_ptr<Bundle> FindOrReadIndex(const std::string& path) {
    std::shared_ptr<Bundle>& bundle = everOpened[path];
    try {
        if (!bundle) bundle = ReadIndex(path);
    } catch (const std::exception&) { // whatever a damaged index makes the reader say
    }
    return bundle;
}

// Opens a content file. What it has is found before the same entries in files that were opened earlier. Only the main
// thread opens and closes files, and others read in those that are open: so only their list is locked.
bool Bundles::Open(const std::string& path) {
    const std::shared_ptr<Bundle> bundle = FindOrReadIndex(path);
    if (!bundle) {
        LogError("The content file ", path, " is missing or damaged. ./play builds it again once it is deleted.");
        return false;
    }
    bundle->hasLostObjects = false;
    std::lock_guard lock(mutex);
    // One that was open already moves to the end, where the search begins.
    std::erase_if(bundles, [&](const auto& open) { return open->path == path; });
    bundles.push_back(bundle);
    ++timesOpened;
    return true;
}

// Opens them by name, so that the order is the same on each disk.
void Bundles::OpenFolder(const std::string& folder) {
    std::error_code error;
    std::vector<std::string> paths;
    for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
        const std::string extension = file.path().extension();
        const bool isBundle = file.is_regular_file() && (extension == ".bundle" || extension.empty());
        if (isBundle) paths.push_back(file.path());
    }
    if (paths.empty()) LogError("There is no content in '", folder, "'.");
    std::sort(paths.begin(), paths.end());
    for (const std::string& path : paths) Open(path);
}

void Bundles::Close(std::string_view path) {
    std::lock_guard lock(mutex);
    std::erase_if(bundles, [&](const auto& open) { return open->path == path; });
}

void Bundles::CloseAll() {
    std::lock_guard lock(mutex);
    bundles.clear();
    everOpened.clear();
}

bool Bundles::IsUsable(std::string_view path) {
    std::lock_guard lock(mutex);
    return std::ranges::any_of(bundles, [&](const auto& open) { return open->path == path && !open->hasLostObjects; });
}

bool Bundles::Has(std::string_view kind, std::string_view name) {
    std::lock_guard lock(mutex);
    return std::any_of(bundles.begin(), bundles.end(), [&](const auto& open) { return FindEntry(*open, kind, name); });
}

std::vector<std::string> Bundles::Names(std::string_view kind) {
    std::vector<std::string> names;
    std::lock_guard lock(mutex);
    for (const auto& bundle : bundles) {
        const auto ofKind = bundle->entries.find(std::string(kind));
        if (ofKind == bundle->entries.end()) continue;
        for (const auto& [name, entry] : ofKind->second) names.push_back(name);
    }
    std::sort(names.begin(), names.end());
    names.erase(std::unique(names.begin(), names.end()), names.end()); // several bundles may have an entry
    return names;
}

int Bundles::TimesOpened() {
    return timesOpened;
}

// Returns the bundle that was opened last of those that have such an entry.
static std::shared_ptr<Bundle> FindBundleWith(std::string_view kind, std::string_view name) {
    std::lock_guard lock(mutex);
    for (size_t i = bundles.size(); i-- > 0;)
        if (FindEntry(*bundles[i], kind, name)) return bundles[i];
    return nullptr;
}

// Notes that an entry is damaged, and logs it once.
static void ReportDamage(Bundle& bundle, std::string_view kind, std::string_view name) {
    if (kind == "scene" || kind == "template") bundle.hasLostObjects = true;
    if (FirstTime(Join("damaged ", kind, name, bundle.path)))
        LogError("The ", kind, " '", name, "' in ", bundle.path, " is damaged.");
}

// Unpacks an entry. One that is damaged is reported, and counts as missing.
std::optional<std::string> Bundles::Read(std::string_view kind, std::string_view name) {
    const std::shared_ptr<Bundle> bundle = FindBundleWith(kind, name);
    if (!bundle) return std::nullopt;
    const Entry& entry = *FindEntry(*bundle, kind, name);
    // A damaged index may speak of any size.
    std::string packed(std::min<uint64_t>(entry.packedSize, kLargestEntry), 0);
    std::string bytes(std::min<uint64_t>(entry.size, kLargestEntry), 0);
    const bool isRead = bundle->Read(entry.offset, packed);
    const size_t size = ZSTD_decompress(bytes.data(), bytes.size(), packed.data(), packed.size());
    const bool isWhole = isRead && size == entry.size && Checksum(bytes) == entry.checksum;
    if (isWhole) return bytes;
    ReportDamage(*bundle, kind, name);
    return std::nullopt;
}

std::optional<nlohmann::json> Bundles::ReadJson(std::string_view kind, std::string_view name) {
    std::optional<std::string> bytes = Read(kind, name);
    if (!bytes) return std::nullopt;
    return nlohmann::json::from_cbor(*bytes);
}
