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

// The build system gives whole paths. Steps take them from the folder above content/, in which they run.
void ReadInputs(Step& step, const std::string& listPath) {
    const std::string here = fs::current_path().string() + "/";
    std::istringstream lines(ReadFile(listPath).value_or(""));
    for (std::string line; std::getline(lines, line);) {
        const std::string input = Below(here, line);
        step.inputs.push_back(input);
        const bool isFile = fs::exists(input); // some are words that only the step understands
        if (isFile) step.used.insert(input);
    }
}

void Make(Work* work, Step& step, const std::string& output) {
    work(step);
    if (step.faults.list.empty()) SaveIfChanged(step.output, output);
}

// Takes the output from the cache, or makes it and keeps it there.
void MakeOnce(Work* work, Step& step, const std::string& output, const StepCache& cache) {
    if (cache.Fetch(output, step.used)) return;
    Make(work, step, output);
    if (step.faults.list.empty()) cache.Store(output, step.used);
}

// Tells the build system which files the output depends on.
bool WriteDependencies(const std::string& folder, const std::string& outputName, const std::set<std::string>& used) {
    std::string line = outputName + ":";
    for (const std::string& path : used) line += " " + Escaped(Below(folder, fs::absolute(path)));
    return WriteFile(folder + outputName + ".d", line + "\n");
}
}

int RunStep(const Steps& steps, int count, char** words, bool isCached) {
    if (count != 4 || !steps.contains(words[2])) {
        std::fprintf(stderr, "%s FOLDER STEP OUTPUT, with the inputs in OUTPUT.inputs\n", words[0]);
        return 2;
    }
    const std::string folder = Join(words[1], "/"), name = words[2], outputName = words[3];
    const std::string output = folder + outputName;
    // The SVG library would start a thread for every core in every step, and the steps already run side by side.
    setenv("RAYON_NUM_THREADS", "1", 1);

    Step step;
    ReadInputs(step, output + ".inputs");
    try {
        if (isCached && !std::getenv("CCACHE_DISABLE"))
            MakeOnce(steps.at(name), step, output, StepCache("/proc/self/exe", name, step.inputs));
        else
            Make(steps.at(name), step, output);
    } catch (const std::exception& error) {
        step.faults.list.push_back(error.what());
    }

    for (const std::string& fault : step.faults.list) std::fprintf(stderr, "%s\n", fault.c_str());
    if (!step.faults.list.empty()) return 1;
    return WriteDependencies(folder, outputName, step.used) ? 0 : 1;
}
