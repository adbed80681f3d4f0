/*
 * Turns the text of a room's document into a plan that other code can place and test. A twin is
 * first completed from the room it is like, the common letters go in front of its marks, and only
 * then is the drawing read, since the marks decide which letters are ground. After the checks of
 * size, openings and secrets, the remaining letters become things with a template, a position and
 * a path. The groups of alternatives are read last, and `Variants` combines them on request into
 * the rooms that can really come about. `PlaceOf` and `ColumnOf` lead from a point back to the
 * text, so that messages can name the spot.
 */
#include "room_plan.h"

#include <cstring>
#include <regex>

namespace {
constexpr int kCellColumns = 35, kCellRows = 18; // of a page, in characters
// In characters, and still allowed themselves: an opening is refused only when it lies further
// off.
constexpr int kOffColumns = 6, kOffRows = 3;     // how far an opening's middle may lie from that of its cell
constexpr const char* kCommonLetters = "/room_letters.yaml";
constexpr const char* kSigns = "#~=^v<>";

using Side = RoomDrawing::Side;

bool Has(const std::string& letters, char letter) {
    return letters.find(letter) != std::string::npos;
}

// Keys and items are two lists that belong together by index. A known key keeps its index and gets
// the new value, a new one goes to the end of both lists.
void Set(Yaml& map, const std::string& key, Yaml value) {
    const auto known = std::ranges::find(map.keys, key);
    if (known != map.keys.end()) {
        map.items[size_t(known - map.keys.begin())] = std::move(value);
        return;
    }
    map.keys.push_back(key);
    map.items.push_back(std::move(value));
}

// Removes the key together with its item, since leaving one of them would shift all later pairs
// against each other. The result is empty when the key isn't there.
std::optional<Yaml> Take(Yaml& map, const std::string& key) {
    const auto known = std::ranges::find(map.keys, key);
    if (known == map.keys.end()) return {};
    const auto item = map.items.begin() + (known - map.keys.begin());
    Yaml value = std::move(*item);
    map.items.erase(item);
    map.keys.erase(known);
    return value;
}

// Doesn't look for keys that both maps have: they are then there twice. That suits marks, which
// FindIn searches from the end, so that the appended ones win.
void Append(Yaml& map, const Yaml& more) {
    std::ranges::copy(more.Expect(Yaml::Kind::Map).keys, std::back_inserter(map.keys));
    std::ranges::copy(more.items, std::back_inserter(map.items));
}

bool IsMirrored(const Yaml& document) {
    return document.Find("mirror") && document.At("mirror").Flag();
}

// Only the end of a name counts: "DoorLeft" becomes "DoorRight", while "LeftDoor" and "Both" stay
// as they are.
std::string SwapSides(const std::string& name) {
    if (name.ends_with("Left")) return name.substr(0, name.size() - 4) + "Right";
    if (name.ends_with("Right")) return name.substr(0, name.size() - 5) + "Left";
    return name;
}

// Turns a room's document into that of the mirrored room, for a twin that wants it. What the drawing shows is mirrored
// when that is read.
void Mirror(Yaml& room, const Yaml& twin) {
    // A twin with objects of its own is fine, because AddOwn puts them in the place of the
    // inherited ones.
    const bool keepsObjects = room.Find("objects") && !twin.Find("objects");
    if (keepsObjects)
        Fail(twin.place, "the objects of '", twin.At("like").text,
             "' can't be mirrored: give them letters, or list them here");
    if (const Yaml* secrets = room.Find("secrets"))
        Set(room, "secrets", Yaml::Word(SwapSides(secrets->Text()), twin.place));
    // Turns the flag over instead of setting it: the mirrored twin of a mirrored room has the
    // drawing the right way round again.
    Set(room, "mirror", Yaml::Word(IsMirrored(room) ? "false" : "true", twin.place));
}

// What a twin says itself takes the place of what its original says. Only its marks come on top: they are last, and so
// count first.
void AddOwn(Yaml& room, const Yaml& twin) {
    for (size_t i = 0; i < twin.keys.size(); ++i) {
        const std::string& key = twin.keys[i];
        // So "mirror: false" in a twin changes nothing: it still inherits the mirroring of its
        // original.
        if (key == "mirror") continue; // Mirror has done what it says
        Yaml value = twin.items[i];
        if (const Yaml* inherited = room.Find(key); inherited && key == "marks") {
            // Set replaces the whole value, so the inherited marks must be copied first and the
            // twin's put behind them.
            value = *inherited;
            Append(value, twin.items[i]);
        }
        Set(room, key, std::move(value));
    }
}

const Yaml& FindOriginal(Library& library, const Yaml& like) {
    if (const Yaml* original = library.Find("room", like.Text())) return *original;
    Fail(like.place, "there is no room '", like.text, "'", Suggest(like.text, library.Names("room")));
}

// Returns a room's whole document. A twin, which is `like` another room, has all that it doesn't say itself from that
// one, which may be a twin, too.
Yaml Complete(Library& library, const Yaml& source, int depth = 0) {
    // Rooms in a circle never come to one without `like`, so the depth must end the search. The
    // room asked for has depth 0: a chain of nine `like` passes, and a tenth is refused.
    constexpr int kDeepest = 8;
    source.ExpectKeys({"room", "like", "mirror", "look", "drawing", "marks", "variants", "objects", "secrets", "bosses",
                       "settings", "story", "challenge"});
    const Yaml* like = source.Find("like");
    if (!like) return source;
    const Yaml& original = FindOriginal(library, *like);
    if (depth > kDeepest) Fail(like->place, "these rooms are like each other in a circle: give one of them a drawing");
    Yaml room = Complete(library, original, depth + 1);
    // Messages about the document as a whole shall lead to the twin. The inherited values keep
    // their own places in the original.
    room.place = source.place;
    // This must come before AddOwn: only what is inherited changes sides. A twin that says
    // "secrets: Left" itself means the left side of the room as it turns out.
    if (IsMirrored(source)) Mirror(room, source);
    AddOwn(room, source);
    return room;
}

// A key of `marks` may list several letters.
const Yaml* FindIn(const Yaml& marks, char letter) {
    // Searches from the end, so that the last mark for a letter counts: the room's before the
    // common one, and a twin's before its original's.
    for (size_t i = marks.keys.size(); i-- > 0;)
        if (Has(marks.keys[i], letter)) return &marks.items[i];
    return nullptr;
}

// Tells ground from things: "#" is ground, while "Lamp", or a single character that isn't among
// the signs, names a template.
bool IsGround(const Yaml& meaning) {
    return meaning.kind == Yaml::Kind::Text && meaning.text.size() == 1 && std::strchr(kSigns, meaning.text[0]);
}

// The letters that all rooms know come before the room's own marks.
Yaml WithCommonLetters(Library& library, Yaml document) {
    // The order matters: as the room's own marks are appended, they win over a common letter in
    // FindIn.
    Yaml marks = library.Read(library.folder + kCommonLetters).at(0);
    if (const Yaml* own = document.Find("marks")) Append(marks, *own);
    Set(document, "marks", std::move(marks));
    return document;
}

RoomDrawing ReadDrawing(const Yaml& document) {
    const Yaml& text = document.At("drawing");
    std::map<char, char> ground;
    // The set takes each letter once, however often it is drawn. Letters without a mark, or with
    // one that isn't ground, stay out of the map; ReadThing deals with the marks that the drawing
    // reports.
    for (char letter : std::set(text.Text().begin(), text.text.end()))
        if (const Yaml* meaning = FindIn(document.At("marks"), letter); meaning && IsGround(*meaning))
            ground[letter] = meaning->text[0];
    try {
        return RoomDrawing(text.Text(), ground, IsMirrored(document));
    } catch (const RoomDrawing::Fault& fault) {
        Fail({text.place.file, text.place.line + fault.row + 1}, fault.what()); // the text begins below its key
    }
}

// A letter may only be a point on the path of something else.
bool IsOnAPath(const Yaml& marks, char letter) {
    // Looks through all marks, the common ones and those that a later one replaces included. Marks
    // that aren't maps have no path.
    return std::ranges::any_of(marks.items, [&](const Yaml& meaning) {
        const Yaml* path = meaning.kind == Yaml::Kind::Map ? meaning.Find("path") : nullptr;
        return path && Has(path->Text(), letter);
    });
}

// A mark that only names a template, "L: Lamp", is short for "L: {template: Lamp}".
Yaml WriteOut(const Yaml& mark, const Place& place) {
    // The object gets the place of the letter in the drawing, not that of its mark, so later
    // messages about a short mark point into the drawing.
    if (mark.kind != Yaml::Kind::Text) return mark;
    Yaml object{.kind = Yaml::Kind::Map, .place = place};
    Set(object, "template", Yaml::Word(mark.text, place));
    return object;
}

void Add(RoomDrawing& drawing, const RoomDrawing::Piece& piece) {
    drawing.islands.insert(drawing.islands.end(), piece.islands.begin(), piece.islands.end());
    drawing.floors.insert(drawing.floors.end(), piece.floors.begin(), piece.floors.end());
    drawing.spikes.insert(drawing.spikes.end(), piece.spikes.begin(), piece.spikes.end());
}

// Returns each way to take one alternative of every group, as the letters that are there then.
std::vector<std::string> Combine(const std::vector<const RoomPlan::Group*>& groups) {
    // Starts with one empty combination, not with none: without groups the result is that one, and
    // the room still gets a variant. The groups A or B and C or DE give AC, ADE, BC and BDE.
    std::vector<std::string> combinations{""};
    for (const RoomPlan::Group* group : groups) {
        std::vector<std::string> longer;
        for (const std::string& taken : combinations)
            for (const std::string& letters : group->alternatives) longer.push_back(taken + letters);
        combinations = std::move(longer);
    }
    return combinations;
}
}

