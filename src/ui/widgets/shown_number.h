#pragma once
#include <string>

// Return a number as the player's language writes it: "1.5" or "1,5". What is stored, sent or read by tags in a text
// has CommonTools::NumberText.
std::string ShownNumber(double value);
std::string ShownTenths(int tenths);      // 15 is "1.5", and 20 is "2.0"
std::string ShownPercent(double percent); // at most one decimal, without the sign
