#pragma once
#include <string>
#include <string_view>

// The code of the texts for a language and country as the system names them ("zh", "TW"). The partner's edition has
// Asian texts of its own.
std::string LanguageCode(std::string_view language, std::string_view country, bool isPartnerEdition);
std::string SystemLanguageCode(bool isPartnerEdition);
