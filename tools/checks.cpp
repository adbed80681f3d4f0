#include "checks.h"

#include "common/types/enemy_templates.h"
#include "common/types/item_types.h"

#include <limits>
#include <set>

namespace {
struct Found {
    const Object& object;
    const Object::Part& part;
    const Classes& classes;
    const std::string& scene; // empty in a template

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

// Negative friction, for one, takes every body that touches it out of the world.
void NumbersMeanSomething(const Found& found) {
    struct Range {
        const char *type, *field;
        double least, most;
        const char* advice;
    };
    constexpr double kAny = std::numeric_limits<double>::max();
    constexpr Range kRanges[] = {
        {"Firearm", "fireRate", 0, kAny, "write 0 for one shot a request"},
        {"Firearm", "startFireRate", 0, kAny, "write 0 for one shot a request"},
        {"Firearm", "finalFireRate", 0, kAny, "write 0 for one shot a request"},
        {"Firearm", "handHolding", 1, 4, "write 1 for one hand, 2 for both, 3 for a gun in each"},
        {"Body", "friction", 0, kAny, "write 0 for what slides along everything"},
    };
    for (const Range& range : kRanges) {
        const auto number = found.part.written.find(range.field);
        if (number == found.part.written.end() || !found.Is(range.type)) continue;
        const bool isBelow = *number < range.least;
        if (isBelow || *number > range.most)
            Fail(found.part.PlaceOf(range.field), range.field, isBelow ? " is below " : " is above ",
                 isBelow ? range.least : range.most, ": ", range.advice);
    }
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

// The bellhop offers the first three, and the epilogue has templates only for some people.
void ThreePeopleCanBeSummoned(const Found& found) {
    if (!found.Is("EpilogueChooseNPCUI")) return;
    const Json offered = found.part.written.value("possibleNpcTypes", Json::array());
    const auto firstThree = offered.begin() + std::min<ptrdiff_t>(3, std::ssize(offered));
    int known = 0;
    for (const char* name : {"Doc", "Armorer", "Gunlord", "Monk", "Ninja"})
        known += std::find(offered.begin(), firstThree, found.classes.Enum("NPCType").at(name)) != firstThree;
    if (known < 3)
        Fail(found.part.PlaceOf("possibleNpcTypes"),
             "possibleNpcTypes must begin with three different ones of Doc, Armorer, Gunlord, Monk and Ninja");
}

// A continued run makes each enemy anew, as the template of his kind. Without one of his own he is gone or changed.
[[noreturn]] void RefuseEnemy(const Place& place, std::string_view name) {
    Fail(place, "'", name, "' would be lost or changed by Save and Continue: give it a DamageSource of its own, and ",
         "that a row in src/common/types/enemy_templates.h");
}

bool IsEnemyTemplate(std::string_view name) {
    if (name.ends_with(kSketchSuffix)) name.remove_suffix(kSketchSuffix.size());
    return std::ranges::count(kEnemyTemplates, name, &EnemyTemplate::name) > 0;
}

void EnemiesSurviveSaving(const Found& found) {
    using enum DamageSource;
    constexpr DamageSource kComeWithTheirRoom[] = {
        NotSet,         DestroyableItem,     DestroyableGold, W02ExplosiveBarrel,
        PassiveBarrier, W03SmallShieldDrone, W00ChaosMonster};
    const Json& fields = found.part.written;
    if (!found.Is("DamageableObjectEnemy") || fields.value("isPlatfromEnemy", false)) return;
    const auto kind = DamageSource(fields.value("damageInfo", Json::object()).value("source", 0));
    if (std::ranges::count(kComeWithTheirRoom, kind)) return;
    const Object* top = &found.object;
    while (top && !top->FindComponent("PrefabInfo", found.classes)) top = top->parent;
    const std::string name = top ? top->origin->At("template").text : found.object.name;
    const bool isPlaced = !found.scene.empty() && !found.scene.starts_with("W00_"); // tutorials aren't continued
    if (!isPlaced && !IsEnemyTemplate(name)) return;
    const std::string_view known = EnemyTemplateOf(kind);
    if (name != known && name != Join(known, kSketchSuffix)) RefuseEnemy(found.part.PlaceOf("damageInfo"), name);
    if (found.object.name.find("Bat") != std::string::npos)
        Fail(found.object.place, "an enemy with \"Bat\" in its name is never saved: rename '", found.object.name, "'");
}

std::string MemberName(const Classes& classes, const char* type, int member) {
    for (const auto& [name, number] : classes.Enum(type).items())
        if (number == member) return name;
    return std::to_string(member);
}

// Bosses come back with their room. Their templates are called like their kinds.
void PlacesNameEnemiesThatSurviveSaving(const Found& found) {
    const Json& fields = found.part.written;
    const auto check = [&](const char* field, const Json& link) {
        const std::string name = link.is_null() ? "" : link.at("template");
        if (!name.empty() && !IsEnemyTemplate(name) && !found.classes.Enum("DamageSource").contains(name))
            RefuseEnemy(found.part.PlaceOf(field), name);
    };
    if (found.Is("ReplaceableEnemy")) check("replacedEnemyPrefab", fields.value("replacedEnemyPrefab", Json()));
    if (found.Is("RandomSpawner"))
        for (const Json& link : fields.value("templates", Json::array())) check("templates", link);
    for (const char* list : {"possibleReplacementList", "possibleEnemiesList"})
        for (const Json& entry : fields.value(list, Json::array()))
            if (const int kind = entry.value("source", 0); EnemyTemplateOf(DamageSource(kind)).empty())
                RefuseEnemy(found.part.PlaceOf(list), MemberName(found.classes, "DamageSource", kind));
}

// Returns the fields of that class on a template's top object; an empty record without it.
Json FieldsOf(const Json& graph, std::string_view type) {
    for (const Json& component : graph["objects"].at(0).value("components", Json::array()))
        if (component["class"].get<std::string>() == type) return component.value("fields", Json::object());
    return Json::object();
}

// A blueprint gives the first item of its group, and the doctor and the armourer sell three kits each.
void CatalogueIsWhole(const Classes& classes, const std::map<std::string, Json>& templates, Faults& faults) {
    constexpr std::array kKits{"MedKit", "RepairKit"}; // the first members of ConsumableType
    constexpr int kKitsOnSale = 3;
    if (!templates.contains("Package") || !templates.contains("GameData")) return;
    std::set<int> filled, recorded;
    std::map<size_t, int> kits;
    for (const Json& entry : FieldsOf(templates.at("Package"), "Package").value("catalogue", Json::array())) {
        const Json& item = templates.at(entry["template"]);
        const Json info = FieldsOf(item, "ItemInfo");
        filled.insert(info.value("itemGroup", int(ItemGroup::Other)));
        if (info.value("itemType", -1) == int(ItemType::Consumable) &&
            info.value("itemRarity", 0) != int(ItemRarity::Legendary))
            ++kits[FieldsOf(item, "Consumable").value("typeOfConsumable", size_t(0))];
    }
    for (const Json& record :
         FieldsOf(templates.at("GameData"), "GameData").value("blueprintsStatusList", Json::array()))
        recorded.insert(record.value("itemGroup", int(ItemGroup::Other)));
    for (int group = 0; group < int(ItemGroup::NumGroups); ++group) {
        const std::string name = MemberName(classes, "ItemGroup", group);
        if (!filled.contains(group)) faults.list.push_back("the catalogue has no item of the ItemGroup " + name);
        if (!recorded.contains(group))
            faults.list.push_back("blueprintsStatusList of the profile lacks the ItemGroup " + name);
    }
    for (size_t kind = 0; kind < kKits.size(); ++kind)
        if (kits[kind] < kKitsOnSale)
            faults.list.push_back(
                Join("the catalogue needs ", kKitsOnSale, " of ", kKits[kind], " that are not legendary"));
}

// Returns the kinds that have a picture for the handbook and the end of a run. Each is a child of Portraits.
std::set<int> KindsWithPortrait(const Json& portraits, const Json& kinds) {
    std::set<int> shown;
    for (const Json& object : portraits["objects"]) {
        if (object["parent"] != 0) continue;
        if (const auto kind = kinds.find(object["name"]); kind != kinds.end()) shown.insert(kind->get<int>());
        for (const Json& component : object.value("components", Json::array()))
            if (component["class"] == "Portrait") shown.merge(component["fields"].value("sources", std::set<int>()));
    }
    return shown;
}

// Players want to know who or what has hit them.
void WhateverHurtsHasAPortrait(Library& library, const std::map<std::string, Json>& templates, Faults& faults) {
    using enum DamageSource;
    constexpr std::array kHarmless{DestroyableItem, DestroyableGold, PassiveBarrier}; // they only break
    if (!templates.contains("Portraits")) return;
    const std::set<int> shown = KindsWithPortrait(templates.at("Portraits"), library.classes.Enum("DamageSource"));
    std::map<int, std::string> without; // the template of each kind that has none, rather a body than its shots
    for (const auto& [name, graph] : templates)
        for (const Json& object : graph["objects"])
            for (const Json& component : object.value("components", Json::array())) {
                const Json fields = component.value("fields", Json::object());
                const int kind = fields.value("damageInfo", Json::object()).value("source", 0);
                if (shown.contains(kind) || std::ranges::count(kHarmless, DamageSource(kind))) continue;
                std::string& known = without[kind];
                if (known.empty() || (component["class"] == "DamageableObjectEnemy" && !name.ends_with(kSketchSuffix)))
                    known = name;
            }
    for (const auto& [kind, name] : without)
        faults.Try([&] {
            const std::string kindName = MemberName(library.classes, "DamageSource", kind);
            Fail(library.Find("template", name)->place, "players would see no picture of ", kindName,
                 " in the handbook and at the end of a run: add a child '", kindName, "' to Portraits");
        });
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

constexpr void (*kForEach[])(const Found&) = {
    OnlyWallsAreOnLayerZero, ListsAreLongEnough,       NumbersMeanSomething, ShotsHaveASpeed,
    IntroductionIsWhole,     ThreePeopleCanBeSummoned, EnemiesSurviveSaving, PlacesNameEnemiesThatSurviveSaving};
constexpr void (*kForScenes[])(const std::vector<Found>&) = {RoomNumbersAreApart};
}

void CheckObjects(const std::vector<const Object*>& objects, const std::string& scene, const Classes& classes,
                  Faults& faults) {
    std::vector<Found> all;
    for (const Object* object : objects)
        for (const Object::Part& part : object->components) all.push_back({*object, part, classes, scene});
    for (auto check : kForEach)
        for (const Found& found : all) faults.Try([&] { check(found); });
    if (!scene.empty())
        for (auto check : kForScenes) faults.Try([&] { check(all); });
}

// Stored runs hold these ids, so the formula must never change. It is FNV-1a.
int PrefabId(const std::string& templateName) {
    constexpr uint32_t kFirst = 10'000; // the pool keeps lower numbers for objects without a template
    uint32_t hash = 2166136261u;
    for (unsigned char letter : templateName) hash = (hash ^ letter) * 16777619u;
    return int(kFirst + hash % (uint32_t(std::numeric_limits<int>::max()) - kFirst));
}

void CheckTemplates(Library& library, const std::map<std::string, Json>& templates, Faults& faults) {
    CatalogueIsWhole(library.classes, templates, faults);
    WhateverHurtsHasAPortrait(library, templates, faults);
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
