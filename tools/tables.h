#pragma once
#include "yaml.h"

#include <nlohmann/json.hpp>

// Gathers the `texts:` documents of the files into one table for each language of the list in `languagesPath`. Keys may
// be nested: "Menu: {Back: {en: Back}}" is "Menu.Back". Every text needs English, which also stands in for a missing
// translation.
Json ReadTexts(const std::string& languagesPath, const std::vector<std::string>& paths, Faults& faults);

// Returns [file, target] for each `addTo:` document.
Json ReadAdditions(const std::vector<std::string>& paths);

// No two documents of a kind may have the same name, in whatever files they stand.
void RefuseNamesGivenTwice(const std::vector<std::string>& paths, Faults& faults);
