#include "step_cache.h"

#include "engine/data/files.h"
#include "engine/log.h"

#include <cstdlib>
#include <functional>
#include <sstream>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {
// Returns a name for the text and for what is in the files. A missing file counts, too.
std::string NameFor(std::string text, const std::set<std::string>& files) {
    const std::hash<std::string> sum;
    for (const std::string& file : files) text += Join("\n", file, " ", sum(ReadFile(file).value_or("missing")));
    return std::to_string(sum(text));
}

// Other builds read the cache meanwhile, so a file appears there whole or not at all.
void Keep(const std::string& path, const std::string& bytes) {
    const std::string fresh = Join(path, ".", getpid());
    if (WriteFile(fresh, bytes)) fs::rename(fresh, path);
}
}

StepCache::StepCache(const std::string& program, std::string step, const std::vector<std::string>& inputs) {
    const char *cache = std::getenv("XDG_CACHE_HOME"), *home = std::getenv("HOME");
    folder_ = Join(cache && *cache ? cache : Join(home ? home : "", "/.cache"), "/torvex-content/");
    std::set<std::string> files(inputs.begin(), inputs.end());
    files.insert(program);
    for (const std::string& input : inputs) step += " " + input;
    call_ = NameFor(step, files);
}

bool StepCache::Fetch(const std::string& output, std::set<std::string>& used) const {
    const std::optional<std::string> list = ReadFile(folder_ + call_ + ".read");
    if (!list) return false;
    std::set<std::string> read;
    std::istringstream lines(*list);
    for (std::string line; std::getline(lines, line);) read.insert(line);
    const std::optional<std::string> result = ReadFile(folder_ + NameFor(call_, read));
    if (!result || (ReadFile(output) != result && !WriteFile(output, *result))) return false;
    used.merge(read);
    return true;
}

void StepCache::Store(const std::string& output, const std::set<std::string>& used) const {
    std::string list;
    for (const std::string& path : used) {
        // Files outside the tree have no name that others share. One that was edited meanwhile may not match the
        // result.
        if (path.starts_with('/') || fs::last_write_time(path) >= began_) return;
        list += path + "\n";
    }
    Keep(folder_ + NameFor(call_, used), ReadFile(output).value());
    Keep(folder_ + call_ + ".read", list);
}
