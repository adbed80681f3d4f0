#include "step.h"

#include "engine/data/files.h"
#include "engine/log.h"
#include "step_cache.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

namespace fs = std::filesystem;

namespace {
void SaveIfChanged(const BundleWriter& bundle, const std::string& path) {
    const std::string fresh = path + ".fresh";
    bundle.Save(fresh);
    if (ReadFile(fresh) == ReadFile(path))
        fs::remove(fresh);
    else
        fs::rename(fresh, path);
}

// Returns the path from the folder on, if it leads there.
std::string Below(const std::string& folder, const std::string& path) {
    return path.starts_with(folder) ? path.substr(folder.size()) : path;
}

// Returns the path as it stands in a list of dependencies, where a bare space ends it.
std::string Escaped(std::string path) {
    for (size_t at = 0; (at = path.find(' ', at)) != std::string::npos; at += 2) path.insert(at, 1, '\\');
    return path;
}
}

int RunStep(const Steps& steps, int count, char** words, bool isCached) {
    if (count != 4 || !steps.contains(words[2])) {
        std::fprintf(stderr, "%s FOLDER STEP OUTPUT, with the inputs in OUTPUT.inputs\n", words[0]);
        return 2;
    }
    // The SVG library would start a thread for every core in every step, and the steps already run side by side.
    setenv("RAYON_NUM_THREADS", "1", 1);
    const std::string here = fs::current_path().string() + "/", folder = Join(words[1], "/"),
                      output = folder + words[3];
    Step step;
    std::istringstream inputs(ReadFile(output + ".inputs").value_or(""));
    for (std::string input; std::getline(inputs, input);) {
        step.inputs.push_back(Below(here, input));
        if (fs::exists(step.inputs.back())) step.used.insert(step.inputs.back());
    }
    try {
        std::optional<StepCache> cache;
        if (isCached && !std::getenv("CCACHE_DISABLE")) cache.emplace("/proc/self/exe", words[2], step.inputs);
        if (!cache || !cache->Fetch(output, step.used)) {
            steps.at(words[2])(step);
            if (step.faults.list.empty()) SaveIfChanged(step.output, output);
            if (step.faults.list.empty() && cache) cache->Store(output, step.used);
        }
    } catch (const std::exception& error) {
        step.faults.list.push_back(error.what());
    }
    for (const std::string& fault : step.faults.list) std::fprintf(stderr, "%s\n", fault.c_str());
    if (!step.faults.list.empty()) return 1;
    std::string list = Join(words[3], ":");
    for (const std::string& path : step.used) list += " " + Escaped(Below(folder, fs::absolute(path)));
    return WriteFile(output + ".d", list + "\n") ? 0 : 1;
}
