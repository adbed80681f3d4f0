/*
 * Turns the documents of a YAML file into the JSON that the game loads. BuildObjects takes each
 * document to BuildDocument, which picks the work by the first key. ObjectBuilder goes through a
 * template, scene or room twice: Merge lays templates, figures and additions over each other in a
 * tree of Object, where a written field is still a pointer to its YAML; Write then gives the
 * objects their indices and converts the fields, as a reference can lead to an object that comes
 * later. The YAML belongs to the Library, which must outlive the trees.
 */
#include "objects.h"

#include "checks.h"
#include "engine/animation/controller.h"
#include "needs.h"

#include <nlohmann/json.hpp>

namespace {
std::vector<std::string> Split(const std::string& path) {
    // Empty steps are dropped, so "/Pause" and "Pause" both give one step. Whoever cares about a
    // slash at the start must look at the path itself.
    std::vector<std::string> steps;
    std::istringstream text(path);
    for (std::string step; std::getline(text, step, '/');)
        if (!step.empty()) steps.push_back(step);
    return steps;
}

// Calls work(name, value, which) for a map or, where a name comes several times, a list of one-entry maps.
template <class Work> void ForEachNamed(const Yaml& source, const char* what, Work&& work) {
    if (source.kind == Yaml::Kind::Empty) return;
    // Counts each name over the whole list, from 0: two entries "- Gun: {...}" arrive as Gun 0 and
    // Gun 1, and so become two components or children instead of one written twice.
    std::map<std::string, int> seen;
    auto each = [&](const Yaml& map) {
        for (size_t i = 0; i < map.keys.size(); ++i) work(map.keys[i], map.items[i], seen[map.keys[i]]++);
    };
    if (source.kind == Yaml::Kind::Map) return each(source);
    if (source.kind != Yaml::Kind::List) Fail(source.place, "expected ", what, " by name, found ", source.Describe());
    for (const Yaml& entry : source.items) {
        if (entry.kind != Yaml::Kind::Map || entry.keys.size() != 1)
            Fail(entry.place, "each entry of this list must be one '- Name: {...}'");
        each(entry);
    }
}

void FindAll(const Object& object, const std::string& name, std::vector<const Object*>& found) {
    // Goes on below a match as well, since Resolve needs to know of every namesake to call a name
    // ambiguous.
    if (object.name == name) found.push_back(&object);
    for (const auto& child : object.children) FindAll(*child, name, found);
}

std::string Plain(const std::string& type) {
    return type.substr(type.rfind(':') + 1);
}

std::vector<std::string> FieldNames(const Json& fields) {
    std::vector<std::string> names;
    for (const Json& field : fields) names.push_back(field["field"]);
    return names;
}

const Json& FindField(const Json& fields, const std::string& name, const std::string& owner, const Place& place) {
    for (const Json& field : fields)
        if (field["field"] == name) return field;
    Fail(place, owner, " has no field '", name, "'", Suggest(name, FieldNames(fields)));
}

std::vector<double> Numbers(const Yaml& value, size_t least, size_t most) {
    value.Expect(Yaml::Kind::List);
    if (value.items.size() < least || value.items.size() > most)
        Fail(value.place, "expected ", least, least == most ? "" : Join(" to ", most), " numbers, found ",
             value.items.size());
    std::vector<double> numbers;
    for (const Yaml& item : value.items) numbers.push_back(item.Number());
    return numbers;
}

Json ReadColor(const Yaml& value) {
    if (value.kind == Yaml::Kind::List) {
        std::vector<double> parts = Numbers(value, 3, 4);
        // [1, 0.5, 0] becomes [1, 0.5, 0, 1]: a colour is opaque unless a fourth number says
        // otherwise.
        parts.resize(4, 1);
        return parts;
    }
    const std::string& text = value.Text();
    if ((text.size() != 7 && text.size() != 9) || text[0] != '#' ||
        text.find_first_not_of("0123456789abcdefABCDEF", 1) != std::string::npos)
        Fail(value.place, "expected a colour such as \"#ff8a1f\", found ", value.Describe());
    // A text stays a text: "#ff8a1f" has 7 characters and leaves as "#ff8a1fff"; one of 9 has its
    // last two digits already.
    return text.size() == 7 ? text + "ff" : text;
}

const Yaml& FindTemplate(Library& library, const std::string& name, const Place& place) {
    if (const Yaml* document = library.Find("template", name)) return *document;
    Fail(place, "there is no template '", name, "'", Suggest(name, library.Names("template")));
}

// A class takes the place of its base, with all that was written for that.
void Replace(Object& object, const Yaml& base, const std::string& type, const Classes& classes) {
    const auto part = std::ranges::find(object.components, base.Text(), &Object::Part::type);
    if (part == object.components.end()) Fail(base.place, "there is no ", base.text, " here to replace");
    if (!classes.IsA(type, base.text)) Fail(base.place, type, " is not derived from ", base.text);
    // Only the type changes. The part keeps its fields and its place in the list, and
    // ComponentOrNew in ApplyComponents then finds it under the new name.
    part->type = type;
}
}

