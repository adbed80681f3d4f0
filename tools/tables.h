#pragma once
#include "yaml.h"

#include <nlohmann/json.hpp>

// Gathers the `texts:` documents of the files into one table for each language of the list in `languagesPath`. Keys may
// be nested: "Menu: {Back: {en: Back}}" is "Menu.Back". Every text needs English, which also stands in for a missing
// translation.
Json ReadTexts(const std::string& languagesPath, const std::vector<std::string>& paths, Faults& faults);

// Returns [file, target] for each `addTo:` document. All files pass here, so it also refuses names that are given
// twice.
Json ReadAdditions(const std::vector<std::string>& paths, Faults& faults);
