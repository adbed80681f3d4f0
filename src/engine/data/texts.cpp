/*
 * Looks up texts in one table for the whole program, which is filled at the first lookup after the
 * start, a change of language or Clear. A key without a text gets an entry of its own, so that Get
 * can return a reference for it too. Such references last until the language changes or the table
 * is cleared. Finding the system's language is separate and leaves the table alone.
 */
#include "engine/data/texts.h"

#include "engine/data/bundle.h"
#include "engine/log.h"

#include <SDL_locale.h>
#include <nlohmann/json.hpp>

namespace {
struct Table {
    std::string language = "en";
    bool isRead = false;
    std::unordered_map<std::string, std::string> texts;
    std::unordered_map<std::string, std::string> missing; // what was returned for them stays valid
    Event<> changed;
};

Table& TableNow() {
    static Table table;
    return table;
}

// Returns null for an unknown key. The texts of a language are read when the first of them is asked for.
const std::string* FindText(std::string_view key) {
    Table& table = TableNow();
    if (!table.isRead) {
        // Set before the reading, so that a language without entries is tried once and not at
        // every lookup.
        table.isRead = true;
        if (std::optional<Json> entries = Bundles::ReadJson("texts", table.language))
            table.texts = entries->get<std::unordered_map<std::string, std::string>>();
    }
    const auto found = table.texts.find(std::string(key));
    return found == table.texts.end() ? nullptr : &found->second;
}
}

const std::string& Texts::Get(std::string_view key) {
    if (const std::string* text = FindText(key)) return *text;
    // An existing entry is left as it is, so only the first request logs. "menu.play" comes back
    // as "[menu.play]", and later inserts don't move it.
    auto [entry, isNew] = TableNow().missing.emplace(key, Join('[', key, ']'));
    if (isNew) LogWarning("There is no text for '", key, "' in the language '", Language(), "'");
    return entry->second;
}

bool Texts::Has(std::string_view key) {
    return FindText(key) != nullptr;
}

const std::string& Texts::Language() {
    return TableNow().language;
}

bool Texts::SetLanguage(std::string_view code) {
    Table& table = TableNow();
    if (code == table.language) return true;
    if (!Bundles::Has("texts", code)) {
        LogWarning("There are no texts in the language '", code, "'");
        return false;
    }
    table.language = code;
    table.isRead = false;
    table.texts.clear();
    table.missing.clear();
    // Called last, so that listeners who look up their texts again already get the new language.
    table.changed.Call();
    return true;
}

std::vector<std::string> Texts::Languages() {
    return Bundles::Names("texts");
}

Event<>& Texts::WhenLanguageChanged() {
    return TableNow().changed;
}

// Returns the language of the settings that overrule LANG, the only one for which SDL looks.
static std::optional<std::string> LanguageThatOverrulesLang() {
    // LC_ALL outranks LC_MESSAGES, so it is asked first, and an empty variable counts as unset.
    // "pl_PL.UTF-8" becomes "pl-PL", the form that SystemLanguage also builds from SDL's answer.
    for (const char* name : {"LC_ALL", "LC_MESSAGES"}) {
        const char* set = std::getenv(name);
        if (!set || !*set) continue;
        std::string code(set, std::strcspn(set, ".@")); // "de_DE.UTF-8" is "de_DE" with more
        std::ranges::replace(code, '_', '-');
        return code;
    }
    return {};
}

std::string Texts::SystemLanguage() {
    if (const std::optional<std::string> code = LanguageThatOverrulesLang()) return *code;
    SDL_Locale* preferred = SDL_GetPreferredLocales();
    std::string code;
    if (preferred && preferred->language) code = preferred->language;
    // `preferred` may be null here, but not when `code` has text, so that test must come first.
    if (!code.empty() && preferred->country) code += Join('-', preferred->country);
    SDL_free(preferred);
    return code;
}

std::string Texts::InSystemLanguage(std::string english, std::string german) {
    return SystemLanguage().starts_with("de") ? german : english;
}

void Texts::Clear() {
    // This also sets the language back to "en".
    TableNow() = {};
}
