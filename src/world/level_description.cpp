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
        return fields_[next_++];
    }
    template <class T> T Next() {
        const std::string& field = NextText();
        T value{};
        if constexpr (NamedEnum<T>) {
            if (Parse(field, value)) return value;
            throw GameError(Join("there is no ", NamesOf(value).name, " \"", field, "\""));
        } else {
            const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), value);
            if (error == std::errc() && end == field.data() + field.size()) return value;
            throw GameError(Join("\"", field, "\" is no number"));
        }
    }
    Vec2 NextPoint() { return {Next<float>(), Next<float>()}; }

private:
    std::vector<std::string> fields_;
    size_t next_ = 0;
};

LevelDescription ParseLevelDescription(std::string_view text) {
    CatalogueLine line(text);
    LevelDescription room;
    room.name = line.NextText();
    room.center = line.NextPoint();
    room.size = line.NextPoint();
    room.numPackages = line.Next<int>();
    room.hasWarningSign = line.Next<int>();
    room.secretsAvailable = line.Next<LevelDescription::SecretsAvailable>();
    for (int entrances = line.Next<int>(); entrances > 0; --entrances) {
        room.entrancesDirections.push_back(line.Next<Direction>());
        room.entrancesPositions.push_back(line.NextPoint());
    }
    for (int bosses = line.Next<int>(); bosses > 0; --bosses) room.bosses.push_back(line.Next<DamageSource>());
    return room;
}
}

Vec2 LevelDescription::RoundedSize() const {
    return {float(Round(size.x / LevelSegmentSize.x)), float(Round(size.y / LevelSegmentSize.y))};
}

std::vector<LevelDescription> ParseLevelDescriptions(std::string_view catalogue) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    if (catalogue.starts_with(kByteOrderMark)) catalogue.remove_prefix(kByteOrderMark.size());

    std::vector<LevelDescription> rooms;
    for (int number = 1; !catalogue.empty(); ++number) {
        const std::string_view line = catalogue.substr(0, catalogue.find_first_of("\r\n"));
        catalogue.remove_prefix(line.size());
        if (!catalogue.empty()) catalogue.remove_prefix(catalogue.starts_with("\r\n") ? 2 : 1);
        try {
            rooms.push_back(ParseLevelDescription(line));
        } catch (const GameError& error) {
            LogError("Line ", number, " of the room catalogue is left out: ", error.what());
        }
    }
    return rooms;
}
