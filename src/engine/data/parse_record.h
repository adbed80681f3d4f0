#pragma once
#include <nlohmann/json_fwd.hpp>

#include <string_view>

// Reads a text that may come from another device or a damaged file. Throws when it is no JSON, and when it nests deeper
// than any record: whatever walks through the values calls itself for each level.
nlohmann::json ParseRecord(std::string_view text);