// A list with fewer than two items counts as none, and items after the second are ignored.
Vec2 PointOf(const Yaml* pair, Vec2 usual) {
    if (!pair || pair->items.size() < 2) return usual;
    return {float(pair->items[0].Number()), float(pair->items[1].Number())};
}

// The members are set in the order of their declaration in the class, and each needs those before
// it: the name and the mirroring come from the finished document, and the drawing from both its
// marks and its mirroring. Moving a declaration would read a member that isn't there yet.
RoomPlan::RoomPlan(Library& library, const Yaml& source, Faults& faults)
    : document(WithCommonLetters(library, Complete(library, source))), name(document.At("room").Text()),
      isMirrored(IsMirrored(document)), drawing(ReadDrawing(document)) {
    const Yaml& look = document.At("look");
    if (!library.Find("template", look.Text() + "Walls"))
        Fail(look.place, "there is no look '", look.text, "': at least the template ", look.text,
             "Walls must be there");
    CheckSize();
    CheckOpenings();
    CheckSecrets();
    // Each mark has its own Try, so a fault in one is kept apart from the reading of the others.
    // The checks above aren't wrapped: they end the construction.
    for (const RoomDrawing::Mark& mark : drawing.marks) faults.Try([&] { ReadThing(library, mark); });
    ReadGroups();
    CheckLetters(faults);
}

