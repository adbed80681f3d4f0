#pragma once
#include "core/profile/game_data.h"

// How many packages the page has, with those that its bosses will leave. The statistics call them portals.
inline int& PackagesOfPage() {
    return GameData::FindInstance()->heroStats[StatsNames::OnPagePlacedPortals];
}
