#include "step.h"

#include "engine/data/files.h"

#include <cstdio>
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
}

int RunStep(const Steps& steps, int count, char** words) {
    if (count < 3 || !steps.contains(words[1])) {
        std::fprintf(stderr, "%s STEP OUTPUT INPUT...\n", words[0]);
        return 2;
    }
    const std::string output = words[2];
    Step step;
    step.inputs.assign(words + 3, words + count);
    try {
        steps.at(words[1])(step);
        if (step.faults.list.empty()) SaveIfChanged(step.output, output);
    } catch (const std::exception& error) {
        step.faults.list.push_back(error.what());
    }
    for (const std::string& fault : step.faults.list) std::fprintf(stderr, "%s\n", fault.c_str());
    if (!step.faults.list.empty()) return 1;
    for (const std::string& input : step.inputs)
        if (fs::exists(input)) step.used.insert(input);
    std::string list = output + ":";
    for (const std::string& path : step.used) list += " " + fs::absolute(path).string();
    return WriteFile(output + ".d", list + "\n") ? 0 : 1;
}