// 70 by 18 characters are 2 by 1 cells. 60 by 18 are refused, because 60 leaves 25 over after one
// cell of 35.
void RoomPlan::CheckSize() const {
    const int columns = int(drawing.size.x / RoomDrawing::kColumn), rows = int(drawing.size.y / RoomDrawing::kRow);
    const bool hasWholeCells = columns % kCellColumns == 0 && rows % kCellRows == 0;
    if (!hasWholeCells)
        Fail(document.At("drawing").place, "this room is ", columns, " by ", rows,
             " characters; it must be a multiple of ", kCellColumns, " by ", kCellRows);
    CheckName(columns / kCellColumns, rows / kCellRows);
}

// Each book's pages are put together from rooms whose names tell the book and the size: W01_Room_21_... has 2 by 1
// cells.
void RoomPlan::CheckName(int width, int height) const {
    const Place& place = document.At("room").place;
    static const std::regex kBookInName("^W0[0-4]_");
    if (!std::regex_search(name, kBookInName)) Fail(place, "the name of a room must begin with its book: W01_ to W04_");
    static const std::regex kSizeInName(
        "^W0[1-9]_Room_([0-9]{2})_"); // the tutorial's rooms are numbered in another way
    std::smatch found;
    // A name without two digits after "_Room_" passes with no check of its size. Otherwise the
    // digits are compared as text: 2 by 1 cells give "21", so a name with "_Room_12_" is refused.
    const bool tellsSize = std::regex_search(name, found, kSizeInName);
    if (tellsSize && found[1] != Join(width, height))
        Fail(place, "this room is ", width, " by ", height, " cells: its name must say _Room_", width, height, "_");
}

