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
// The file stays where it is, so that there is one at any moment; only disks that know no links have it move away.
void Keep(const std::string& path, const std::string& name) {
    std::string beside = name + ".new";
    unlink(beside.c_str());
    if (link(path.c_str(), beside.c_str()) != 0 || rename(beside.c_str(), name.c_str()) != 0)
        rename(path.c_str(), name.c_str());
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
    if (written && !keepOldAs.empty()) Keep(path, keepOldAs);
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
