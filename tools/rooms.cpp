#include "engine/scenes/room_drawing.h"

#include "objects.h"

#include <nlohmann/json.hpp>

namespace {
constexpr int kCellColumns = 35, kCellRows = 18; // of a page, in characters
// The paper around a room is seen to 1.2 units from its edge; the rest is what the camera keeps off this box.
constexpr Vec2 kSeenAround{8.7f, 8}, kSeenOffset{-0.225f, 0.2f};
constexpr const char* kSides[] = {"Up", "Right", "Down", "Left"};

using Side = RoomDrawing::Side;

RoomDrawing ReadDrawing(const Yaml& text) {
    try {
        return RoomDrawing(text.Text());
    } catch (const RoomDrawing::Fault& fault) {
        Place place = text.place;
        place.line += fault.row + 1; // the text begins below its key
        Fail(place, fault.what());
    }
}

Json List(const std::vector<Vec2>& points) {
    Json list = Json::array();
    for (Vec2 point : points) list.push_back({point.x, point.y});
    return list;
}

std::string Numbered(const char* name, int number) {
    return Join(name, number < 10 ? "0" : "", number);
}

bool IsSecretPossible(const Yaml& document, Side side) {
    const Yaml* secrets = document.Find("secrets");
    if (!secrets) return false;
    const std::string& where = secrets->Text();
    if (where != "None" && where != "Left" && where != "Right" && where != "Both")
        Fail(secrets->place, "expected None, Left, Right or Both, found ", secrets->Describe());
    return (side == Side::Left && where != "Right" && where != "None") ||
           (side == Side::Right && where != "Left" && where != "None");
}

// Openings find each other by the nearest half cell: one that lies between two would be found by chance.
void ExpectInLine(const RoomDrawing& room, const Yaml& drawing) {
    for (const RoomDrawing::Opening& opening : room.openings) {
        const bool isWall = opening.side == Side::Left || opening.side == Side::Right;
        const float half = isWall ? kCellRows * RoomDrawing::kRow / 2 : kCellColumns * RoomDrawing::kColumn / 2;
        const float length = isWall ? room.size.y : room.size.x;
        const float along = (isWall ? opening.position.y : opening.position.x) + length / 2;
        auto cast = [&](float place) { return std::clamp(std::round(place / half) * half, half, length - half); };
        const float near = isWall ? RoomDrawing::kRow : 2 * RoomDrawing::kColumn;
        if (cast(along - near) != cast(along + near))
            Fail(drawing.place, "an opening on the ", kSides[int(opening.side)],
                 " side lies between two places where neighbours may have theirs: move its middle nearer to ",
                 cast(along + near) - length / 2, " or ", cast(along - near) - length / 2);
    }
}
}

void ObjectBuilder::ApplyRoom(Object& top, const Yaml& document) {
    document.ExpectKeys({"room", "look", "drawing", "marks", "objects", "secrets", "bosses"});
    const Yaml& drawing = document.At("drawing");
    const RoomDrawing room = ReadDrawing(drawing);
    const int columns = int(room.size.x / RoomDrawing::kColumn), rows = int(room.size.y / RoomDrawing::kRow);
    if (columns % kCellColumns || rows % kCellRows)
        Fail(drawing.place, "this room is ", columns, " by ", rows, " characters; it must be a multiple of ",
             kCellColumns, " by ", kCellRows);
    ExpectInLine(room, drawing);
    const Yaml& look = document.At("look");
    if (std::ranges::none_of(library.Names("template"),
                             [&](const std::string& name) { return name.starts_with(look.Text()); }))
        Fail(look.place, "no template begins with '", look.text, "': at least ", look.text, "Walls must be there");

    ApplyLook(top, look, "Room");
    DrawTerrain(top, look, room, drawing.place);
    PlaceCameraBorders(top, room, drawing.place);
    PlaceEntrances(top, document, room);
    if (const Yaml* objects = document.Find("objects")) ApplyChildren(top, *objects, top);
    PlaceMarks(top, document, room);
}

// What the drawing says only gives shapes. How they look, and what else is on them, stands in templates that begin with
// the name of the look: JungleWalls, JungleFloor, ...
void ObjectBuilder::ApplyLook(Object& object, const Yaml& look, const char* piece) {
    Yaml name = look;
    name.text += piece;
    if (library.Find("template", name.text)) ApplyTemplate(object, name);
}

