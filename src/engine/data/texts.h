#pragma once
#include "engine/objects/event.h"

// The texts of the game by key, in the language that is chosen. Tables are content entries of kind "texts", named by
// their language's code ("en", "pl", "zh-CHS").
class Texts {
public:
    // A missing key is logged once and returned in brackets, so that it stands out on the screen.
    static const std::string& Get(std::string_view key);
    static bool Has(std::string_view key);

    static const std::string& Language();
    static bool SetLanguage(std::string_view code); // false, and nothing changes, when there is no such table
    static std::vector<std::string> Languages();
    static Event<>& WhenLanguageChanged();
    static std::string SystemLanguage(); // the system's language: "de", "zh-TW"; "" when unknown
    static std::string InSystemLanguage(std::string english, std::string german); // for what is said before any table

    static void Clear(); // for the engine: the tables are reloaded at the next lookup
};
