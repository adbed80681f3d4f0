#include "core/settings/system_language.h"

#include "engine/data/texts.h"

#include <algorithm>

std::string LanguageCode(std::string_view language, std::string_view country, bool isPartnerEdition) {
    if (language == "zh") {
        bool isTraditional = country == "TW" || country == "HK" || country == "MO";
        if (!isPartnerEdition) return "zh-CHS";
        return isTraditional ? "zh-CHT-Velmoro" : "zh-CHS-Velmoro";
    }
    if (isPartnerEdition && (language == "ko" || language == "ja")) return std::string(language) + "-Velmoro";
    constexpr std::string_view kTranslated[] = {"pl", "fr", "de", "es", "ru", "pt", "ko", "ja"};
    return std::ranges::count(kTranslated, language) ? std::string(language) : "en";
}

std::string SystemLanguageCode(bool isPartnerEdition) {
    const std::string system = Texts::SystemLanguage();
    const size_t dash = std::min(system.find('-'), system.size());
    return LanguageCode(std::string_view(system).substr(0, dash),
                        dash < system.size() ? std::string_view(system).substr(dash + 1) : "", isPartnerEdition);
}
