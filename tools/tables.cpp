/*
 * Gathers texts in every language and checks names over many YAML files. ReadTexts walks nested
 * maps down to single texts, and collects a table for each language under dotted keys.
 * ReadAdditions and RefuseNamesGivenTwice need no more than the headings of the files. Whatever
 * may stand only once is remembered with its first place, so that a complaint about a second one
 * can point to both.
 */
#include "tables.h"

#include "item_rows.h"
#include "library.h"

#include <nlohmann/json.hpp>

namespace {
constexpr const char* kEnglish = "en";

struct TextTables {
    Faults& faults;
    std::vector<std::string> languages;
    Json tables = Json::object();
    std::map<std::string, Place> places; // by key

    // In `entry`, a language gives the text of `key`; any other name begins longer keys.
    void Collect(const std::string& key, const Yaml& entry) {
        if (entry.kind != Yaml::Kind::Map)
            Fail(entry.place, "expected the languages of '", key, "', such as {en: Back, de: Zurück}, found ",
                 entry.Describe(), ". Between braces a text with a comma needs quotes");
        // One entry can be a text and the beginning of longer keys at once: under `menu`, {en:
        // Menu, hint: {en: Choose}} gives both `menu` and `menu.hint`.
        bool isText = false;
        for (size_t i = 0; i < entry.keys.size(); ++i)
            if (std::ranges::find(languages, entry.keys[i]) != languages.end())
                isText = true;
            else
                faults.Try([&] { Collect(key.empty() ? entry.keys[i] : key + "." + entry.keys[i], entry.items[i]); });
        if (isText) Add(key, entry);
    }

    void Add(const std::string& key, const Yaml& entry) {
        // A failed emplace keeps the older entry, so `first` is where the key stood before.
        if (auto [first, isNew] = places.emplace(key, entry.place); !isNew)
            Fail(entry.place, "there is another text '", key, "' in ", *first->second.file, ":", first->second.line,
                 ": remove one of them");
        const Yaml* english = entry.Find(kEnglish);
        if (!english) Fail(entry.place, "the text '", key, "' has no English: add 'en: ...'");
        // A language without a text of its own gets the English one: {en: Back} fills `de` with
        // Back, too.
        for (const std::string& language : languages) {
            const Yaml* own = entry.Find(language);
            std::string text = (own ? own : english)->Text();
            // The search starts anew each time and still ends, as the new mark contains no
            // straight one.
            for (size_t at; (at = text.find('\'')) != std::string::npos;) text.replace(at, 1, "’");
            tables[language][key] = text;
        }
    }
};
}

Json ReadTexts(const std::string& languagesPath, const std::vector<std::string>& paths, Faults& faults) {
    TextTables texts{faults};
    // The languages must be known before the first Collect, which tells by them a text from a part
    // of a key.
    texts.languages = Yaml::Read(languagesPath).at(0).Expect(Yaml::Kind::List).ToJson();
    for (const std::string& path : paths) {
        if (std::ranges::count(ReadHeadings(path), "texts", &Heading::kind) == 0) continue;
        for (const Yaml& document : ReadDocuments(path))
            if (const Yaml* table = document.Find("texts"))
                faults.Try([&] {
                    document.ExpectKeys({"texts"});
                    texts.Collect("", *table);
                });
    }
    return texts.tables;
}

Json ReadAdditions(const std::vector<std::string>& paths) {
    Json additions = Json::array();
    // Gives pairs such as [path, name], in the order of the paths. A name that is added to twice
    // appears twice.
    for (const std::string& path : paths)
        for (const Heading& heading : ReadHeadings(path))
            if (heading.kind == "addTo") additions.push_back({path, heading.name});
    return additions;
}

void RefuseNamesGivenTwice(const std::vector<std::string>& paths, Faults& faults) {
    std::map<std::pair<std::string, std::string>, Place> places; // by kind and name
    for (const std::string& path : paths)
        for (const Heading& heading : ReadHeadings(path)) {
            const bool isShared = heading.kind == "addTo" || heading.kind == "texts"; // these stand in many files
            if (isShared) continue;
            const Place place{std::make_shared<const std::string>(path), heading.line};
            // Kind and name count together, so two things of different kinds may share a name. A
            // third namesake is also reported against the first.
            const auto [first, isNew] = places.try_emplace({heading.kind, heading.name}, place);
            if (isNew) continue;
            faults.Try([&] {
                Fail(place, "there is another ", heading.kind, " '", heading.name, "' in ", *first->second.file, ":",
                     first->second.line, ": rename one of them");
            });
        }
}
