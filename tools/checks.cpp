#include "checks.h"

#include <limits>

namespace {
struct Found {
    const Object& object;
    const Object::Part& part;
    const Classes& classes;

    bool Is(const std::string& type) const { return classes.Has(type) && classes.IsA(part.type, type); }
};

// Rays take whatever is on layer 0 for a wall, and shots that hit something without this tag fly on.
void OnlyWallsAreOnLayerZero(const Found& found) {
    if (!found.Is("Collider") || found.object.layer != 0 || !found.part.enabled) return;
    if (found.part.written.value("isTrigger", false))
        Fail(found.part.PlaceOf("isTrigger"), "a trigger on layer Default would be taken for a wall: give '",
             found.object.name, "' another layer");
    if (found.object.tag != "Collision")
        Fail(found.part.place, "only walls and floors may have colliders on layer Default: give '", found.object.name,
             "' another layer or, if it is a wall, the tag Collision");
}

// Code takes entries of these lists by number.
void ListsAreLongEnough(const Found& found) {
    struct Length {
        const char* field;
        size_t least, most;
    };
    constexpr size_t kAny = std::numeric_limits<size_t>::max();
    constexpr Length kLengths[] = {
        {"entranceLights", 12, 12},     // direction + 4 x page
        {"sketchEntranceLights", 4, 4}, // one a direction
        {"possibleLaserSights", 3, 3},  // alone, first hero, second hero
        {"possibleLaserEnd", 3, 3},      {"changeableGrenades", 3, kAny},
        {"lightShafts", 4, 4},                                        // one a page; the boss has the fourth
        {"terrainMaterials", 4, 4},      {"blessingPriceList", 3, 3}, // one a size of donation
        {"blessingProperties", 6, kAny},                              // three offers, also after a few were taken
    };
    for (const auto& [field, list] : found.part.written.items()) {
        if (!list.is_array()) continue;
        for (const Length& length : kLengths)
            if (field == length.field && (list.size() < length.least || list.size() > length.most))
                Fail(found.part.PlaceOf(field), field, " needs ", length.least, length.most == kAny ? " or more" : "",
                     " entries, found ", list.size());
    }
}

// 0 stands for one shot a request; less stands for nothing.
void FireRatesAreNotNegative(const Found& found) {
    if (!found.Is("Firearm")) return;
    for (const char* field : {"fireRate", "startFireRate", "finalFireRate"})
        if (found.part.written.value(field, 0.0) < 0)
            Fail(found.part.PlaceOf(field), field, " is below 0: write 0 for one shot a request");
}

// Beams and rays are classes of their own and need none.
void ShotsHaveASpeed(const Found& found) {
    const Json& fields = found.part.written;
    if (found.part.type != "Firearm" || fields.value("ammo", Json()).is_null()) return;
    if (fields.value("minSpeed", 0) <= 0 && fields.value("maxSpeed", 0) <= 0)
        Fail(found.part.PlaceOf("ammo"), "the shots of '", found.object.name,
             "' would not move: give its Firearm a minSpeed and a maxSpeed");
}

// The first room of a run draws from these steps of a new player's items, however far he has got.
void IntroductionIsWhole(const Found& found) {
    const Json steps = found.part.written.value("storedItemsExpoSequence", Json::array());
    if (steps.empty()) return;
    for (const size_t step : {0, 3, 6, 9, 12, 15, 17, 20})
        if (step >= steps.size() || steps[step].value("list", Json::array()).empty())
            Fail(found.part.PlaceOf("storedItemsExpoSequence"), "storedItemsExpoSequence needs an item in entry ",
                 step);
}

// Enemies that replace one another in a room take the numbers behind that of the first.
void RoomNumbersAreApart(const std::vector<Found>& all) {
    constexpr int kGap = 20;
    std::map<int, const Found*> known;
    for (const Found& found : all) {
        if (!found.Is("PersistentObject")) continue;
        const int id = found.part.written.value("SceneUniqueObjectID", 0);
        auto next = known.lower_bound(id - kGap + 1);
        if (next != known.end() && next->first < id + kGap)
            Fail(found.part.PlaceOf("SceneUniqueObjectID"), "SceneUniqueObjectID ", id, " of '", found.object.name,
                 "' is too near to ", next->first, " of '", next->second->object.name, "': keep ", kGap,
                 " numbers between them");
        known[id] = &found;
    }
}

constexpr void (*kForEach[])(const Found&) = {OnlyWallsAreOnLayerZero, ListsAreLongEnough, FireRatesAreNotNegative,
                                              ShotsHaveASpeed, IntroductionIsWhole};
constexpr void (*kForScenes[])(const std::vector<Found>&) = {RoomNumbersAreApart};
}

void CheckObjects(const std::vector<const Object*>& objects, bool isScene, const Classes& classes, Faults& faults) {
    std::vector<Found> all;
    for (const Object* object : objects)
        for (const Object::Part& part : object->components) all.push_back({*object, part, classes});
    for (auto check : kForEach)
        for (const Found& found : all) faults.Try([&] { check(found); });
    if (isScene)
        for (auto check : kForScenes) faults.Try([&] { check(all); });
}

// Stored runs hold these ids, so the formula must never change. It is FNV-1a.
int PrefabId(const std::string& templateName) {
    constexpr uint32_t kFirst = 10'000; // the pool keeps lower numbers for objects without a template
    uint32_t hash = 2166136261u;
    for (unsigned char letter : templateName) hash = (hash ^ letter) * 16777619u;
    return int(kFirst + hash % (uint32_t(std::numeric_limits<int>::max()) - kFirst));
}

void CheckTemplates(const std::map<std::string, Json>& templates, Faults& faults) {
    std::map<int, std::string> owners;
    for (const auto& [name, graph] : templates)
        for (const Json& component : graph["objects"].at(0).value("components", Json::array())) {
            if (component["class"] != "PrefabInfo") continue;
            const auto [owner, isNew] = owners.emplace(component["fields"]["projectUniquePrefabID"], name);
            if (!isNew)
                faults.list.push_back(Join("the templates '", owner->second, "' and '", name,
                                           "' have the same id: rename the newer one"));
        }
}
