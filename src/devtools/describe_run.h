#pragma once
#include <string>

struct Level;

// What a player would notice of the run, a line for each thing: page, map, hero, and every room with its enemies. A run
// that is stored and continued must read the same as before.
std::string DescribeRun();

// What two players of an online run must agree on, a line for each thing: the bosses that are left, gold and heroes,
// and a room that they have left with its variants, enemies and opened offers.
std::string DescribeTeam();
std::string DescribeRoomLeft(const Level& room);
