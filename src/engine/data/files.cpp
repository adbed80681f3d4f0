#include "engine/data/files.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {
std::string contentFolder, saveFolder;
}

// Returns nothing for a file that is missing or can't be read as a whole.
std::optional<std::string> ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream bytes;
    file >> std::noskipws >> bytes.rdbuf();
    const bool isWhole = file.eof(); // a missing file never gets there, nor does one on a failing disk
    if (!isWhole) return std::nullopt;
    return std::move(bytes).str();
}

bool IsMissing(const std::string& path) {
    std::error_code fault;
    return !std::filesystem::exists(path, fault) && !fault;
}

namespace {
// Keeps a file that will be replaced under a second name, in place of what had that name. It stays where it is as well,
// so that there is one at any moment. Only on disks that know no links it moves away.
void KeepOldFile(const std::string& path, const std::string& secondName) {
    const std::string newLink = secondName + ".new"; // making a link replaces no file, but renaming one does
    unlink(newLink.c_str());
    const bool isLinked = ::link(path.c_str(), newLink.c_str()) == 0;
    const bool isKept = isLinked && rename(newLink.c_str(), secondName.c_str()) == 0;
    if (!isKept) rename(path.c_str(), secondName.c_str());
}
}

static bool WriteAll(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = write(file, bytes.data(), bytes.size());
        const bool wasInterrupted = count < 0 && errno == EINTR;
        if (wasInterrupted) continue;
        if (count <= 0) return false;
        bytes.remove_prefix(size_t(count));
    }
    return true;
}

// The new file is written beside the old one, and takes its place only when it is complete on the disk.
bool WriteFile(const std::string& path, std::string_view bytes, const std::string& keepOldAs) {
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    const std::string beside = path + ".new";
    const int file = open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
    if (file < 0) return false;
    const bool isOnDisk = WriteAll(file, bytes) && fsync(file) == 0;
    const bool isClosed = close(file) == 0;
    const bool isComplete = isOnDisk && isClosed;

    if (isComplete && !keepOldAs.empty()) KeepOldFile(path, keepOldAs);
    const bool isInPlace = isComplete && rename(beside.c_str(), path.c_str()) == 0;
    if (isInPlace) return true;
    const int reason = errno;
    unlink(beside.c_str());
    errno = reason; // for the caller
    return false;
}

namespace folders {
const std::string& Content() {
    return contentFolder;
}
const std::string& Saves() {
    return saveFolder;
}
void Set(std::string content, std::string saves) {
    contentFolder = std::move(content);
    saveFolder = std::move(saves);
}
}