// Neighbours find each other's openings by the middles of their cells.
void RoomPlan::CheckOpenings() const {
    for (const RoomDrawing::Opening& opening : drawing.openings) {
        const bool isWall = opening.side == Side::Left || opening.side == Side::Right;
        // Positions count from the middle of the room; half its size is added to count from the
        // lower left corner, where the first cell begins.
        const Vec2 fromCorner = opening.position + drawing.size / 2;
        const float along = isWall ? fromCorner.y / RoomDrawing::kRow : fromCorner.x / RoomDrawing::kColumn;
        // A float, so that half of 35 is 17.5 and not 17.
        const float cell = isWall ? kCellRows : kCellColumns;
        // An opening 50 columns from the left is 15 into the second cell, so it lies 2.5 from the
        // middle at 17.5 and passes. One in a wall, 14 lines up, lies 5 from the middle at 9,
        // which is more than 3.
        const float off = std::abs(std::fmod(along, cell) - cell / 2);
        const int most = isWall ? kOffRows : kOffColumns;
        if (off > float(most))
            Fail(PlaceOf(opening.position), "the opening in column ", ColumnOf(opening.position), " lies ", off,
                 isWall ? " lines" : " columns", " from the middle of its cell: ", most, " is the most");
    }
}

void RoomPlan::CheckSecrets() const {
    const Yaml* secrets = document.Find("secrets");
    if (!secrets) return;
    const std::string& where = secrets->Text();
    if (where != "Left" && where != "Right" && where != "Both")
        Fail(secrets->place, "expected Left, Right or Both, found ", secrets->Describe());
    // "Both" needs an opening on each side. In a mirrored twin the inherited word has been swapped
    // already, so it is compared with the mirrored drawing.
    for (Side side : {Side::Left, Side::Right}) {
        const bool hasOpening = std::ranges::count(drawing.openings, side, &RoomDrawing::Opening::side) > 0;
        if (IsSecretPossible(side) && !hasOpening)
            Fail(secrets->place, "a secret entrance takes the place of an opening, and this side has none");
    }
}

bool RoomPlan::IsSecretPossible(Side side) const {
    const Yaml* secrets = document.Find("secrets");
    if (!secrets) return false;
    // "Both" is covered by asking for what is not the other side. This relies on CheckSecrets
    // having refused other words. For a side that is neither left nor right the answer is no.
    if (side == Side::Left) return secrets->text != "Right";
    return side == Side::Right && secrets->text != "Left";
}