Object* Object::FindChild(const std::string& childName, int which) const {
    // With the children Lamp, Door, Lamp, `which` 1 is the third child, as only namesakes count.
    int passed = 0; // of this name
    for (const auto& child : children) {
        if (child->name != childName) continue;
        if (passed == which) return child.get();
        ++passed;
    }
    return nullptr;
}

Object& Object::ChildOrNew(const std::string& childName, const Place& at, int which) {
    // Doesn't fill gaps: if there is one Lamp and `which` is 5, a single new one is added at the
    // end.
    if (Object* known = FindChild(childName, which)) return *known;
    // Each child is an allocation of its own, so references to objects and the `parent` pointers
    // stay valid while the list grows.
    Object& made = *children.emplace_back(std::make_unique<Object>());
    made.name = childName;
    made.place = at;
    made.parent = this;
    return made;
}

Object::Part& Object::ComponentOrNew(const std::string& type, const Place& at, int which) {
    int passed = 0; // of this type
    for (Part& part : components) {
        if (part.type != type) continue;
        if (passed == which) return part;
        ++passed;
    }
    // The parts lie in the list itself, so a reference from here must not be used after another
    // component has been added.
    return components.emplace_back(Part{type, at});
}

const Yaml* Object::Part::Find(std::string_view field) const {
    const Yaml* last = nullptr;
    // Takes `field` as it was written: "list" doesn't find an entry "list+", of which there can be
    // several.
    for (const auto& [key, value] : fields)
        if (key == field) last = value.yaml;
    return last;
}

const Place& Object::Part::PlaceOf(const std::string& field) const {
    for (const auto& [key, value] : fields)
        if (key == field) return value.yaml->place;
    // Fields that the builder made have no place in a document; they get the place of the
    // component.
    return place;
}

const Object::Part* Object::FindComponent(const std::string& type, const Classes& classes) const {
    for (const Part& part : components)
        if (classes.IsA(part.type, type)) return &part;
    return nullptr;
}

std::string Object::Path() const {
    // The top object's name is left out, as Resolve starts below it: an arm below the torso of
    // Hero is "torso/arm". The top alone gives its own name.
    return parent && parent->parent ? parent->Path() + "/" + name : name;
}

// `library` and `faults` in the last initializer are the members, not the parameters, so both have
// to be declared before needs_.
ObjectBuilder::ObjectBuilder(Library& library_, Faults& faults_)
    : library(library_), faults(faults_), needs_(std::make_unique<NeedsCheck>(library, faults)) {}
// Stands here because the pointer needs_ can only be destroyed where NeedsCheck is a complete
// type.
ObjectBuilder::~ObjectBuilder() = default;

// An enemy with a twin in pencil can be swapped for it.
static void LinkEnemyToTwin(Object& top, const Yaml& document, const Classes& classes) {
    // Looks only at the document being built. Merge doesn't do this, so an enemy that comes from a
    // template with `sketch: true` brings no link along.
    const Yaml* wish = document.Find("sketch");
    const auto isEnemy = [&](const Object::Part& part) { return classes.IsA(part.type, "DamageableObjectEnemy"); };
    if (wish && wish->Flag() && std::ranges::any_of(top.components, isEnemy))
        top.ComponentOrNew("SketchEnemyReplacement", wish->place).made["enemy"] = {
            {"template", document.At("template").Text() + kSketchSuffix}};
}

// A trap and its twin in pencil know each other. One without a twin must not keep that of the template it extends.
static void LinkTrapToTwin(Object& top, std::string name, Library& library) {
    // "Saw_SKETCH" is cut to "Saw", so the trap and its twin get the same pair of links.
    if (name.ends_with(kSketchSuffix)) name.erase(name.size() - kSketchSuffix.size());
    for (Object::Part& part : top.components) {
        if (!library.classes.IsA(part.type, "ReplacePrefab")) continue;
        part.made = Json::object();
        if (!library.Find("template", name + kSketchSuffix)) continue;
        part.made["sketchPrefab"]["template"] = name + kSketchSuffix;
        part.made["colorfulPrefab"]["template"] = name;
    }
}

Json ObjectBuilder::Build(const Yaml& document) {
    std::unique_ptr<Object> top = Merge(document);
    // Before Write, because this may add a component, which must be converted and described like
    // the rest.
    LinkEnemyToTwin(*top, document, library.classes);
    Json graph = Write(*top, document);
    if (document.Find("room")) graph["catalogue"] = CatalogueLine();
    return graph;
}

