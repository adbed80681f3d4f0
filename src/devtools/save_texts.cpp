/*
 * Takes values out of stored texts of two kinds: those between a tag and its closing twin, and
 * lists of items parted by semicolons. The functions keep no state, and blank or missing parts are
 * dropped or give an empty string.
 */
#include "common/texts.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"

namespace {
// The letters are compared as unsigned char because `std::tolower` is undefined for negative
// values.
size_t FindAnyCase(std::string_view text, std::string_view wanted) {
    auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    auto found = std::search(text.begin(), text.end(), wanted.begin(), wanted.end(), isSame);
    return found == text.end() ? std::string_view::npos : size_t(found - text.begin());
}
}

// Returns "17" for "ID17/ID", and "" when the tag is missing. The tag's case doesn't matter.
std::string DeveloperTools::ExtractValueFromTags(std::string_view origin, std::string_view tag) {
    // In "ID17/ID" the tag starts at 0 and its end at 4, so two letters are taken from position 2.
    size_t start = FindAnyCase(origin, tag), end = FindAnyCase(origin, Join('/', tag));
    // The last check catches a closing tag that comes first: "/ID5ID" has its start at 1 and its
    // end at 0.
    if (start == std::string_view::npos || end == std::string_view::npos || end < start + tag.size()) {
        Log("There is no value between ", tag, " and /", tag, " in a stored text");
        return "";
    }
    return std::string(origin.substr(start + tag.size(), end - start - tag.size()));
}

std::vector<std::string> DeveloperTools::JsonGetListValues(std::string_view listJson) {
    std::vector<std::string> items = CommonTools::Split(listJson, ';');
    std::erase_if(items, [](const std::string& item) { return item.find_first_not_of(" \t\r\n") == item.npos; });
    return items;
}

// Returns "30" for the key "hp" in "hpMax:30;". The last item that begins with the key counts.
std::string DeveloperTools::GetValueString(std::string_view json, std::string_view key) {
    std::string value;
    for (const std::string& item : CommonTools::Split(json, ';'))
        if (item.starts_with(key)) value = CommonTools::Split(item, ':').at(1);
    return value;
}
