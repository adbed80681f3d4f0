/*
 * Converts numbers, times and vectors to text, reads vectors back, and splits or replaces text.
 * StringToVector3 cuts its text with Split and hands each part to ParseFloat, which throws
 * GameError for anything but a number. Numbers go through std::to_chars and std::from_chars, which
 * ignore the locale, so the decimal mark is a point.
 */
#include "common/texts.h"

#include "engine/log.h"
#include "engine/objects/ref.h"

#include <charconv>

namespace {
// Blanks around the number don't matter.
float ParseFloat(std::string_view text) {
    size_t first = text.find_first_not_of(' '), last = text.find_last_not_of(' ');
    // Text of blanks alone becomes an empty number, which from_chars refuses.
    std::string_view number = first == std::string_view::npos ? "" : text.substr(first, last - first + 1);
    float value = 0;
    auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
    // Reading must also end at the last character, or "1.5x" would pass as 1.5.
    if (error != std::errc() || end != number.data() + number.size())
        throw GameError(Join("\"", text, "\" is no number"));
    return value;
}
}

std::vector<std::string> CommonTools::Split(std::string_view text, char mark) {
    // One part is there from the start, so back() is valid and empty text gives one empty part.
    std::vector<std::string> parts{""};
    for (char c : text) {
        if (c == mark)
            parts.emplace_back();
        else
            parts.back() += c;
    }
    return parts;
}

void CommonTools::ReplaceAll(std::string& text, std::string_view what, std::string_view with) {
    // The search goes on behind the inserted text, so replacing "a" with "aa" comes to an end.
    for (size_t at = 0; (at = text.find(what, at)) != std::string::npos; at += with.size())
        text.replace(at, what.size(), with);
}

// Returns a time such as "12:05" or, with tenths of seconds, "12:05.7".
std::string CommonTools::GetTimeStringFromFloat(float timeSeconds, bool withDeciSecs) {
    // Minutes don't roll over into hours, and fractions are cut off, not rounded: 3725.78 gives
    // "62:05", or "62:05.7" with tenths.
    int minutes = int(std::floor(timeSeconds / 60));
    float rest = timeSeconds - float(minutes * 60);
    float seconds = std::floor(rest);
    std::string text = Join(minutes, seconds < 10 ? ":0" : ":", int(seconds));
    return withDeciSecs ? Join(text, '.', int((rest - seconds) * 10)) : text;
}

// `digits` counts significant digits, not decimals: with 7, 12345678 becomes "1.234568E+07".
std::string CommonTools::NumberText(double value, int digits) {
    char text[32];
    char* end = std::to_chars(text, std::end(text), value, std::chars_format::general, digits).ptr;
    std::replace(text, end, 'e', 'E');
    return {text, end};
}

std::string CommonTools::ToStringCultureInvariant(Vec3 vector) {
    return Join('(', NumberText(vector.x), ", ", NumberText(vector.y), ", ", NumberText(vector.z), ')');
}

// Also reads the form with decimal commas, "(1,5, -2,0, 0,25)". Throws when the text is no vector.
Vec3 CommonTools::StringToVector3(std::string_view text) {
    if (text.size() < 2) throw GameError(Join("\"", text, "\" is no vector"));
    std::vector<std::string> parts = Split(text.substr(1, text.size() - 2), ',');
    // Three decimal commas and two separators make six parts, so each number needs its decimals:
    // "(1, 2,5, 0)" gives four parts and throws.
    const bool hasDecimalCommas = parts.size() == 6; // as in "(1,5, 2,0, 0,0)"
    if (hasDecimalCommas) parts = {parts[0] + '.' + parts[1], parts[2] + '.' + parts[3], parts[4] + '.' + parts[5]};
    if (parts.size() != 3) throw GameError(Join("\"", text, "\" is no vector"));
    return {ParseFloat(parts[0]), ParseFloat(parts[1]), ParseFloat(parts[2])};
}

Vec2 CommonTools::ParseVector2(std::string_view x, std::string_view y) {
    return {ParseFloat(x), ParseFloat(y)};
}