std::unique_ptr<Object> ObjectBuilder::Merge(const Yaml& document) {
    auto top = std::make_unique<Object>();
    top->place = document.place;
    if (document.Find("room")) {
        ApplyRoom(*top, document);
    } else if (document.Find("scene")) {
        // The top of a scene only holds its objects together: it gets no name here, and Write
        // leaves it out.
        document.ExpectKeys({"scene", "objects"});
        if (const Yaml* objects = document.Find("objects")) ApplyChildren(*top, *objects, *top);
        ApplyAdditions(*top, document.At("scene").Text());
    } else {
        top->name = document.At("template").Text();
        ApplyDocument(*top, document);
    }
    return top;
}

static void ExpectObjectKeys(const Yaml& source) {
    source.ExpectKeys({"template", "name", "extends", "figure", "tag", "layer", "at", "turn", "scale", "active",
                       "components", "children", "sketch", "formerly", "abstract"});
}

// An object that stands in a scene or below another one may be placed from a template.
void ObjectBuilder::ApplyObject(Object& object, const Yaml& source, const Object& home) {
    if (source.kind == Yaml::Kind::Empty) return;
    ExpectObjectKeys(source);
    // First the template, then the properties written here, which override it.
    if (const Yaml* name = source.Find("template")) ApplyTemplate(object, *name);
    if (const Yaml* name = source.Find("extends"))
        Fail(name->place, "only a whole template extends another: write 'template: ", name->text,
             "' to place one here");
    ApplyProperties(object, source, home);
}

void ObjectBuilder::ApplyTemplate(Object& object, const Yaml& name) {
    const Yaml& document = FindTemplate(library, name.Text(), name.place);
    // extending_ holds the templates now being applied, outermost first. A Saw with a child placed
    // from Saw would come here again with Saw in the list, and without this test would never end.
    if (std::find(extending_.begin(), extending_.end(), name.text) != extending_.end())
        Fail(name.place, "the template '", name.text, "' would contain itself: take it out here");
    ApplyDocument(object, document);
}

// Of a template that extends another one, all that the other says comes first.
void ObjectBuilder::ApplyDocument(Object& object, const Yaml& document) {
    const std::string& name = document.At("template").Text();
    extending_.push_back(name);
    ExpectObjectKeys(document);
    if (const Yaml* base = document.Find("extends")) ApplyTemplate(object, *base);
    // A template is the home of its own references: "/Pause" in it starts at this object, wherever
    // the object is placed.
    ApplyProperties(object, document, object);
    // After the template's own properties, so that an addition has the last word. Those of the
    // extended template came along with it.
    ApplyAdditions(object, name);
    LinkTrapToTwin(object, name, library);
    extending_.pop_back();
    // The extended template has set this to its own document by now; the last one to write is the
    // template that was asked for. IdOfTemplate depends on that.
    object.origin = &document;
}

// Each property takes the place of what a template has said. The figure comes before the children, which may change its
// parts.
void ObjectBuilder::ApplyProperties(Object& object, const Yaml& source, const Object& home) {
    const auto read = [&](const char* key, auto&& work) {
        // Each property has a Try of its own, so that a fault in one doesn't hide those in the
        // others.
        if (const Yaml* value = source.Find(key)) faults.Try([&] { work(*value); });
    };
    read("figure", [&](const Yaml& name) { ApplyFigure(object, name); });
    read("name", [&](const Yaml& name) { object.name = name.Text(); });
    read("tag", [&](const Yaml& tag) { object.tag = tag.Text(); });
    read("layer", [&](const Yaml& name) { object.layer = library.Layer(name.Text(), name.place); });
    read("at", [&](const Yaml& value) {
        const std::vector<double> at = Numbers(value, 2, 3);
        // [3, 4] becomes 3, 4, 0, even where a template had set a depth.
        object.position = {at[0], at[1], at.size() > 2 ? at[2] : 0};
    });
    read("turn", [&](const Yaml& degrees) { object.turn = degrees.Number(); });
    read("scale", [&](const Yaml& value) {
        // A single number sets width and height alike: 2 becomes 2, 2, 1.
        const bool isEven = value.kind != Yaml::Kind::List;
        const std::vector<double> scale = isEven ? std::vector<double>(2, value.Number()) : Numbers(value, 2, 3);
        object.scale = {scale[0], scale[1], scale.size() > 2 ? scale[2] : 1};
    });
    read("active", [&](const Yaml& value) { object.active = value.Flag(); });
    read("components", [&](const Yaml& components) { ApplyComponents(object, components, home); });
    read("children", [&](const Yaml& children) { ApplyChildren(object, children, home); });
}

