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

// Such enemies are in no record of a run. They come back with their room, as it was drawn.
bool ComesWithItsRoom(const Json& enemy, DamageSource kind) {
    using enum DamageSource;
    constexpr DamageSource kKinds[] = {NotSet,         DestroyableItem,     DestroyableGold, W02ExplosiveBarrel,
                                       PassiveBarrier, W03SmallShieldDrone, W00ChaosMonster};
    return enemy.value("isPlatfromEnemy", false) || std::ranges::count(kKinds, kind);
}

// Returns the name of the template that the object belongs to, or its own when it has none.
std::string TemplateNameOf(const Found& found) {
    const Object* top = &found.object;
    while (top && !top->FindComponent("PrefabInfo", found.classes)) top = top->parent;
    return top ? top->origin->At("template").text : found.object.name;
}

void EnemiesSurviveSaving(const Found& found) {
    if (!found.Is("DamageableObjectEnemy")) return;
    const Json& fields = found.part.written;
    const auto kind = DamageSource(fields.value("damageInfo", Json::object()).value("source", 0));
    if (ComesWithItsRoom(fields, kind)) return;

    const std::string name = TemplateNameOf(found);
    const bool isPlaced = !found.scene.empty() && !found.scene.starts_with("W00_"); // tutorials aren't continued
    if (!isPlaced && !IsEnemyTemplate(name)) return; // others are checked where a scene places them
    const std::string_view remade = EnemyTemplateOf(kind);
    const bool comesBackAsItself = name == remade || name == Join(remade, kSketchSuffix);
    if (!comesBackAsItself) RefuseEnemy(found.part.PlaceOf("damageInfo"), name);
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

using Templates = std::map<std::string, Json>; // by name, as the game gets them

// Returns the fields of that class on a template's top object; an empty record without it.
Json FieldsOf(const Json& graph, std::string_view type) {
    for (const Json& component : graph["objects"].at(0).value("components", Json::array()))
        if (component["class"].get<std::string>() == type) return component.value("fields", Json::object());
    return Json::object();
}

int GroupOf(const Json& fields) {
    return fields.value("itemGroup", int(ItemGroup::Other));
}

std::vector<std::string> GroupsMissingIn(const std::set<int>& groups, const Classes& classes) {
    std::vector<std::string> missing;
    for (int group = 0; group < int(ItemGroup::NumGroups); ++group)
        if (!groups.contains(group)) missing.push_back(MemberName(classes, "ItemGroup", group));
    return missing;
}

// Returns the templates of all items that packages and shops can hold.
std::vector<const Json*> ItemsInCatalogue(const Templates& templates) {
    std::vector<const Json*> items;
    for (const Json& entry : FieldsOf(templates.at("Package"), "Package").value("catalogue", Json::array()))
        items.push_back(&templates.at(entry["template"]));
    return items;
}

// A blueprint gives the first item of its group.
void EachGroupHasAnItem(const Classes& classes, const Templates& templates, Faults& faults) {
    std::set<int> filled;
    for (const Json* item : ItemsInCatalogue(templates)) filled.insert(GroupOf(FieldsOf(*item, "ItemInfo")));
    for (const std::string& group : GroupsMissingIn(filled, classes))
        faults.list.push_back("the catalogue has no item of the ItemGroup " + group);
}

// The profile keeps what the player knows of each group.
void EachGroupIsInTheProfile(const Classes& classes, const Templates& templates, Faults& faults) {
    const Json profile = FieldsOf(templates.at("GameData"), "GameData");
    std::set<int> recorded;
    for (const Json& record : profile.value("blueprintsStatusList", Json::array())) recorded.insert(GroupOf(record));
    for (const std::string& group : GroupsMissingIn(recorded, classes))
        faults.list.push_back("blueprintsStatusList of the profile lacks the ItemGroup " + group);
}

// The doctor and the armourer sell three kits each, none of them legendary.
void ShopsHaveEnoughKits(const Classes& classes, const Templates& templates, Faults& faults) {
    constexpr int kKitsOnSale = 3;
    std::map<int, int> count; // by ConsumableType
    for (const Json* item : ItemsInCatalogue(templates)) {
        const Json info = FieldsOf(*item, "ItemInfo");
        const bool isConsumable = info.value("itemType", -1) == int(ItemType::Consumable);
        const bool isLegendary = info.value("itemRarity", 0) == int(ItemRarity::Legendary);
        if (isConsumable && !isLegendary) ++count[FieldsOf(*item, "Consumable").value("typeOfConsumable", 0)];
    }
    for (const char* kit : {"MedKit", "RepairKit"})
        if (count[classes.Enum("ConsumableType").at(kit)] < kKitsOnSale)
            faults.list.push_back(Join("the catalogue needs ", kKitsOnSale, " of ", kit, " that are not legendary"));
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

// Returns a template for each kind of whoever and whatever hurts. Where there are several it is rather that of a body
// than of its shots.
std::map<int, std::string> WhateverHurts(const Templates& templates) {
    std::map<int, std::string> owners;
    for (const auto& [name, graph] : templates)
        for (const Json& object : graph["objects"])
            for (const Json& component : object.value("components", Json::array())) {
                const Json fields = component.value("fields", Json::object());
                const int kind = fields.value("damageInfo", Json::object()).value("source", 0);
                const bool isBody = component["class"] == "DamageableObjectEnemy" && !name.ends_with(kSketchSuffix);
                std::string& owner = owners[kind];
                if (owner.empty() || isBody) owner = name;
            }
    return owners;
}

// Players want to know who or what has hit them.
void WhateverHurtsHasAPortrait(Library& library, const Templates& templates, Faults& faults) {
    using enum DamageSource;
    constexpr std::array kHarmless{DestroyableItem, DestroyableGold, PassiveBarrier}; // they only break
    const std::set<int> shown = KindsWithPortrait(templates.at("Portraits"), library.classes.Enum("DamageSource"));
    for (const auto& [kind, name] : WhateverHurts(templates)) {
        if (shown.contains(kind) || std::ranges::count(kHarmless, DamageSource(kind))) continue;
        faults.Try([&] {
            const std::string kindName = MemberName(library.classes, "DamageSource", kind);
            Fail(library.Find("template", name)->place, "players would see no picture of ", kindName,
                 " in the handbook and at the end of a run: add a child '", kindName, "' to Portraits");
        });
    }
}

// Stored runs name templates by their ids.
void IdsAreApart(const Templates& templates, Faults& faults) {
    std::map<int, std::string> owners;
    for (const auto& [name, graph] : templates) {
        const Json info = FieldsOf(graph, "PrefabInfo");
        if (info.empty()) continue;
        const auto [owner, isNew] = owners.emplace(info["projectUniquePrefabID"], name);
        if (!isNew)
            faults.list.push_back(
                Join("the templates '", owner->second, "' and '", name, "' have the same id: rename the newer one"));
    }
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

void CheckTemplates(Library& library, const Templates& templates, Faults& faults) {
    // A test may have only some of the game's templates.
    if (templates.contains("Package") && templates.contains("GameData")) {
        EachGroupHasAnItem(library.classes, templates, faults);
        EachGroupIsInTheProfile(library.classes, templates, faults);
        ShopsHaveEnoughKits(library.classes, templates, faults);
    }
    if (templates.contains("Portraits")) WhateverHurtsHasAPortrait(library, templates, faults);
    IdsAreApart(templates, faults);
}
