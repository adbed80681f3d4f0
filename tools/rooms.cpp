#include "objects.h"
#include "room_plan.h"
#include "room_reach.h"
#include "room_space.h"

#include <deque>
#include <nlohmann/json.hpp>

namespace {
// The camera sees 1.2 units of paper beside a room and 2.3 above it, and its rock to the lower edge. The rest of
// these lengths is what the camera keeps off this box.
constexpr Vec2 kSeenAround{8.7f, 7.93f}, kSeenOffset{-0.225f, 1.365f};
// Heroes arrive and leave 3.2 units beyond an entrance in a wall. From this far inside, that is still in the panel.
constexpr float kEntranceInset = 1.5f;
constexpr float kSeenDoorway = 2.4f; // more to each side, where heroes arrive
// The game moves a panel's border outward, but on these sides of wide rooms too little to show a hero who arrives.
constexpr float kPanelDoorway = 1, kTwoCells = 50, kThreeCells = 90; // units: more panel, from these widths on
constexpr const char* kSides[] = {"Up", "Right", "Down", "Left"};

using Side = RoomDrawing::Side;
enum class Terrain { Solid, Picture }; // a picture stops nobody

Json List(const std::vector<Vec2>& points) {
    Json list = Json::array();
    for (Vec2 point : points) list.push_back({point.x, point.y});
    return list;
}

std::string Numbered(const std::string& name, int number) {
    return Join(name, number < 10 ? "0" : "", number);
}

Vec2 EntrancePosition(const RoomDrawing::Opening& opening) {
    const float inward = opening.side == Side::Left ? 1 : opening.side == Side::Right ? -1 : 0;
    return opening.position + Vec2(inward * kEntranceInset, 0);
}

Object& Adopt(Object& parent, std::unique_ptr<Object> child) {
    child->parent = &parent;
    return *parent.children.emplace_back(std::move(child));
}
}

// Turns the plan of a room into the objects that the game expects of its scene.
class RoomBuilder {
public:
    RoomBuilder(ObjectBuilder& builder_, Object& top_, const Yaml& document)
        : builder(builder_), classes(builder_.library.classes), top(top_),
          plan(builder_.library, document, builder_.faults), place(plan.document.At("drawing").place),
          placed(plan.things.size()) {}

    void Build() {
        ApplyLook(top, "Room");
        DrawOutline();
        PlaceCameraBorders();
        PlaceEntrances();
        if (const Yaml* objects = plan.document.Find("objects")) builder.ApplyChildren(top, *objects, top);
        PlaceGroups();
        PlaceEvents();
        ApplySettings();
        PlaceTheRest();
        PlaceBosses();
        CheckRoom();
    }

    // What a page needs to know of a room before it is loaded:
    // name*center*size*packages*warning sign*secrets*entrances (side, place)*bosses
    std::string CatalogueLine() const {
        const RoomDrawing& room = plan.drawing;
        const Yaml* secrets = plan.document.Find("secrets");
        std::string line = Join(plan.name, "*0*0*", room.size.x, '*', room.size.y, '*',
                                CountOf(RoomThing::Kind::Package), '*', Carriers(top, "BossMainWarningSign").size(),
                                "*Secrets", secrets ? secrets->text : "None", '*', room.openings.size());
        for (const RoomDrawing::Opening& opening : room.openings) {
            const Vec2 at = EntrancePosition(opening);
            line += Join('*', kSides[int(opening.side)], '*', at.x, '*', at.y);
        }
        line += Join('*', Bosses().size());
        for (const Yaml& boss : Bosses()) line += "*" + boss.text;
        return line;
    }

private:
    ObjectBuilder& builder;
    const Classes& classes;
    Object& top;
    RoomPlan plan;
    const Place place;
    std::vector<Object*> placed; // for each thing of the plan: its first copy
    std::string placedLetters;
    std::deque<Yaml> written; // objects keep pointers into these
    int islands = 1, floors = 0, spikes = 0, joints = 0;

    Object& Gameplays() { return top.ChildOrNew("__Gameplays", place); }
    Object& Settings() { return top.ChildOrNew("__LevelSettings", place); }

    // Adds to an object as if the room's document had said so.
    void Write(Object& object, const std::string& text) {
        Yaml& source = written.emplace_back(Yaml::Parse(text, *place.file).at(0));
        source.MoveTo(place);
        builder.ApplyObject(object, source, top);
    }

