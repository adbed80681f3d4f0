#pragma once
#include "yaml.h"

#include <nlohmann/json.hpp>

// A table of texts, "en.yaml" and so on: keys may be nested, "Menu: {Back: ...}" is "Menu.Back". Whatever another
// language has, English must have too; what it lacks, it takes from there.
Json ReadTexts(const std::string& path, Faults& faults);
