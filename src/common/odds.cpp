#include "common/odds.h"

#include <numeric>

// Returns the place of an entry, the more often the higher its number is, or -1 when all are 0.
int GameplayTools::ChooseFromOddsTable(const std::vector<int>& odds) {
    const int sum = std::accumulate(odds.begin(), odds.end(), 0);
    if (sum <= 0) return -1;
    int rest = Random(0, sum);
    for (size_t i = 0; i < odds.size(); ++i) {
        if (rest < odds[i]) return int(i);
        rest -= odds[i];
    }
    return -1;
}
