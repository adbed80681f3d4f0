#pragma once
#include <string>
#include <string_view>

// Returns the code of the text table for a system language and country ("zh", "TW"). The partner's edition has its own
// Asian tables.
std::string LanguageCode(std::string_view language, std::string_view country, bool isPartnerEdition);
std::string SystemLanguageCode(bool isPartnerEdition);
