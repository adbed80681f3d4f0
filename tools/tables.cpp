#include "tables.h"

#include <filesystem>
#include <nlohmann/json.hpp>

namespace {
void Collect(const Yaml& table, const std::string& before, Json& texts, const Json* english, Faults& faults) {
    table.Expect(Yaml::Kind::Map);
    for (size_t i = 0; i < table.keys.size(); ++i)
        faults.Try([&] {
            const std::string key = before + table.keys[i];
            const Yaml& value = table.items[i];
            if (value.kind == Yaml::Kind::Map) return Collect(value, key + ".", texts, english, faults);
            if (texts.contains(key))
                Fail(value.place, "the text '", key, "' stands here a second time: remove one of them");
            if (english && !english->contains(key))
                Fail(value.place, "English lacks the text '", key, "': write it into en.yaml, or remove it here");
            texts[key] = value.Text();
        });
}
}

Json ReadTexts(const std::string& path, Faults& faults) {
    const std::filesystem::path english = std::filesystem::path(path).replace_filename("en.yaml");
    const bool isEnglish = path == english;
    const Json known = isEnglish ? Json() : ReadTexts(english, faults);
    Json texts = Json::object();
    for (const Yaml& table : Yaml::Read(path)) Collect(table, "", texts, isEnglish ? nullptr : &known, faults);
    for (const auto& [key, text] : known.items())
        if (!texts.contains(key)) texts[key] = text;
    return texts;
}
