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

std::optional<std::string> ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream bytes;
    file >> std::noskipws >> bytes.rdbuf();
    if (!file.eof()) return std::nullopt; // only a failing disk stops before the end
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
    const std::string link = secondName + ".new"; // making a link replaces no file, but renaming one does
    unlink(link.c_str());
    const bool isLinked = ::link(path.c_str(), link.c_str()) == 0;
    const bool isKept = isLinked && rename(link.c_str(), secondName.c_str()) == 0;
    if (!isKept) rename(path.c_str(), secondName.c_str());
}
}

bool WriteFile(const std::string& path, std::string_view bytes, const std::string& keepOldAs) {
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    std::string beside = path + ".new";
    int file = open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
    if (file < 0) return false;
    bool written = true;
    while (written && !bytes.empty()) {
        ssize_t count = write(file, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        written = count > 0;
        if (written) bytes.remove_prefix(static_cast<size_t>(count));
    }
    written = written && fsync(file) == 0;
    written = close(file) == 0 && written;
    if (written && !keepOldAs.empty()) KeepOldFile(path, keepOldAs);
    written = written && rename(beside.c_str(), path.c_str()) == 0;
    if (written) return true;
    int reason = errno;
    unlink(beside.c_str());
    errno = reason;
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
