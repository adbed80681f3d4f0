#include "bosses/paired_boss.h"

COMPONENT(PairedBoss)
