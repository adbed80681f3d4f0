#include "engine/data/fields.h"

#include "engine/data/parse_record.h"
#include "engine/log.h"

#include <nlohmann/json.hpp>

#include <array>
#include <charconv>
#include <cstring>

namespace {
// Takes the next name off a comma-separated list as the preprocessor spells it.
std::string_view TakeName(const char*& names) {
    while (*names == ' ' || *names == ',') ++names;
    const char* from = names;
    while (*names && *names != ',') ++names;
    std::string_view name(from, size_t(names - from));
    while (name.ends_with(' ')) name.remove_suffix(1);
    return name;
}
}

// Returns the number that the source text of an enum gives to a member, as in "Last = 7" or "Last = Blue".
static int NumberGiven(const EnumNames& earlier, std::string_view member, size_t equals) {
    const std::string value(member.substr(equals + 1));
    char* end;
    const int number = static_cast<int>(std::strtol(value.c_str(), &end, 0));
    const bool isNumber = *end == 0;
    if (isNumber) return number;
    int numberOfEarlier = 0;
    const std::string_view name = std::string_view(value).substr(value.find_first_not_of(' '));
    if (earlier.Find(name, numberOfEarlier)) return numberOfEarlier;
    throw GameError(Join("enum ", earlier.name, ": the value of '", member, "' must be a number or a member"));
}

// Reads the members from the source text of an enum, such as "Low, High = 5, Highest".
EnumNames::EnumNames(const char* name_, const char* text) : name(name_) {
    int number = 0;
    while (*text) {
        std::string_view member = TakeName(text);
        if (member.empty()) break;
        const size_t equals = member.find('=');
        if (equals != std::string_view::npos) {
            number = NumberGiven(*this, member, equals);
            member = member.substr(0, member.find_last_not_of(" =", equals) + 1);
        }
        members.emplace_back(member, number);
        ++number;
    }
}

const std::string& EnumNames::Of(int value) const {
    static const std::string none;
    // Most enums count from 0, and then a member stands in the place of its number.
    const bool isInPlace = size_t(value) < members.size() && members[size_t(value)].second == value;
    if (isInPlace) return members[size_t(value)].first;
    for (const auto& [member, number] : members)
        if (number == value) return member;
    return none;
}

bool EnumNames::Find(std::string_view member, int& value) const {
    for (const auto& [known, number] : members)
        if (known == member) {
            value = number;
            return true;
        }
    return false;
}

const Field* FieldTable::Find(std::string_view name) const {
    for (const Field& field : fields)
        if (field.name == name) return &field;
    return nullptr;
}

void FieldTable::Add(const char*& names, const ValueType& type, ptrdiff_t offset, bool isPublic) {
    fields.push_back({std::string(TakeName(names)), &type, size_t(offset), isPublic});
}

void FieldTable::Copy(void* to, const void* from) const {
    for (const Field& field : fields)
        if (field.type->flat)
            std::memcpy(field.In(to), field.In(from), field.type->size);
        else
            field.type->copy(field.In(to), field.In(from));
}

// Writes the public fields as a record.
void FieldTable::Write(const void* owner, std::string& json) const {
    json += '{';
    for (const Field& field : fields) {
        if (!field.isPublic) continue;
        if (json.back() != '{') json += ',';
        json += '"';
        json += field.name;
        json += "\":";
        field.type->write(field.In(owner), json);
    }
    json += '}';
}

// Content, which alone comes with links, may set every field, and a name that doesn't exist in it is an error. Stored
// records and messages set only public fields, and other names in them are skipped.
void FieldTable::Read(void* owner, const Json& json, const ContentLinks* links) const {
    if (!json.is_object()) values::ThrowExpected("a record", json);
    const bool isContent = links != nullptr;
    for (const auto& [key, value] : json.items()) {
        const Field* field = Find(key);
        if (!field && isContent) throw GameError(Join("there is no field '", key, "'"));
        const bool maySet = field && (isContent || field->isPublic);
        if (!maySet) continue;
        try {
            field->type->read(field->In(owner), value, links);
        } catch (const std::exception& error) {
            throw GameError(Join(key, ": ", error.what()));
        }
    }
}

// Refuses a text that nests too deep: whatever walks through the values calls itself for each level.
Json ParseRecord(std::string_view text) {
    constexpr int kDeepest = 100;
    int depth = 0;
    bool isInText = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '\\') ++i; // it makes the next letter an ordinary one
        if (c == '"') isInText = !isInText;
        if (isInText) continue;
        if (c == '[' || c == '{') ++depth;
        if (c == ']' || c == '}') --depth;
        if (depth > kDeepest) throw GameError("a record nests too deep");
    }
    return Json::parse(text);
}