    // The drawing only gives shapes. How they look, and what else is on them, stands in templates that begin with the
    // name of the look: JungleWalls, JungleFloor, ... What is the same in all looks has the bare name.
    void ApplyLook(Object& object, const std::string& piece) {
        Yaml name = plan.document.At("look");
        name.text += piece;
        if (!builder.library.Find("template", name.text)) name.text = piece;
        if (builder.library.Find("template", name.text)) builder.ApplyTemplate(object, name);
    }

    // Returns the object and those below it that have such a component.
    std::vector<Object*> Carriers(Object& object, const std::string& type) const {
        std::vector<Object*> found;
        if (object.FindComponent(type, classes)) found.push_back(&object);
        for (const auto& child : object.children) std::ranges::copy(Carriers(*child, type), std::back_inserter(found));
        return found;
    }
    long CountOf(RoomThing::Kind kind) const { return std::ranges::count(plan.things, kind, &RoomThing::kind); }
    std::span<const Yaml> Bosses() const {
        const Yaml* bosses = plan.document.Find("bosses");
        return bosses ? std::span(bosses->Expect(Yaml::Kind::List).items) : std::span<const Yaml>();
    }

    // Draws a line or an area of terrain, which looks like this piece of the room's look.
    Object& Draw(Object& parent, const std::string& name, const char* piece, const std::vector<Vec2>& vertices,
                 const char* fill, Terrain terrain) {
        Object& object = parent.ChildOrNew(name, place);
        ApplyLook(object, piece);
        Object::Part& path = object.ComponentOrNew("LitTerrain", place);
        path.made = {{"vertices", List(vertices)}, {"fill", classes.Enum("TerrainFill").at(fill)}};
        path.enabled = terrain == Terrain::Solid;
        return object;
    }
    Object& DrawFloor(Object& parent, const RoomDrawing::Strip& floor) {
        Object& object =
            Draw(parent, Numbered("F2d_OneWay_", ++floors), "Floor", {floor.from, floor.to}, "None", Terrain::Solid);
        object.layer = builder.library.Layer("CollisionOneWay", place);
        return object;
    }
    // Most looks have none: there the ground's edge may show before rock that stands on it.
    void DrawJoints(Object& parent, const RoomDrawing::Piece& piece) {
        if (!builder.library.Find("template", plan.document.At("look").text + "Joint")) return;
        for (const std::vector<Vec2>& joint : piece.joints)
            Draw(parent, Numbered("F2d_Joint_", ++joints), "Joint", joint, "Closed", Terrain::Picture);
    }
    Object& DrawRock(Object& parent, const std::vector<Vec2>& island) {
        Object& rock = Draw(parent, Numbered("F2d_Blockades_", ++islands), "Island", island, "Closed", Terrain::Solid);
        rock.tag = "Collision";
        return rock;
    }
    // An opening's floor comes with its entrance.
    void DrawFloors(Object& parent, const std::vector<RoomDrawing::Strip>& strips) {
        for (const RoomDrawing::Strip& floor : strips)
            if (floor.opening < 0) DrawFloor(parent, floor);
    }
    void DrawSpikes(Object& parent, const std::vector<RoomDrawing::Strip>& strips) {
        for (const RoomDrawing::Strip& strip : strips)
            Draw(parent, Numbered("F2D_Spikes_", ++spikes), "Spikes", {strip.from, strip.to}, "None", Terrain::Picture);
    }
    // Draws the ground that belongs to one letter.
    void DrawPiece(Object& parent, const RoomDrawing::Piece& piece) {
        for (const std::vector<Vec2>& island : piece.islands) ApplyLook(DrawRock(parent, island), "Block");
        DrawJoints(parent, piece);
        DrawFloors(parent, piece.floors);
        DrawSpikes(parent, piece.spikes);
    }

    // Draws all that doesn't depend on a letter: the walls that close the room in, and the ground between them.
    void DrawOutline() {
        Object& geometry = top.ChildOrNew("__LevelGeometry", place);
        Draw(geometry, "F2d_BlockadesBack_01", "Back", plan.drawing.back, "InvertedClosed", Terrain::Picture);
        Draw(geometry, "F2d_Blockades", "Walls", plan.drawing.walls, "InvertedClosed", Terrain::Solid).tag =
            "Collision";
        for (const std::vector<Vec2>& island : plan.drawing.islands) DrawRock(geometry, island);
        DrawFloors(geometry, plan.drawing.floors);
        DrawSpikes(geometry, plan.drawing.spikes);
        DrawPanelBorders(geometry);
    }

