#include "world/level_description.h"

#include "common/texts.h"
#include "engine/log.h"

#include <charconv>

namespace {
// Hands out the fields of one line of the catalogue, from left to right. A missing or unreadable one throws.
class CatalogueLine {
public:
    explicit CatalogueLine(std::string_view line) : fields_(CommonTools::Split(line, '*')) {}

    const std::string& NextText() {
        if (next_ == fields_.size()) throw GameError("it has too few fields");
        const std::string& field = fields_[next_];
        ++next_;
        return field;
    }
    template <class Number> Number NextNumber() {
        const std::string& field = NextText();
        const char* const end = field.data() + field.size();
        Number value{};
        const auto [readTo, error] = std::from_chars(field.data(), end, value);
        const bool isNumber = error == std::errc() && readTo == end;
        if (!isNumber) throw GameError(Join("\"", field, "\" is no number"));
        return value;
    }
    template <NamedEnum Enum> Enum NextName() {
        const std::string& field = NextText();
        Enum value{};
        if (!Parse(field, value)) throw GameError(Join("there is no ", NamesOf(value).name, " \"", field, "\""));
        return value;
    }
    Vec2 NextPoint() {
        const float x = NextNumber<float>();
        const float y = NextNumber<float>();
        return {x, y};
    }

private:
    std::vector<std::string> fields_;
    size_t next_ = 0;
};

// A line of the catalogue is one room, as the content builder has written it.
LevelDescription ParseLevelDescription(std::string_view text) {
    CatalogueLine line(text);
    LevelDescription room;
    room.name = line.NextText();
    room.center = line.NextPoint();
    room.size = line.NextPoint();
    room.numPackages = line.NextNumber<int>();
    room.hasWarningSign = line.NextNumber<int>();
    room.secretsAvailable = line.NextName<LevelDescription::SecretsAvailable>();

    const int entrances = line.NextNumber<int>();
    for (int i = 0; i < entrances; ++i) {
        room.entrancesDirections.push_back(line.NextName<Direction>());
        room.entrancesPositions.push_back(line.NextPoint());
    }
    const int bosses = line.NextNumber<int>();
    for (int i = 0; i < bosses; ++i) room.bosses.push_back(line.NextName<DamageSource>());
    return room;
}

// Takes the first line off the text, with its end as any system writes it.
std::string_view TakeLine(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    text.remove_prefix(line.size());
    if (text.starts_with("\r\n"))
        text.remove_prefix(2);
    else if (!text.empty())
        text.remove_prefix(1);
    return line;
}
}

Vec2 LevelDescription::RoundedSize() const {
    return {float(Round(size.x / LevelSegmentSize.x)), float(Round(size.y / LevelSegmentSize.y))};
}

// Reads the catalogue of all rooms. The game can do without a room whose line is broken.
std::vector<LevelDescription> ParseLevelDescriptions(std::string_view catalogue) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    if (catalogue.starts_with(kByteOrderMark)) catalogue.remove_prefix(kByteOrderMark.size());

    std::vector<LevelDescription> rooms;
    for (int number = 1; !catalogue.empty(); ++number) {
        const std::string_view line = TakeLine(catalogue);
        try {
            rooms.push_back(ParseLevelDescription(line));
        } catch (const GameError& error) {
            LogError("Line ", number, " of the room catalogue is left out: ", error.what());
        }
    }
    return rooms;
}