namespace values {
constexpr size_t kLongestEscape = 6; // as in "\u003b"

static char* Put(char letter, char* to) {
    *to = letter;
    return to + 1;
}

// Writes a letter as it stands in a quoted text, and returns the place behind it. Besides what the format demands, it
// escapes the marks with which records are joined, so that they can be split there.
static char* WriteLetter(char letter, char* to) {
    constexpr const char* kHex = "0123456789abcdef";
    const bool isControl = static_cast<unsigned char>(letter) < 0x20;
    const bool joinsRecords = letter == ';' || letter == '$' || letter == '*' || letter == '|';
    if (isControl || joinsRecords)
        return std::ranges::copy(std::array{'\\', 'u', '0', '0', kHex[letter >> 4], kHex[letter & 15]}, to).out;
    const bool needsBackslash = letter == '"' || letter == '\\';
    if (needsBackslash) to = Put('\\', to);
    return Put(letter, to);
}

// Adds a text in quotes. A stored page is mostly records inside texts, so the room for the longest possible result is
// made once, not for each letter, and what is left over is cut off.
void WriteText(std::string_view text, std::string& json) {
    const size_t start = json.size();
    json.resize(start + text.size() * kLongestEscape + 2);
    char* to = &json[start];
    to = Put('"', to);
    for (char letter : text) to = WriteLetter(letter, to);
    to = Put('"', to);
    json.resize(size_t(to - json.data()));
}

template <class T> static void WriteShortest(T value, std::string& json) {
    if (!std::isfinite(value)) value = 0; // the format has no word for it
    char text[32];
    json.append(text, std::to_chars(text, text + sizeof text, value).ptr);
}

void WriteNumber(double value, std::string& json) {
    WriteShortest(value, json);
}
void WriteNumber(float value, std::string& json) {
    WriteShortest(value, json);
}

void ThrowExpected(const char* what, const Json& found) {
    throw GameError(Join("expected ", what, ", found ", found.dump().substr(0, 60)));
}

bool ReadBool(const Json& json) {
    if (json.is_number()) return json.get<double>() != 0;
    if (!json.is_boolean()) ThrowExpected("true or false", json);
    return json.get<bool>();
}

double ReadNumber(const Json& json) {
    if (!json.is_number()) ThrowExpected("a number", json);
    return json.get<double>();
}

int64_t ReadWholeNumber(const Json& json) {
    if (!json.is_number_integer()) ThrowExpected("a whole number", json);
    return json.get<int64_t>();
}

std::string ReadText(const Json& json) {
    if (!json.is_string()) ThrowExpected("a text", json);
    return json.get<std::string>();
}

std::string ReadName(const Json& json) {
    if (json.is_null()) return "";
    if (!json.is_string()) ThrowExpected("the name of a piece of content", json);
    return json.get<std::string>();
}

size_t ListSize(const Json& json) {
    if (!json.is_array()) ThrowExpected("a list", json);
    return json.size();
}
const Json& ListEntry(const Json& json, size_t index) {
    return json.at(index);
}
bool IsNothing(const Json& json) {
    return json.is_null();
}

void ReadFromText(const ValueType& type, void* value, std::string_view json) {
    type.read(value, ParseRecord(json), nullptr);
}

// An enum may come by name or by number, but only as one that it has.
int ReadEnum(const Json& json, const EnumNames& names) {
    if (json.is_number_integer()) {
        const int number = json.get<int>();
        if (!names.Of(number).empty()) return number;
    }
    if (json.is_string()) {
        int number;
        if (names.Find(json.get<std::string>(), number)) return number;
    }
    std::string known;
    for (const auto& [member, number] : names.members) known += (known.empty() ? "" : ", ") + member;
    ThrowExpected(("a " + names.name + " (" + known + ")").c_str(), json);
}

// Reads numbers that have names, as records write them.
static void ReadNamedNumbers(const Json& record, float* to, int count) {
    constexpr const char *kOfPlace[] = {"x", "y", "z"}, *kOfRectangle[] = {"x", "y", "width", "height"};
    const bool isRectangle = count == 4;
    const char* const* names = isRectangle ? kOfRectangle : kOfPlace;
    for (int i = 0; i < count; ++i)
        if (auto found = record.find(names[i]); found != record.end()) to[i] = found->get<float>();
}

// Reads a place with two or three numbers, or a rectangle, which has four. Those that the text leaves out stay as they
// are: records may lack any of them, and lists, as content writes them, the last ones.
void ReadNumbers(const Json& json, float* to, int count) {
    if (json.is_object()) return ReadNamedNumbers(json, to, count);
    const bool isListOfThem = json.is_array() && json.size() >= 2 && int(json.size()) <= count;
    if (!isListOfThem) ThrowExpected("a list of coordinates", json);
    for (size_t i = 0; i < json.size(); ++i) {
        if (!json[i].is_number()) ThrowExpected("a number", json[i]);
        to[i] = json[i].get<float>();
    }
}

// Writes numbers that lie one behind the other as a record with these names.
void WriteNumbers(const float* from, std::initializer_list<const char*> names, std::string& json) {
    json += '{';
    for (const char* name : names) {
        if (json.back() != '{') json += ',';
        json += '"';
        json += name;
        json += "\":";
        WriteNumber(*from, json);
        ++from;
    }
    json += '}';
}

static Color ColorFromText(const Json& json) {
    const std::string text = json.get<std::string>();
    const bool hasAlpha = text.size() == 9;
    const bool isColor = (text.size() == 7 || hasAlpha) && text[0] == '#' &&
                         text.find_first_not_of("0123456789abcdefABCDEF", 1) == std::string::npos;
    if (!isColor) ThrowExpected("a colour as #rrggbb or #rrggbbaa", json);
    const auto part = [&](size_t i) { return float(std::stoi(text.substr(1 + i * 2, 2), nullptr, 16)) / 255; };
    return {part(0), part(1), part(2), hasAlpha ? part(3) : 1};
}

Color ReadColor(const Json& json) {
    if (json.is_string()) return ColorFromText(json);
    if (json.is_object()) { // as records write it
        const Color usual;
        return {json.value("r", usual.r), json.value("g", usual.g), json.value("b", usual.b), json.value("a", usual.a)};
    }
    if (!json.is_array() || json.size() < 3) ThrowExpected("a colour", json);
    const float alpha = json.size() > 3 ? json[3].get<float>() : 1;
    return {json[0].get<float>(), json[1].get<float>(), json[2].get<float>(), alpha};
}
}
