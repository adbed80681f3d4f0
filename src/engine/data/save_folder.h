#pragma once
#include <string>

// Where programs keep the files of this user.
std::string UserDataFolder();

// Keeps the folder for this program until it ends, even by a crash. Returns false while another program has it.
bool LockFolder(const std::string& folder);
