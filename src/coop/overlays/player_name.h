#pragma once
#include <string>

// What labels call the player of that hero: the name that he chose, or "Player 2" as long as there is none.
std::string PlayerName(int playerIndex);