// Finds out what stands at a letter of the drawing, and adds it to the room's things.
void RoomPlan::ReadThing(Library& library, const RoomDrawing::Mark& mark) {
    const Place place = PlaceOf(mark.position);
    const Yaml& marks = document.At("marks");
    const Yaml* said = FindIn(marks, mark.letter);
    // A letter that only serves as a point of a path becomes no thing. With a mark of its own it
    // can be both.
    if (!said && IsOnAPath(marks, mark.letter)) return;
    if (!said) Fail(place, "'", mark.letter, "' stands for nothing: say under marks what it is");
    if (said->kind == Yaml::Kind::Empty) return; // a twin does without it

    RoomThing thing{mark.letter, mark.position, {}, WriteOut(*said, place)};
    ChooseTemplate(library, thing);
    // `in` and `path` are taken out of the meaning, because what remains is used as an object of a
    // scene.
    if (const std::optional<Yaml> root = Take(thing.meaning, "in")) thing.root = root->Text();
    // The path is looked up from where the letter is drawn, before `at` moves anything, since
    // ReadPath compares with the positions of other letters. Thing and path are then shifted
    // together.
    if (const std::optional<Yaml> path = Take(thing.meaning, "path")) thing.path = ReadPath(*path, mark.position);
    Vec2 shift = PointOf(thing.meaning.Find("at"));
    // `at` is written for the room as drawn: [2, 1] becomes [-2, 1] in a mirrored one.
    if (isMirrored) shift.x = -shift.x;
    thing.position += shift;
    for (Vec2& point : thing.path) point += shift;
    things.push_back(std::move(thing));
}

// Where the room's look has a template of its own for a thing, that is taken: JungleSaw for Saw. What faces a side
// faces the other one in a mirrored room.
void RoomPlan::ChooseTemplate(Library& library, RoomThing& thing) const {
    // An object without a template needs a name, and is then left as it is.
    const Yaml* named = thing.meaning.Expect(Yaml::Kind::Map).Find("template");
    if (!named) {
        if (!thing.meaning.Find("name"))
            Fail(thing.meaning.place, "say what '", thing.letter, "' is: a template, or at least a name");
        return;
    }
    // The side is swapped before the look is put in front, so in a mirrored jungle "GateLeft" asks
    // for "JungleGateRight" and falls back on "GateRight".
    const std::string plain = isMirrored ? SwapSides(named->Text()) : named->Text();
    const std::string inLook = document.At("look").text + plain;
    const bool hasOwn = library.Find("template", inLook);
    Set(thing.meaning, "template", Yaml::Word(hasOwn ? inLook : plain, named->place));
}

// Where a letter comes several times, the way leads to the nearest one.
std::vector<Vec2> RoomPlan::ReadPath(const Yaml& letters, Vec2 from) const {
    std::vector<Vec2> path;
    for (char letter : letters.Text()) {
        // Each step starts where the last one ended, not at the thing. The point itself is left
        // out, so a path may name the thing's own letter and leads to another one of it. Of two
        // equally near marks the first in the drawing's list is taken.
        std::optional<Vec2> next;
        for (const RoomDrawing::Mark& mark : drawing.marks)
            if (mark.letter == letter && mark.position != from &&
                (!next || (mark.position - from).Length() < (*next - from).Length()))
                next = mark.position;
        if (!next) Fail(letters.place, "the drawing has no '", letter, "' for this path");
        path.push_back(from = *next);
    }
    return path;
}

void RoomPlan::ReadGroups() {
    const Yaml* variants = document.Find("variants");
    // Without `variants` the loop doesn't run, and the room has no groups.
    for (size_t i = 0; variants && i < variants->Expect(Yaml::Kind::Map).keys.size(); ++i) {
        const Yaml& list = variants->items[i].Expect(Yaml::Kind::List);
        if (list.items.empty()) Fail(list.place, "list the alternatives here, each as its letters");
        Group group{variants->keys[i], {}};
        for (const Yaml& letters : list.items) {
            for (char letter : letters.Text())
                if (const Group* other = GroupOf(letter))
                    Fail(letters.place, "'", letter, "' belongs to ", other->name, " already: take another letter");
            group.alternatives.push_back(letters.text);
        }
        // Stored only now, so that GroupOf sees just the earlier groups: AB and AC may share the A
        // within one group, but no letter may be in two groups.
        groups.push_back(std::move(group));
    }
}

// Points into `groups`, so the result holds only as long as that list doesn't change.
const RoomPlan::Group* RoomPlan::GroupOf(char letter) const {
    for (const Group& group : groups)
        for (const std::string& letters : group.alternatives)
            if (Has(letters, letter)) return &group;
    return nullptr;
}

