#include "common/odds.h"

#include <numeric>

int GameplayTools::ChooseFromOddsTable(const std::vector<int>& odds) {
    const int sum = std::accumulate(odds.begin(), odds.end(), 0);
    if (sum <= 0) return -1;
    int left = Random(0, sum);
    for (size_t i = 0; i < odds.size(); ++i)
        if ((left -= odds[i]) < 0) return int(i);
    return -1;
}