void ObjectBuilder::ApplyAdditions(Object& object, const std::string& name) {
    // Names in an addition are looked up in the object it adds to, as if they stood in its
    // template.
    for (const Yaml* addition : library.AdditionsTo(name)) {
        if (const Yaml* components = addition->Find("components")) ApplyComponents(object, *components, object);
        if (const Yaml* children = addition->Find("children")) ApplyChildren(object, *children, object);
    }
}

// Returns the object of a figure's part below that of the part it hangs on. That one may be drawn later, and so be new
// still.
static Object& ObjectOf(const Figure::Part& part, const Figure& figure, Object& top, const Place& place) {
    const Figure::Part* parent = figure.Find(part.parent);
    Object& home = parent ? ObjectOf(*parent, figure, top, place) : top;
    // A part whose parent isn't in the figure hangs on `top`. When the loop in ApplyFigure reaches
    // a parent later, it gets the object made here and sets its position then.
    return home.ChildOrNew(part.id, place);
}

// Returns where a point of a drawing lies as seen from another one. Drawings measure downwards, the world upwards.
static std::array<double, 3> PositionOf(Figure::Point point, Figure::Point from, const Figure& figure) {
    // With scale 100, a point at (150, 30) seen from (50, 80) lies at (1, 0.5): 50 units higher in
    // the drawing give a positive y.
    return {(point.x - from.x) / figure.scale, (from.y - point.y) / figure.scale, 0};
}

// Each part of the drawing becomes an object at its pivot, with a child at each of its marks.
void ObjectBuilder::ApplyFigure(Object& object, const Yaml& name) {
    const Figure& figure = library.GetFigure(name.Text(), name.place);
    if (figure.parts.front().id.empty())
        Fail(name.place, "this drawing has no parts: use its sprite, SpriteRenderer: {sprite: ", name.text, "}");
    const bool canBeDrawn = library.classes.Has("SpriteRenderer");
    for (size_t i = 0; i < figure.parts.size(); ++i) {
        const Figure::Part& part = figure.parts[i];
        const Figure::Part* parent = figure.Find(part.parent);
        Object& made = ObjectOf(part, figure, object, name.place);
        // Positions are relative to the object above, hence the parent's pivot; a part without a
        // parent is measured from the origin of the drawing.
        made.position = PositionOf(part.pivot, parent ? parent->pivot : figure.origin, figure);
        // Later parts get a higher order. Both values go into `made`, with which WriteFields
        // starts, so a document can still override them.
        if (canBeDrawn)
            made.ComponentOrNew("SpriteRenderer", name.place).made.update({{"sprite", part.sprite}, {"order", i}});
        for (const auto& [mark, point] : part.marks)
            made.ChildOrNew(mark, name.place).position = PositionOf(point, part.pivot, figure);
    }
}

// Sets a field of a component. A key "list+" appends to the list; a plain one takes the place of all that was written
// for the field.
static void SetField(Object::Part& part, const std::string& key, const Object::Value& value) {
    const auto isReplaced = [&](const auto& old) { return old.first == key || old.first == key + '+'; };
    // After "list: [a]" and "list+: [b]", a new "list: [c]" removes both and leaves [c], while
    // another "list+: [d]" would only join them.
    if (!key.ends_with('+')) std::erase_if(part.fields, isReplaced);
    part.fields.push_back({key, value});
}

void ObjectBuilder::ApplyComponents(Object& object, const Yaml& source, const Object& home) {
    ForEachNamed(source, "component classes", [&](const std::string& type, const Yaml& fields, int which) {
        faults.Try([&] {
            if (library.classes.At(type, fields.place)["abstract"])
                Fail(fields.place, type, " only is a base for other classes: name one of those");
            if (fields.kind != Yaml::Kind::Empty) fields.Expect(Yaml::Kind::Map);
            // Must come before ComponentOrNew, which would otherwise add a second component beside
            // the base.
            if (const Yaml* base = fields.Find("replaces")) Replace(object, *base, type, library.classes);
            Object::Part& part = object.ComponentOrNew(type, fields.place, which);
            // Only a pointer to the value and one to its home are stored. WriteFields converts
            // them, when all objects have an index.
            for (size_t i = 0; i < fields.keys.size(); ++i) {
                const std::string& key = fields.keys[i];
                if (key == "enabled")
                    part.enabled = fields.items[i].Flag();
                else if (key != "replaces")
                    SetField(part, key, {&fields.items[i], &home});
            }
        });
    });
}

void ObjectBuilder::ApplyChildren(Object& object, const Yaml& source, const Object& home) {
    ForEachNamed(source, "objects", [&](const std::string& path, const Yaml& child, int which) {
        faults.Try([&] {
            // "torso/arm" reaches down to what a figure or another template brought along.
            const std::vector<std::string> steps = Split(path);
            Object* parent = &object;
            // The steps before the last must exist; only the last may be made. "torso/arm" finds
            // torso and then takes or adds arm.
            for (size_t i = 0; i + 1 < steps.size(); ++i) {
                parent = parent->FindChild(steps[i]);
                if (!parent) Fail(child.place, "there is no '", steps[i], "' here for '", path, "'");
            }
            const std::string& name = steps.empty() ? path : steps.back();
            ApplyObject(parent->ChildOrNew(name, child.place, which), child, home);
        });
    });
}