    // The room is a panel of the comic: around it is paper.
    void DrawPanelBorders(Object& geometry) {
        const Vec2 half = plan.drawing.size / 2;
        const bool hasDoorways = !plan.drawing.openings.empty();
        const float left = -half.x - (hasDoorways && plan.drawing.size.x > kTwoCells ? kPanelDoorway : 0);
        const float right = half.x + (hasDoorways && plan.drawing.size.x > kThreeCells ? kPanelDoorway : 0);
        const std::vector<Vec2> edge{{left, half.y}, {left, -half.y}, {right, -half.y}, {right, half.y}};
        const auto frame = [&](Object& parent, const char* name, const char* piece) {
            Draw(parent, name, piece, edge, "InvertedClosed", Terrain::Picture).layer =
                builder.library.Layer("Foreground", place);
        };
        frame(geometry, "F2D_ComicBorder", "ComicBorder");
        frame(geometry, "F2D_SketchBorder", "SketchBorder");
        frame(Settings(), "__SKETCH_V01", "HalfSketch");
    }

    void PlaceCameraBorders() {
        Object& borders = top.ChildOrNew("CameraBorders", place);
        borders.layer = builder.library.Layer("Foreground", place);
        Object::Part& box = borders.ComponentOrNew("BoxCollider", place);
        const Vec2 size =
            plan.drawing.size + kSeenAround + Vec2(plan.drawing.openings.empty() ? 0 : 2 * kSeenDoorway, 0);
        box.made = {{"size", {size.x, size.y}}, {"offset", {kSeenOffset.x, kSeenOffset.y}}};
        box.enabled = false;
    }

    void PlaceEntrances() {
        Object& entrances = top.ChildOrNew("__Entrances", place);
        int count[4] = {}; // by side
        for (size_t i = 0; i < plan.drawing.openings.size(); ++i) {
            const RoomDrawing::Opening& opening = plan.drawing.openings[i];
            const int side = int(opening.side), number = ++count[side];
            const std::string name = Numbered(Join("Entrance_", kSides[side], "_"), number);
            Object& entrance = entrances.ChildOrNew(name, place);
            ApplyLook(entrance, "Opening");
            const Vec2 at = EntrancePosition(opening);
            entrance.position = {at.x, at.y, 0};
            if (classes.Has("LevelEntrance")) DescribeOpening(entrance, opening);
            // A walled-up entrance is switched off, and the floor across it with it.
            for (const RoomDrawing::Strip& floor : plan.drawing.floors)
                if (floor.opening == int(i)) DrawFloor(entrance, floor).position = {-at.x, -at.y, 0};
        }
    }
    void DescribeOpening(Object& entrance, const RoomDrawing::Opening& opening) {
        entrance.ComponentOrNew("LevelEntrance", place)
            .made.update({{"direction", int(opening.side)},
                          {"EntranceVerts", opening.vertices},
                          {"EntranceBackgroundVerts", opening.backVertices},
                          {"isSecretPossible", plan.IsSecretPossible(opening.side)}});
    }

    // The game shows one child of a chooser.
    Object& MakeChooser(const std::string& name) {
        Object& chooser = Gameplays().ChildOrNew(name, place);
        Write(chooser, "components: {PersistentObject: {}, ChooseVariant: {autoGenerateVariants: true}}");
        return chooser;
    }
    Object& AddVariant(Object& chooser) {
        Object& variant = chooser.ChildOrNew(Join("Variant_", chooser.children.size() + 1), place);
        variant.active = false;
        return variant;
    }

    void PlaceGroups() {
        for (const RoomPlan::Group& group : plan.groups) {
            Object& chooser = MakeChooser(group.name);
            for (const std::string& letters : group.alternatives) PlaceLetters(AddVariant(chooser), letters);
        }
    }

