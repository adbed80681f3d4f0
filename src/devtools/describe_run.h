#pragma once
#include <string>

// What a player would notice of the run, a line for each thing: page, map, hero, and every room with its enemies. A run
// that is stored and continued must read the same as before.
std::string DescribeRun();