// Rooms remember some of their objects by a number. Whoever has none gets one, well apart from all others.
static void NumberRememberedObjects(const std::vector<Object*>& objects, const Classes& classes) {
    constexpr const char* kNumber = "SceneUniqueObjectID";
    constexpr int kGap = 20;
    if (!classes.Has("PersistentObject")) return;
    int highest = 0;
    // Numbering waits until all objects are seen: with 35 as the highest, the first without one
    // gets 55, the next 75.
    std::vector<Object::Part*> without;
    for (Object* object : objects)
        for (Object::Part& part : object->components) {
            if (!classes.IsA(part.type, "PersistentObject")) continue;
            if (part.written.contains(kNumber))
                highest = std::max<int>(highest, part.written[kNumber]);
            else
                without.push_back(&part);
        }
    for (Object::Part* part : without) {
        highest += kGap;
        part->written[kNumber] = highest;
    }
}

// Lists an object before all that is below it. References name it by its index in this list.
static void ListObjects(Object& object, std::vector<Object*>& list) {
    // A parent's index is set before its children are listed, and so is less than theirs.
    object.index = int(list.size());
    list.push_back(&object);
    for (const auto& child : object.children) ListObjects(*child, list);
}

// A template that was renamed keeps the id of its former name, because stored runs hold it.
static int IdOfTemplate(const Object& top, const Object::Part& info) {
    if (!info.fields.empty()) Fail(info.place, "the builder picks the id: write PrefabInfo: {}");
    if (!top.origin) Fail(info.place, "PrefabInfo belongs on the top object of a template");
    // Only the `formerly` of the outermost template counts, not that of one it extends.
    const Yaml* formerly = top.origin->Find("formerly");
    return PrefabId((formerly ? *formerly : top.origin->At("template")).Text());
}

// Returns an object as the game reads it, without what is as usual.
static Json DescribeObject(const Object& object) {
    Json entry = {{"name", object.name}, {"parent", object.parent ? object.parent->index : -1}};
    if (!object.tag.empty()) entry["tag"] = object.tag;
    if (object.layer) entry["layer"] = object.layer;
    if (!object.active) entry["active"] = false;
    if (object.position != std::array<double, 3>{}) entry["position"] = object.position;
    if (object.scale != std::array<double, 3>{1, 1, 1}) entry["scale"] = object.scale;
    if (object.turn != 0) entry["rotation"] = object.turn;
    for (const Object::Part& part : object.components) {
        Json component = {{"class", part.type}};
        if (!part.enabled) component["enabled"] = false;
        if (!part.written.empty()) component["fields"] = part.written;
        entry["components"].push_back(std::move(component));
    }
    return entry;
}

// Returns the graph that the game loads, once all that the document says has been applied.
Json ObjectBuilder::Write(Object& top, const Yaml& document) {
    const bool isTemplate = document.Find("template");
    std::vector<Object*> objects;
    if (isTemplate)
        ListObjects(top, objects);
    else // a scene has no top object
        for (const auto& root : top.children) ListObjects(*root, objects);

    // Every index must be set by now: converting a reference writes the index of its target, which
    // may come later in the list.
    for (Object* object : objects)
        for (Object::Part& part : object->components) part.written = WriteFields(*object, part);
    // Reads the numbers that WriteFields has written and so can't run sooner. Templates get none.
    if (!isTemplate) NumberRememberedObjects(objects, library.classes);
    CheckWritten({objects.begin(), objects.end()}, document);

    Json list = Json::array();
    for (const Object* object : objects) list.push_back(DescribeObject(*object));
    return {{"objects", std::move(list)}};
}

void ObjectBuilder::CheckWritten(const std::vector<const Object*>& objects, const Yaml& document) {
    const std::string scene = document.Find("template") ? "" : document.items[0].text;
    CheckObjects(objects, scene, library.classes, faults);
    const Yaml* isAbstract = document.Find("abstract"); // what extends it brings the rest
    if (!isAbstract || !isAbstract->Flag()) needs_->Run(objects);
}

