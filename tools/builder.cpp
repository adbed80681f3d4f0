#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "objects.h"
#include "pictures.h"

#include <cstdio>
#include <filesystem>

// One step of building the content, as the build system asks for it:
//     torvex_builder STEP OUTPUT INPUT...
// It runs in the folder above content/. Beside the output it lists the files it read in OUTPUT.d.
namespace {
using Inputs = std::vector<std::string>;

struct Step {
    Faults faults;
    BundleWriter output;
    std::set<std::string> used;
};

// objects OUTPUT classes.json FILE: the templates, scenes and animators in a file.
void BuildObjects(Step& step, const Inputs& inputs) {
    Library library("content", Json::parse(ReadFile(inputs.at(0)).value()));
    for (Built& built : BuildObjects(library, inputs.at(1), step.faults))
        step.output.Add(std::move(built.kind), std::move(built.name), built.value);
    step.used = library.used;
}

void BuildPictures(Step& step, const Inputs& inputs) {
    step.faults.Try([&] { DrawPictures("content", inputs.at(0), false, step.output); });
    for (const char* kit : {"kit.css", "kit.svg", "sketch.css"}) step.used.insert(std::string("content/kit/") + kit);
}

void BuildBundle(Step& step, const Inputs& inputs) {
    for (const std::string& part : inputs) step.output.AddAll(part);
}

const std::map<std::string, void (*)(Step&, const Inputs&)> kSteps = {
    {"objects", BuildObjects}, {"pictures", BuildPictures}, {"bundle", BuildBundle}};
}

int main(int count, char** words) {
    if (count < 3 || !kSteps.contains(words[1])) {
        std::fprintf(stderr, "torvex_builder STEP OUTPUT INPUT...\n");
        return 2;
    }
    const std::string output = words[2];
    Step step;
    try {
        kSteps.at(words[1])(step, Inputs(words + 3, words + count));
        if (step.faults.list.empty()) step.output.Save(output);
    } catch (const std::exception& error) {
        step.faults.list.push_back(error.what());
    }
    for (const std::string& fault : step.faults.list) std::fprintf(stderr, "%s\n", fault.c_str());
    if (!step.faults.list.empty()) return 1;
    step.used.insert(words + 3, words + count);
    std::string list = output + ":";
    for (const std::string& path : step.used) list += " " + std::filesystem::absolute(path).string();
    return WriteFile(output + ".d", list + "\n") ? 0 : 1;
}