void ObjectBuilder::DrawTerrain(Object& top, const Yaml& look, const RoomDrawing& room, const Place& place) {
    Object& geometry = top.Child("__LevelGeometry", place);
    auto draw = [&](const std::string& name, const char* piece, const std::vector<Vec2>& vertices, const char* fill,
                    bool isSolid) -> Object& {
        Object& object = geometry.Child(name, place);
        ApplyLook(object, look, piece);
        if (library.classes.Has("TerrainPath")) {
            Object::Part& path = object.Component("TerrainPath", place);
            path.made = {{"vertices", List(vertices)}, {"fill", library.classes.Enum("TerrainFill").at(fill)}};
            path.enabled = isSolid;
        }
        return object;
    };
    draw("F2d_BlockadesBack_01", "Back", room.back, "InvertedClosed", false);
    draw("F2d_Blockades", "Walls", room.walls, "InvertedClosed", true).tag = "Collision";
    for (size_t i = 0; i < room.islands.size(); ++i)
        draw(Numbered("F2d_Blockades_", int(i) + 2), "Island", room.islands[i], "Closed", true).tag = "Collision";
    for (size_t i = 0; i < room.floors.size(); ++i)
        draw(Numbered("F2d_OneWay_", int(i) + 1), "Floor", {room.floors[i].from, room.floors[i].to}, "None", true)
            .layer = library.Layer("CollisionOneWay", place);
    for (size_t i = 0; i < room.spikes.size(); ++i)
        draw(Numbered("F2D_Spikes_", int(i) + 1), "Spikes", {room.spikes[i].from, room.spikes[i].to}, "None", false);
    const Vec2 half = room.size / 2;
    for (const char* border : {"F2D_ComicBorder", "F2D_SketchBorder"}) {
        const char* piece = border + std::strlen("F2D_");
        draw(border, piece, {{-half.x, half.y}, {-half.x, -half.y}, {half.x, -half.y}, {half.x, half.y}},
             "InvertedClosed", false)
            .layer = library.Layer("Foreground", place);
    }
}

void ObjectBuilder::PlaceCameraBorders(Object& top, const RoomDrawing& room, const Place& place) {
    if (!library.classes.Has("BoxCollider")) return;
    Object& borders = top.Child("CameraBorders", place);
    borders.layer = library.Layer("Foreground", place);
    Object::Part& box = borders.Component("BoxCollider", place);
    box.made = {{"size", {room.size.x + kSeenAround.x, room.size.y + kSeenAround.y}},
                {"offset", {kSeenOffset.x, kSeenOffset.y}}};
    box.enabled = false;
}

void ObjectBuilder::PlaceEntrances(Object& top, const Yaml& document, const RoomDrawing& room) {
    const Place& place = document.At("drawing").place;
    Object& entrances = top.Child("__Entrances", place);
    int count[4] = {};
    for (const RoomDrawing::Opening& opening : room.openings) {
        const int side = int(opening.side);
        Object& object = entrances.Child(Numbered(Join("Entrance_", kSides[side], "_").c_str(), ++count[side]), place);
        ApplyLook(object, document.At("look"), "Opening");
        object.position = {opening.position.x, opening.position.y, 0};
        if (library.classes.Has("LevelEntrance"))
            object.Component("LevelEntrance", place)
                .made.update({{"direction", side},
                              {"EntranceVerts", opening.vertices},
                              {"EntranceBackgroundVerts", opening.backVertices},
                              {"isSecretPossible", IsSecretPossible(document, opening.side)}});
    }
}

void ObjectBuilder::PlaceMarks(Object& top, const Yaml& document, const RoomDrawing& room) {
    const Place& place = document.At("drawing").place;
    Object& things = top.Child("__Gameplays", place);
    const Yaml* marks = document.Find("marks");
    for (const RoomDrawing::Mark& mark : room.marks)
        faults.Try([&] {
            const Yaml* meaning = marks ? marks->Find(std::string(1, mark.letter)) : nullptr;
            if (!meaning)
                Fail({place.file, place.line + mark.row + 1}, "'", mark.letter,
                     "' stands for nothing: say under marks what it is");
            Object& object = *things.children.emplace_back(std::make_unique<Object>());
            object.name = (meaning->Find("name") ? *meaning->Find("name") : meaning->At("template")).Text();
            object.place = meaning->place;
            object.parent = &things;
            Apply(object, *meaning, top);
            object.position[0] += mark.position.x; // `at` moves it from there
            object.position[1] += mark.position.y;
        });
    if (marks)
        for (const std::string& letter : marks->keys)
            if (std::none_of(room.marks.begin(), room.marks.end(),
                             [&](const auto& mark) { return letter == std::string(1, mark.letter); }))
                faults.Try([&] { Fail(marks->At(letter).place, "the drawing has no '", letter, "': remove it here"); });
}

// What a page needs to know of a room before it is loaded:
// name*center*size*packages*warning sign*secrets*entrances (side, place)*bosses
std::string ObjectBuilder::CatalogueLine(const Object& top, const Yaml& document) const {
    const RoomDrawing room = ReadDrawing(document.At("drawing"));
    std::function<int(const Object&, const char*)> count = [&](const Object& object, const char* type) {
        int found = 0;
        for (const Object::Part& part : object.components)
            found += library.classes.Has(type) && library.classes.IsA(part.type, type);
        for (const auto& child : object.children) found += count(*child, type);
        return found;
    };
    const Yaml* secrets = document.Find("secrets");
    std::string line = Join(document.items[0].text, "*0*0*", room.size.x, '*', room.size.y, '*',
                            count(top, "Package") + count(top, "PackageProxy"), '*', count(top, "BossMainWarningSign"),
                            "*Secrets", secrets ? secrets->text : "None", '*', room.openings.size());
    for (const RoomDrawing::Opening& opening : room.openings)
        line += Join('*', kSides[int(opening.side)], '*', opening.position.x, '*', opening.position.y);
    const Yaml* bosses = document.Find("bosses");
    line += Join('*', bosses ? bosses->Expect(Yaml::Kind::List).items.size() : 0);
    if (bosses)
        for (const Yaml& boss : bosses->items) {
            library.classes.Member("DamageSource", boss);
            line += "*" + boss.text;
        }
    return line;
}