Json ObjectBuilder::WriteFields(const Object& object, const Object::Part& part) {
    const Json& known = library.classes.At(part.type, part.place)["fields"];
    // Starts with what the builder made; a field from a document then takes its place.
    Json fields = part.made;
    for (const auto& [key, value] : part.fields)
        faults.Try([&] {
            // For "list+" the name is "list". Without a plus, find gives npos, and name and key
            // are the same.
            const std::string name = key.substr(0, key.find('+'));
            const bool isAppended = key != name;
            const Json& type = FindField(known, name, part.type, value.yaml->place);
            const Json converted = Convert(type, *value.yaml, *value.home, object);
            if (!isAppended) {
                fields[name] = converted;
                return;
            }
            const bool canGrow = type["kind"] == "list" && !type.value("length", 0);
            if (!canGrow) Fail(value.yaml->place, name, " is no list that can grow: remove the +");
            // If nothing was written for the field before, push_back makes the list.
            for (const Json& item : converted) fields[name].push_back(item);
        });
    if (part.type == "PrefabInfo") fields["projectUniquePrefabID"] = IdOfTemplate(object, part);
    return fields;
}

static Json ConvertNumber(const std::string& type, const Yaml& value) {
    if (type == "float" || type == "double") return value.Number();
    // Only types whose name begins with "unsigned" are held to 0 and above; a float never gets
    // here.
    if (value.Whole() < 0 && type.starts_with("unsigned"))
        Fail(value.place, "expected a number from 0 on, found ", value.text);
    return value.Whole();
}

static Json ConvertVector(const std::string& type, size_t size, const Yaml& value) {
    const size_t least = type == "Vec3" ? 2 : size; // most positions need no depth
    std::vector<double> numbers = Numbers(value, least, size);
    // Fills up with zeros: a Vec3 written as [1, 2] becomes [1, 2, 0].
    numbers.resize(size);
    return numbers;
}

// `type` is what the game says about the field.
Json ObjectBuilder::Convert(const Json& type, const Yaml& value, const Object& home, const Object& owner) {
    const std::string kind = type["kind"], name = type["name"];
    const bool isEmpty = value.kind == Yaml::Kind::Empty;
    if (kind == "bool") return value.Flag();
    if (kind == "number") return ConvertNumber(name, value);
    if (kind == "text") {
        // A text that begins with "event:/" must name a known sound, though the field's kind is
        // only text.
        if (value.text.starts_with("event:/")) library.ExpectAsset("sound", value.text, value.place);
        return isEmpty ? "" : value.Text();
    }
    if (kind == "rotation") return value.Number();
    if (kind == "vector") return ConvertVector(name, type["size"], value);
    if (kind == "color") return ReadColor(value);
    if (kind == "enum") return library.classes.Member(name, value);
    if (kind == "asset") {
        if (isEmpty) return nullptr;
        library.ExpectAsset(name, value.Text(), value.place);
        return value.text;
    }
    if (kind == "list") return ConvertList(type, value, home, owner);
    if (kind == "reference") return ConvertReference(Plain(name), value, home, owner);
    // Binding has a short form of its own and must be caught before what is left is read as a
    // record.
    if (name == "Binding") return ConvertBinding(value, home, owner);
    return ConvertRecord(name, value, home, owner);
}

Json ObjectBuilder::ConvertList(const Json& type, const Yaml& value, const Object& home, const Object& owner) {
    value.Expect(Yaml::Kind::List);
    const size_t length = type.value("length", size_t(0)); // 0 for a list that can have any
    if (length && value.items.size() != length)
        Fail(value.place, "expected a list of ", length, " entries, found ", value.items.size());
    Json list = Json::array();
    for (const Yaml& item : value.items) {
        if (type["name"] == "LayerMask") library.Layer(item.Text(), item.place); // faults when there is no such layer
        list.push_back(Convert(type["element"], item, home, owner));
    }
    return list;
}

Json ObjectBuilder::ConvertRecord(const std::string& type, const Yaml& value, const Object& home, const Object& owner) {
    value.Expect(Yaml::Kind::Map);
    // Only the keys that are written come out; a field that is left out stays out of the JSON.
    Json record = Json::object();
    for (size_t i = 0; i < value.keys.size(); ++i) {
        const Json& field = FindField(library.classes.Record(type), value.keys[i], type, value.items[i].place);
        record[value.keys[i]] = Convert(field, value.items[i], home, owner);
    }
    return record;
}

