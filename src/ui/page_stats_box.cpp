/*
 * Only declares the box as a component; its one method is inline in the header.
 */
#include "ui/page_stats_box.h"

COMPONENT(PageStatsBox)
