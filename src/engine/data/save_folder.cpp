#include "engine/data/save_folder.h"

#include "engine/log.h"
#include "engine/objects/ref.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

std::string UserDataFolder() {
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data == '/') return data;
    const char* home = std::getenv("HOME");
    if (!home || *home != '/') {
        const passwd* user = getpwuid(getuid());
        if (!user) throw GameError("This user has no home folder.");
        home = user->pw_dir;
    }
    return Join(home, "/.local/share");
}

// Returns false only when another game uses the folder. The lock is on the folder itself, so no file is left behind. It
// stays until this program ends, and the system closes what it has open.
bool LockFolder(const std::string& folder) {
    std::error_code ignored;
    std::filesystem::create_directories(folder, ignored);
    const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (file < 0) return true; // that is reported when the folder is used
    const bool isLocked = flock(file, LOCK_EX | LOCK_NB) == 0;
    if (isLocked) return true;
    const bool isTaken = errno == EWOULDBLOCK; // else the disk knows no locks, like some in a network
    close(file);
    return !isTaken;
}