void RoomPlan::CheckLetters(Faults& faults) const {
    auto expectDrawn = [&](const std::string& letters, const Place& place) {
        for (char letter : letters)
            if (!Has(document.At("drawing").text, letter))
                faults.Try([&] { Fail(place, "the drawing has no '", letter, "': remove it here"); });
    };
    const Yaml& marks = document.At("marks");
    // Common letters needn't occur in each room, so marks from their file are passed over. Of a
    // key such as "AB" both letters must be drawn.
    for (size_t i = 0; i < marks.keys.size(); ++i)
        if (const Place& place = marks.items[i].place; !place.file->ends_with(kCommonLetters))
            expectDrawn(marks.keys[i], place);
    for (const Group& group : groups)
        for (const Yaml& letters : document.At("variants").At(group.name).items)
            expectDrawn(letters.text, letters.place);
}

std::vector<RoomVariant> RoomPlan::Variants(const std::function<bool(const RoomThing&)>& carriesHeroes) const {
    // A letter matters to the ways through the room when it stands for ground of its own, or for a
    // thing that carries heroes.
    const auto changesWays = [&](char letter) {
        const auto carries = [&](const RoomThing& thing) { return thing.letter == letter && carriesHeroes(thing); };
        return drawing.pieces.contains(letter) || std::ranges::any_of(things, carries);
    };
    std::vector<const Group*> combined;
    std::string optional; // all letters of these groups
    for (const Group& group : groups) {
        std::string letters;
        for (const std::string& alternative : group.alternatives) letters += alternative;
        // Leaving such groups out keeps the number of variants small: of three groups with two
        // alternatives each, where one matters, come 2 variants and not 8. Their letters don't get
        // into `optional`, so their things are all there.
        if (std::ranges::none_of(letters, changesWays)) continue;
        combined.push_back(&group);
        optional += letters;
    }

    std::vector<RoomVariant> variants;
    for (const std::string& chosen : Combine(combined)) {
        std::string absent = optional;
        // What remains are the letters of the alternatives not taken. A letter that the chosen one
        // shares with another stays in the room.
        std::erase_if(absent, [&](char letter) { return Has(chosen, letter); });
        variants.push_back(VariantWithout(absent, chosen));
    }
    return variants;
}

// Puts the pieces that are there into a copy of the drawing, whose own list of pieces is emptied,
// as they are now part of its ground. The things are pointers into the plan's list, which must
// stay unchanged while the variant is used.
RoomVariant RoomPlan::VariantWithout(const std::string& absent, const std::string& variantName) const {
    RoomVariant variant{variantName, drawing, {}};
    variant.drawing.pieces.clear();
    for (const auto& [letter, piece] : drawing.pieces)
        if (!Has(absent, letter)) Add(variant.drawing, piece);
    for (const RoomThing& thing : things)
        if (!Has(absent, thing.letter)) variant.things.push_back(&thing);
    return variant;
}

// A thing stands on the lower edge of its character, which still counts as that line.
Place RoomPlan::PlaceOf(Vec2 point) const {
    const Place& key = document.At("drawing").place;
    const float rows = drawing.size.y / RoomDrawing::kRow;
    const float row = std::ceil((drawing.size.y / 2 - point.y) / RoomDrawing::kRow - 0.01f);
    return {key.file, key.line + int(std::clamp(row, 1.f, rows))};
}

int RoomPlan::ColumnOf(Vec2 point) const {
    // Undoes the mirroring, since the text is written the other way round. With 35 columns, a
    // point 10 columns right of the middle is in column 28, but in column 8 of a mirrored room:
    // 17.5 - 10 = 7.5. The right edge would give 36 and is clamped to 35.
    const float column = (drawing.size.x / 2 + (isMirrored ? -point.x : point.x)) / RoomDrawing::kColumn;
    return std::clamp(int(column) + 1, 1, int(drawing.size.x / RoomDrawing::kColumn));
}
