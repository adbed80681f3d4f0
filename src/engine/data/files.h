#pragma once
#include <optional>
#include <string>
#include <string_view>

std::optional<std::string> ReadFile(const std::string& path);
// Writes beside the old file, flushes and renames, so that whatever happens one whole file is there. The old one can be
// kept under another name. When it fails, errno tells why.
bool WriteFile(const std::string& path, std::string_view bytes, const std::string& keepOldAs = "");

namespace folders {
// The content and the player's own files; set once at the start. Both end without a slash.
const std::string& Content();
const std::string& Saves();
void Set(std::string content, std::string saves);
}