    // `story: {shows: N, hides: ab}` and `challenge` fill the four groups of the room's settings.
    void PlaceEvents() {
        struct Event {
            const char *key, *verb, *field;
        };
        constexpr Event kEvents[] = {{"story", "shows", "storyEventEnableGroup"},
                                     {"story", "hides", "storyEventDisableGroup"},
                                     {"challenge", "shows", "challengeEnableObjects"},
                                     {"challenge", "hides", "challengeDisableObjects"}};
        for (const auto& [key, verb, field] : kEvents) {
            const Yaml* event = plan.document.Find(key);
            if (event) event->ExpectKeys({"shows", "hides"});
            const Yaml* letters = event ? event->Find(verb) : nullptr;
            if (!letters) continue;
            if (letters->Text().find_first_of(placedLetters) != std::string::npos)
                Fail(letters->place, "one of these letters belongs to a variant or another event already");
            PlaceLetters(Gameplays().ChildOrNew(field, place), letters->text);
            Write(Settings(), Join("components: {LevelSettings: {", field, ": [/__Gameplays/", field, "]}}"));
        }
        if (plan.document.Find("story")) Write(Settings(), "components: {LevelSettings: {storyEventActive: true}}");
    }

    // What the room's document says under `settings` are fields of one component.
    void ApplySettings() {
        const Yaml* fields = plan.document.Find("settings");
        if (!fields) return;
        const Yaml& components = written.emplace_back(
            Yaml{.kind = Yaml::Kind::Map, .place = fields->place, .keys = {"LevelSettings"}, .items = {*fields}});
        builder.ApplyComponents(Settings(), components, top);
    }

    // Puts all that stands at these letters below the object.
    void PlaceLetters(Object& parent, const std::string& letters) {
        for (char letter : letters) {
            if (const auto piece = plan.drawing.pieces.find(letter); piece != plan.drawing.pieces.end())
                DrawPiece(parent, piece->second);
            for (size_t i = 0; i < plan.things.size(); ++i)
                if (plan.things[i].letter == letter) builder.faults.Try([&] { Adopt(parent, MakeThing(i)); });
        }
        placedLetters += letters;
    }

    // Places what belongs to no variant and no event, and so is always there.
    void PlaceTheRest() {
        auto isFree = [&](char letter) { return placedLetters.find(letter) == std::string::npos; };
        for (const auto& [letter, piece] : plan.drawing.pieces)
            if (isFree(letter)) DrawPiece(top.ChildOrNew("__LevelGeometry", place), piece);
        std::vector<std::unique_ptr<Object>> spots;
        for (size_t i = 0; i < plan.things.size(); ++i)
            if (isFree(plan.things[i].letter))
                builder.faults.Try([&] {
                    std::unique_ptr<Object> object = MakeThing(i);
                    if (plan.things[i].kind == RoomThing::Kind::Package) return spots.push_back(std::move(object));
                    Object& home = HomeOf(plan.things[i], *object);
                    Adopt(home, std::move(object));
                });
        PlacePackageSpots(spots);
    }

    // A spot that is shown becomes a package, so it is hidden unless the page puts one there. Bosses and secret rooms
    // always have their reward.
    void PlacePackageSpots(std::vector<std::unique_ptr<Object>>& spots) {
        if (spots.empty()) return;
        if (!Bosses().empty() || plan.drawing.openings.empty()) {
            if (spots.size() > 1) Fail(spots[1]->place, "this room has one reward: leave one package spot");
            Adopt(Gameplays(), std::move(spots[0]));
            return;
        }
        Object& chooser = MakeChooser("PackageSpots");
        AddVariant(chooser);
        for (std::unique_ptr<Object>& spot : spots) Adopt(AddVariant(chooser), std::move(spot));
    }

    // Returns the object below which a thing is placed: where its mark says, or else where the game looks for its like.
    Object& HomeOf(const RoomThing& thing, const Object& object) {
        if (thing.root == "/") return top;
        if (!thing.root.empty()) return top.ChildOrNew(thing.root, place);
        const bool isInFront = object.layer == builder.library.Layer("Foreground", place);
        return isInFront ? top.ChildOrNew("__Foreground", place) : Gameplays();
    }