// {call: PausePanel.Continue, on: /Pause, with: 3}
Json ObjectBuilder::ConvertBinding(const Yaml& value, const Object& home, const Object& owner) {
    value.ExpectKeys({"call", "on", "with"});
    const Yaml& call = value.At("call");
    const size_t dot = call.Text().find('.');
    if (dot == std::string::npos) Fail(call.place, "expected Class.Operation, found ", call.Describe());
    const std::string type = call.text.substr(0, dot), operation = call.text.substr(dot + 1);
    const Json& operations = library.classes.At(type, call.place)["operations"];
    std::vector<std::string> names;
    for (const auto& [name, argument] : operations.items()) names.push_back(name);
    if (!operations.contains(operation))
        Fail(call.place, type, " has no operation '", operation, "' that content may call", Suggest(operation, names));

    Json binding = {{"operation", operation}};
    const Yaml* on = value.Find("on");
    // Without `on` the target is sought on the owner itself, as "." stands for it.
    binding["target"] = ConvertReference(type, on ? *on : Yaml::Word(".", value.place), home, owner);

    // The kind of argument that the operation takes, empty for none. `with` must be there exactly
    // if this isn't empty, so it can be used further down without a test.
    const std::string wanted = operations[operation];
    const Yaml* with = value.Find("with");
    if (wanted.empty() && with) Fail(with->place, call.text, " takes no argument: remove 'with'");
    if (!wanted.empty() && !with) Fail(call.place, call.text, " wants a ", wanted, ": add 'with: ...'");
    if (wanted == "number") binding["argument"]["number"] = with->Number();
    if (wanted == "bool") binding["argument"]["number"] = with->Flag() ? 1 : 0;
    if (wanted == "text") binding["argument"]["text"] = with->Text();
    if (wanted == "object") binding["argument"]["object"] = ConvertReference("SceneObject", *with, home, owner);
    return binding;
}

Json ObjectBuilder::ConvertReference(const std::string& type, const Yaml& value, const Object& home,
                                     const Object& owner) {
    if (value.kind == Yaml::Kind::Empty) return nullptr;
    std::string path = value.Text();
    int which = 1; // "Gun#2" is the second fitting component
    // "Gun#2" gives the path "Gun" and the number 2; without a mark the first fitting component is
    // taken.
    if (size_t mark = path.find('#'); mark != std::string::npos) {
        which = std::atoi(path.c_str() + mark + 1);
        path.resize(mark);
    }
    const bool isTemplate = path.starts_with("$");
    const Object& found = isTemplate ? Template(path.substr(1), value.place) : Resolve(path, value.place, home, owner);
    // A template isn't in the list of objects, so the link holds its name instead of an index.
    Json link = isTemplate ? Json{{"template", path.substr(1)}} : Json{{"object", found.index}};
    if (type == "SceneObject") return link;
    std::string present;
    for (size_t i = 0; i < found.components.size(); ++i) {
        const std::string& each = found.components[i].type;
        present += (present.empty() ? "" : ", ") + each;
        // `which` goes down only for components that fit. For "Gun#2" the first leaves 1 and is
        // passed over, the second leaves 0 and is taken. The index written counts all components,
        // as Follow in needs.cpp expects.
        if (!library.classes.IsA(each, type) || --which > 0) continue;
        link["component"] = i;
        return link;
    }
    Fail(value.place, "'", value.text, "' has no ", type,
         present.empty() ? ": it has no components" : ", only " + present);
}

const Object& ObjectBuilder::Resolve(const std::string& path, const Place& place, const Object& home,
                                     const Object& owner) {
    std::vector<std::string> steps = Split(path);
    // A path can start in three ways: "/" at the home, "." at the owner, otherwise at an object of
    // that name anywhere in the home's tree, if there is just one.
    const Object* at = path.starts_with("/") ? &home : &owner;
    if (!path.starts_with("/") && !path.starts_with(".")) {
        if (steps.empty()) Fail(place, "expected the name of an object, found an empty text");
        std::vector<const Object*> found;
        FindAll(home, steps[0], found);
        if (found.empty()) Fail(place, "there is no object '", steps[0], "' in this tree");
        if (found.size() > 1)
            Fail(place, "there are ", found.size(), " objects '", steps[0], "': write the way from the top, such as /",
                 found[0]->Path(), ", or from here, such as ./", steps[0]);
        at = found[0];
        steps.erase(steps.begin());
    }
    // From here each step goes to a direct child, the first of its name, or up. At the top ".."
    // has no parent and no child matches, so the path fails.
    for (const std::string& step : steps) {
        if (step == ".") continue;
        const Object* next = step == ".." ? at->parent : nullptr;
        for (const auto& child : at->children)
            if (!next && child->name == step) next = child.get();
        if (!next) Fail(place, "there is no '", step, "' below '", at->name, "' for '", path, "'");
        at = next;
    }
    // The top of a scene isn't listed by Write and so has no index that a link could hold.
    if (at->index < 0) Fail(place, "'", path, "' is no object");
    return *at;
}

const Object& ObjectBuilder::Template(const std::string& name, const Place& place) {
    // Kept for further references. The tree isn't written from here; ConvertReference only looks
    // at the components on its top object.
    std::unique_ptr<Object>& known = templates_[name];
    if (!known) {
        const Yaml& document = FindTemplate(library, name, place);
        // Pointing at a template doesn't place it, so the templates under way are put aside: a
        // template may refer to itself without seeming to contain itself.
        std::vector<std::string> outer = std::exchange(extending_, {});
        known = Merge(document);
        extending_ = std::move(outer);
    }
    return *known;
}

