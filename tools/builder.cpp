#include "checks.h"
#include "engine/data/files.h"
#include "objects.h"
#include "step.h"
#include "tables.h"
#include "world/generator/room_names.h"

#include <filesystem>
#include <nlohmann/json.hpp>

// The steps that build everything but pictures and sounds; those are in media.cpp.
namespace fs = std::filesystem;

namespace {
// objects OUTPUT classes.json ADDITIONS FILES...: the templates, scenes, rooms and animators in the files.
void BuildObjects(Step& step) {
    Library library("content", Json::parse(ReadFile(step.inputs.at(0)).value()));
    for (size_t i = 2; i < step.inputs.size(); ++i)
        for (Built& built : BuildObjects(library, step.inputs[i], step.faults))
            step.output.Add(std::move(built.kind), std::move(built.name), built.value);
    step.used = library.used;
}

// additions OUTPUT FILES...: lists which files add to which templates and scenes. When the list changes, objects are
// built again; else they would miss an addition in a file that they have never read.
void ListAdditions(Step& step) {
    RefuseNamesGivenTwice(step.inputs, step.faults); // here, because no other step sees all files
    step.output.Add("list", "additions", ReadAdditions(step.inputs));
}

// A table goes to the game as it stands.
void BuildList(Step& step) {
    step.output.Add("list", fs::path(step.inputs.at(0)).stem(), Yaml::Read(step.inputs[0]).at(0).ToJson());
}

// texts OUTPUT languages.yaml FILES...: one table a language.
void BuildTexts(Step& step) {
    const Json tables = ReadTexts(step.inputs.at(0), {step.inputs.begin() + 1, step.inputs.end()}, step.faults);
    for (const auto& [language, table] : tables.items()) step.output.Add("texts", language, table);
}

void BuildFont(Step& step) {
    step.output.Add("font", fs::path(step.inputs.at(0)).stem(), std::string_view(ReadFile(step.inputs[0]).value()));
}

// A page needs most of these only by chance, and leaves some out without a word when they are missing.
std::vector<std::string> RoomsPlacedByName() {
    constexpr int kStartRoomsOfABook = 5;
    std::vector<std::string> names{"W04_Room_12_00_01"}; // where the epilogue begins
    const auto add = [&](const auto& more) { names.insert(names.end(), std::begin(more), std::end(more)); };
    add(std::array{kComboArena, kSpeedCourse, kFinalBossRoom});
    add(kFragmentRoomByBook);
    add(kGoldRoomByBook);
    add(kStoryRoomByBook);
    add(kBenchmarkRooms);
    for (int book = 0; book < std::ssize(kGoldRoomByBook); ++book) {
        names.push_back(Join(WorldPrefix(book), kChaosRoom, "01"));
        for (int i = 1; i <= kStartRoomsOfABook; ++i) names.push_back(Join(WorldPrefix(book), "_Room_11_00_0", i));
        for (int i = 1; i <= kSecretsOfABook; ++i) names.push_back(SecretRoomName(book, i));
        for (int i = 1; i <= kMainBossesOfABook; ++i) names.push_back(MainBossRoomName(book, i));
    }
    return names;
}

// The game knows scenes by their number. Those in the list of scenes.yaml come first, in its order.
std::vector<std::string> NumberScenes(const Yaml& first, Faults& faults) {
    std::vector<std::string> scenes, others = Bundles::Names("scene");
    for (const Yaml& name : first.Expect(Yaml::Kind::List).items)
        faults.Try([&] {
            const bool isThere = std::erase(others, name.Text()) > 0;
            if (!isThere) Fail(name.place, "there is no scene '", name.text, "'", Suggest(name.text, others));
            scenes.push_back(name.text);
        });
    scenes.insert(scenes.end(), others.begin(), others.end());
    return scenes;
}

void ExpectRoomsPlacedByName(const std::vector<std::string>& rooms, const Place& place, Faults& faults) {
    for (const std::string& name : RoomsPlacedByName())
        faults.Try([&] {
            if (!std::ranges::count(rooms, name))
                Fail(place, "the game places the room '", name, "' by its name: draw one that is called so");
        });
}

// Returns a line for each room that can be on a page.
std::string DescribeRooms(const std::vector<std::string>& rooms) {
    std::string lines;
    for (const std::string& room : rooms) {
        const bool isPractice = room.find("Practice") != std::string::npos;
        if (!isPractice) lines += Bundles::ReadJson("room", room).value().get<std::string>() + "\n";
    }
    return lines;
}

std::map<std::string, Json> ReadTemplates() {
    std::map<std::string, Json> templates;
    for (const std::string& name : Bundles::Names("template")) templates[name] = *Bundles::ReadJson("template", name);
    return templates;
}

// catalogue OUTPUT scenes.yaml classes.json PARTS...: the numbered list of all scenes, and what pages need to know of
// rooms before they load them. All templates are there by now, so this step also checks them against each other.
void BuildCatalogue(Step& step) {
    const std::string &scenesPath = step.inputs.at(0), &classesPath = step.inputs.at(1);
    for (size_t i = 2; i < step.inputs.size(); ++i) Bundles::Open(step.inputs[i]);
    const Yaml firstScenes = Yaml::Read(scenesPath).at(0);
    step.output.Add("list", "scenes", Json(NumberScenes(firstScenes, step.faults)));

    const std::vector<std::string> rooms = Bundles::Names("room");
    ExpectRoomsPlacedByName(rooms, firstScenes.place, step.faults);
    step.output.Add("text", "levelDescriptions", std::string_view(DescribeRooms(rooms)));

    Library library("content", Json::parse(ReadFile(classesPath).value()));
    CheckTemplates(library, ReadTemplates(), step.faults);
}

void BuildBundle(Step& step) {
    for (const std::string& part : step.inputs) step.output.AddAll(part);
}
// Builds the bundle for small machines, whose pictures have half the width and height.
void BuildLowBundle(Step& step) {
    for (const std::string& part : step.inputs) step.output.AddAll(part, "atlas full");
}
}

int main(int count, char** words) {
    const Steps steps = {{"objects", BuildObjects}, {"additions", ListAdditions}, {"list", BuildList},
                         {"texts", BuildTexts},     {"font", BuildFont},          {"catalogue", BuildCatalogue},
                         {"bundle", BuildBundle},   {"lowbundle", BuildLowBundle}};
    return RunStep(steps, count, words, false);
}