    // Makes the object of a thing. Alternatives of a group may share its letter: then each of them has one.
    std::unique_ptr<Object> MakeThing(size_t index) {
        RoomThing& thing = plan.things[index];
        auto object = std::make_unique<Object>();
        const Yaml* name = thing.meaning.Find("name");
        object->name = (name ? *name : thing.meaning.At("template")).Text();
        object->place = thing.meaning.place;
        builder.ApplyObject(*object, thing.meaning, top);
        MoveToLetter(*object, thing);
        if (!thing.path.empty()) LayPath(*object, thing);
        thing.kind = KindOf(*object);
        if (!plan.IsPractice()) RememberEnemies(*object);
        if (!placed[index]) placed[index] = object.get();
        return object;
    }

    // What a template says about its own place counts from the letter. What the mark says is in the thing's position.
    void MoveToLetter(Object& object, const RoomThing& thing) const {
        if (thing.meaning.Find("at")) object.position[0] = object.position[1] = 0;
        if (plan.isMirrored) object.position[0] = -object.position[0];
        object.position[0] += thing.position.x;
        object.position[1] += thing.position.y;
    }

    // An enemy that was killed stays dead when the heroes come back.
    void RememberEnemies(Object& object) {
        for (Object* enemy : Carriers(object, "DamageableObjectEnemy"))
            enemy->ComponentOrNew("PersistentObject", object.place);
    }

    RoomThing::Kind KindOf(Object& object) const {
        auto has = [&](const char* type) { return !Carriers(object, type).empty(); };
        if (object.name == "SpawnPoint_01") return RoomThing::Kind::Spawn;
        if (object.name == "SpawnPoint_Package") return RoomThing::Kind::Person;
        if (object.name == "BossSpot") return RoomThing::Kind::Boss;
        if (has("PackageProxy") || has("Package")) return RoomThing::Kind::Package;
        if (has("ReplaceableEnemy") || has("DamageableObjectEnemy")) return RoomThing::Kind::Enemy;
        return RoomThing::Kind::Other;
    }

    // The points of the drawing take the place of those that the template brought along.
    void LayPath(Object& object, const RoomThing& thing) {
        const Object::Part* own = object.FindComponent("PathDefinition", classes);
        std::string points = "./Point_0";
        object.ChildOrNew("Point_0", place);
        const bool isRound = thing.path.back() == thing.position;
        for (size_t i = 0; i < thing.path.size() - isRound; ++i) {
            const Vec2 way = Rotation(-float(object.turn)) * (thing.path[i] - thing.position);
            object.ChildOrNew(Join("Point_", i + 1), place).position = {way.x / object.scale[0],
                                                                        way.y / object.scale[1], 0};
            points += Join(", ./Point_", i + 1);
        }
        Write(object, Join("components: {", own ? own->type : "PathDefinition", ": {Points: [", points, "]",
                           isRound ? ", moveType: Circle}}" : "}}"));
    }

    // Each boss whose template exists can stand at each boss spot. The game shows the one that the page has chosen.
    void PlaceBosses() {
        for (const Yaml& boss : Bosses()) {
            classes.Member("DamageSource", boss);
            if (!builder.library.Find("template", boss.text)) continue;
            for (const RoomThing& spot : plan.things) {
                if (spot.kind != RoomThing::Kind::Boss) continue;
                Object& object = AddVariant(MakeChooser("Bosses")).ChildOrNew(boss.text, boss.place);
                object.position = {spot.position.x, spot.position.y, 0};
                Write(object, Join("components: {ReplaceableEnemy: {replacedEnemyPrefab: $", boss.text, "}}"));
            }
        }
    }

    void CheckRoom() const {
        if (std::ranges::count(placed, nullptr)) return; // a thing had a fault, which is told already
        if (CountOf(RoomThing::Kind::Spawn) != 1)
            Fail(place, "write one 'S' where heroes stand who begin in this room");
        if (!Bosses().empty() && CountOf(RoomThing::Kind::Boss) == 0)
            Fail(plan.document.At("bosses").place, "write a 'B' into the drawing where the boss stands");
        if (plan.IsPractice()) return;
        CheckReach(plan, placed, builder.library);
        CheckSpace(plan, placed, classes, [this](const std::string& name, const Place& at) -> const Object& {
            return builder.Template(name, at);
        });
    }
};

void ObjectBuilder::ApplyRoom(Object& top, const Yaml& document) {
    room_ = std::make_shared<RoomBuilder>(*this, top, document);
    room_->Build();
}

std::string ObjectBuilder::CatalogueLine() const {
    return room_->CatalogueLine();
}