// "states/Attack/next" in a document: the nearest place that is really there.
static const Place& FindPlace(const Yaml& document, const std::string& path) {
    // If the path is "states/Attack/next" and the document has no `next` for Attack, the result is
    // the place of Attack.
    const Yaml* at = &document;
    for (const std::string& step : Split(path)) {
        const Yaml* next = at->kind == Yaml::Kind::Map ? at->Find(step) : nullptr;
        if (!next) break;
        at = next;
    }
    return at->place;
}

Json CompleteAnimator(Library& library, const Yaml& document) {
    // Holds the JSON that `find` returns pointers to. Its entries don't move when more are added,
    // so they last until Complete is done.
    std::map<std::string, Json> others;
    auto find = [&](const std::string& name) -> const Json* {
        const Yaml* other = library.Find("animator", name);
        return other ? &(others[name] = other->ToJson()) : nullptr;
    };
    try {
        return animator_content::Complete(document.ToJson(), find);
    } catch (const GameError& error) {
        Fail(document.place, error.what());
    }
}

static Json BuildAnimator(Library& library, const Yaml& document, Faults& faults) {
    Json complete = CompleteAnimator(library, document);
    // The part of a fault before its first colon is taken as the path to the wrong entry and leads
    // to the place in the document.
    for (const std::string& fault : animator_content::Faults(complete, library.classes.All()))
        faults.Try([&] { Fail(FindPlace(document, fault.substr(0, fault.find(':'))), fault); });
    return complete;
}

// The contents of an addition are checked where its target is built.
static void CheckAddition(Library& library, const Yaml& document) {
    document.ExpectKeys({"addTo", "components", "children"});
    const Yaml& target = document.At("addTo");
    if (!library.Find("template", target.text) && !library.Find("scene", target.text))
        Fail(target.place, "there is no template or scene '", target.text, "'",
             Suggest(target.text, library.Names("template")));
}

// Returns the word that a document begins with.
static const std::string& KindOf(const Yaml& document) {
    static const std::vector<std::string> kinds = {"template", "scene", "room", "animator", "addTo", "sound", "texts"};
    document.Expect(Yaml::Kind::Map);
    const std::string kind = document.keys.empty() ? "" : document.keys[0];
    const auto known = std::ranges::find(kinds, kind);
    if (known == kinds.end()) Fail(document.place, "'", kind, "' begins no document here", Suggest(kind, kinds));
    // Returns the entry of the static list, which outlives the document.
    return *known;
}

// Returns the pencil version that a template asks for with `sketch: true`, or null.
static const Yaml* FindTwin(Library& library, const Yaml& document) {
    const Yaml* wish = document.Find("sketch");
    if (!wish || !wish->Flag()) return nullptr;
    const std::string name = document.items[0].Text() + kSketchSuffix;
    const Yaml* twin = library.Find("template", name);
    // A twin made by the Library has the place of the `sketch` value. If the place differs, a file
    // holds a document with that name, and Find has preferred it.
    if (twin->place.line != wish->place.line || *twin->place.file != *wish->place.file)
        Fail(wish->place, name, " has a document of its own: remove one of them");
    return twin;
}

static void BuildDocument(Library& library, ObjectBuilder& builder, const Yaml& document, Faults& faults,
                          std::vector<Built>& built) {
    const std::string& kind = KindOf(document);
    if (kind == "texts" || kind == "sound") return; // they have steps of their own
    const std::string& name = document.items[0].Text();
    if (kind == "addTo") return CheckAddition(library, document);
    if (kind == "animator") return void(built.push_back({kind, name, BuildAnimator(library, document, faults)}));
    if (const Yaml* twin = kind == "template" ? FindTwin(library, document) : nullptr)
        built.push_back({kind, name + kSketchSuffix, builder.Build(*twin)});
    Json graph = builder.Build(document);
    if (auto line = graph.find("catalogue"); line != graph.end()) {
        // Copied before the erase, which ends `line`. A room thus gives its catalogue line under
        // "room" and the rest as a scene.
        built.push_back({"room", name, *line});
        graph.erase(line);
    }
    built.push_back({kind == "template" ? kind : "scene", name, std::move(graph)});
}

std::vector<Built> BuildObjects(Library& library, const std::string& path, Faults& faults) {
    std::vector<Built> built;
    ObjectBuilder builder(library, faults);
    // The outer Try is for a file that can't be read, the inner one for single documents, so that
    // the others are still built. One builder serves them all and keeps the templates it has
    // merged for references.
    faults.Try([&] {
        for (const Yaml& document : library.Read(path))
            faults.Try([&] { BuildDocument(library, builder, document, faults, built); });
    });
    return built;
}
