#pragma once
#include "engine/data/fields.h"

// Reads a part of a stored run. An older version may have known fewer skills, enemies or blueprints, and stored shorter
// lists: their missing ends stay as `initial` has them.
Json ReadRecord(std::string_view text, std::string_view initial);
