/*
 * Finds the code of the texts to show: SystemLanguageCode asks SDL for the preferred language, and
 * LanguageCode maps it, with English for what has no translation.
 */
#include "core/system_language.h"

#include <SDL.h>

#include <algorithm>
#include <memory>

std::string LanguageCode(std::string_view language, std::string_view country, bool isPartnerEdition) {
    if (language == "zh") {
        bool isTraditional = country == "TW" || country == "HK" || country == "MO";
        // The country counts only in the partner's edition: "zh" with "TW" gives zh-CHT-Velmoro
        // there, but zh-CHS here.
        if (!isPartnerEdition) return "zh-CHS";
        return isTraditional ? "zh-CHT-Velmoro" : "zh-CHS-Velmoro";
    }
    if (isPartnerEdition && (language == "ko" || language == "ja")) return std::string(language) + "-Velmoro";
    constexpr std::string_view kTranslated[] = {"pl", "fr", "de", "es", "ru", "pt", "ko", "ja"};
    return std::ranges::count(kTranslated, language) ? std::string(language) : "en";
}

std::string SystemLanguageCode(bool isPartnerEdition) {
    // SDL hands over the list, so it is freed on every return. Only its first entry, the most
    // preferred, is used.
    std::unique_ptr<SDL_Locale, decltype(&SDL_free)> locales(SDL_GetPreferredLocales(), SDL_free);
    if (!locales || !locales->language) return "en";
    return LanguageCode(locales->language, locales->country ? locales->country : "", isPartnerEdition);
}
