#include "checks.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "objects.h"
#include "pictures.h"
#include "sounds.h"
#include "tables.h"

#include <cstdio>
#include <filesystem>
#include <nlohmann/json.hpp>

// One step of building the content, as the build system asks for it:
//     torvex_builder STEP OUTPUT INPUT...
// It runs in the folder above content/. Beside the output it lists the files it read in OUTPUT.d.
namespace fs = std::filesystem;

namespace {
using Inputs = std::vector<std::string>;

struct Step {
    Faults faults;
    BundleWriter output;
    std::set<std::string> used;
};

// objects OUTPUT classes.json FILES...: the templates, scenes, rooms and animators in them. They come together, because
// they share templates, and reading those is most of the work.
void BuildObjects(Step& step, const Inputs& inputs) {
    Library library("content", Json::parse(ReadFile(inputs.at(0)).value()));
    for (size_t i = 1; i < inputs.size(); ++i)
        for (Built& built : BuildObjects(library, inputs[i], step.faults))
            step.output.Add(std::move(built.kind), std::move(built.name), built.value);
    step.used = library.used;
}

void DrawPictures(Step& step, const Inputs& inputs, const std::string& variant) {
    step.faults.Try([&] { DrawPictures("content", inputs.at(0), variant, step.output, step.used); });
    for (const char* kit : {"kit.css", "kit.svg", "sketch.css"}) step.used.insert(std::string("content/kit/") + kit);
}
void BuildPictures(Step& step, const Inputs& inputs) {
    DrawPictures(step, inputs, "");
}
void BuildSketches(Step& step, const Inputs& inputs) {
    DrawPictures(step, inputs, "@sketch");
}
void BuildCloseUps(Step& step, const Inputs& inputs) {
    DrawPictures(step, inputs, "@close");
}

// atlases OUTPUT NAME PICTURES...
void BuildAtlases(Step& step, const Inputs& inputs) {
    PackAtlases(inputs.at(0), {inputs.begin() + 1, inputs.end()}, step.output);
}

// A table goes to the game as it stands.
void BuildList(Step& step, const Inputs& inputs) {
    step.faults.Try(
        [&] { step.output.Add("list", fs::path(inputs.at(0)).stem(), Yaml::Read(inputs[0]).at(0).ToJson()); });
}

void BuildTexts(Step& step, const Inputs& inputs) {
    step.faults.Try(
        [&] { step.output.Add("texts", fs::path(inputs.at(0)).stem(), ReadTexts(inputs[0], step.faults)); });
    step.used.insert("content/texts/en.yaml");
}

void BuildFont(Step& step, const Inputs& inputs) {
    step.output.Add("font", fs::path(inputs.at(0)).stem(), std::string_view(ReadFile(inputs[0]).value()));
}

void BuildSounds(Step& step, const Inputs& inputs) {
    MakeSounds(inputs.at(0), step.output, step.faults, step.used);
}

// catalogue OUTPUT scenes.yaml PARTS...: the numbered list of all scenes, and what pages need to know of rooms before
// they load them.
void BuildCatalogue(Step& step, const Inputs& inputs) {
    for (size_t i = 1; i < inputs.size(); ++i) Bundles::Open(inputs[i]);
    std::vector<std::string> scenes, others = Bundles::Names("scene");
    const std::vector<Yaml> first = Yaml::Read(inputs.at(0));
    for (const Yaml& name : first.at(0).Expect(Yaml::Kind::List).items)
        step.faults.Try([&] {
            if (!std::erase(others, name.Text()))
                Fail(name.place, "there is no scene '", name.text, "'", Suggest(name.text, others));
            scenes.push_back(name.text);
        });
    scenes.insert(scenes.end(), others.begin(), others.end());
    step.output.Add("list", "scenes", Json(scenes));
    std::string lines;
    for (const std::string& room : Bundles::Names("room"))
        if (room.find("Practice") == std::string::npos) // those are on no page
            lines += Bundles::ReadJson("room", room).value().get<std::string>() + "\n";
    step.output.Add("text", "levelDescriptions", std::string_view(lines));

    std::map<std::string, Json> templates;
    for (const std::string& name : Bundles::Names("template")) templates[name] = *Bundles::ReadJson("template", name);
    CheckTemplates(templates, step.faults);
}

void BuildBundle(Step& step, const Inputs& inputs) {
    for (const std::string& part : inputs) step.output.AddAll(part);
}
// The same for small machines: pictures have half the width and height.
void BuildLowBundle(Step& step, const Inputs& inputs) {
    for (const std::string& part : inputs) step.output.AddAll(part, "atlas full");
}

const std::map<std::string, void (*)(Step&, const Inputs&)> kSteps = {
    {"objects", BuildObjects},     {"pictures", BuildPictures}, {"sketches", BuildSketches},
    {"closeups", BuildCloseUps},   {"atlases", BuildAtlases},   {"list", BuildList},
    {"texts", BuildTexts},         {"font", BuildFont},         {"sounds", BuildSounds},
    {"catalogue", BuildCatalogue}, {"bundle", BuildBundle},     {"lowbundle", BuildLowBundle}};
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
    for (int i = 3; i < count; ++i)
        if (fs::exists(words[i])) step.used.insert(words[i]);
    std::string list = output + ":";
    for (const std::string& path : step.used) list += " " + fs::absolute(path).string();
    return WriteFile(output + ".d", list + "\n") ? 0 : 1;
}
