#pragma once
#include <string>
#include <string_view>

// Small settings of this machine, kept apart from the player's progress. Changes reach the disk with Save.
namespace Preferences {
int GetInt(std::string_view key, int otherwise = 0);
float GetFloat(std::string_view key, float otherwise = 0);
std::string GetText(std::string_view key, std::string_view otherwise);
void SetInt(std::string_view key, int value);
void SetFloat(std::string_view key, float value);
void SetText(std::string_view key, std::string_view value);
bool Has(std::string_view key);
void Remove(std::string_view key);
bool Save();             // false, with a log line, when the disk refuses
void SaveInBackground(); // for use during play, where Save would cause a hitch

// For the engine. A damaged file is set aside, and the defaults hold. They also hold as long as the disk can't read the
// file, which then stays as it is: nothing is saved until the next start.
void Load();
bool AreUnread();
}
