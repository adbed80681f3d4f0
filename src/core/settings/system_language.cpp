#include "core/settings/system_language.h"

#include "engine/data/texts.h"

#include <algorithm>

// Returns the code of the texts for a system's language, English if there are none. The partner has his own Asian ones.
std::string LanguageCode(std::string_view language, std::string_view country, bool isPartnerEdition) {
    if (language == "zh") {
        if (!isPartnerEdition) return "zh-CHS";
        const bool isTraditional = country == "TW" || country == "HK" || country == "MO";
        return isTraditional ? "zh-CHT-Velmoro" : "zh-CHS-Velmoro";
    }
    const bool hasPartnerTexts = language == "ko" || language == "ja";
    if (isPartnerEdition && hasPartnerTexts) return std::string(language) + "-Velmoro";
    constexpr std::string_view kTranslated[] = {"pl", "fr", "de", "es", "ru", "pt", "ko", "ja"};
    return std::ranges::count(kTranslated, language) ? std::string(language) : "en";
}

std::string SystemLanguageCode(bool isPartnerEdition) {
    const std::string system = Texts::SystemLanguage(); // such as "zh-TW", or only "zh"
    const size_t dash = system.find('-');
    const std::string language = system.substr(0, dash);
    const std::string country = dash == system.npos ? "" : system.substr(dash + 1);
    return LanguageCode(language, country, isPartnerEdition);
}
