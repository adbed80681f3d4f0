#pragma once
#include <optional>
#include <string>
#include <string_view>

std::optional<std::string> ReadFile(const std::string& path); // none also when the disk fails on the way
bool IsMissing(const std::string& path);                      // false for a file that is there, but can't be read
// Writes a temporary file, flushes and renames it, so that a complete file exists at all times. The old file is kept as
// `keepOldAs`, if given. On failure errno says why.
bool WriteFile(const std::string& path, std::string_view bytes, const std::string& keepOldAs = "");

namespace folders {
// The content and the player's own files; set once at the start. Both end without a slash.
const std::string& Content();
const std::string& Saves();
void Set(std::string content, std::string saves);
}
