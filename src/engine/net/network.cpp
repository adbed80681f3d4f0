#include "engine/net/network.h"

void Network::Deliver() {}
void Network::Stop() {}
