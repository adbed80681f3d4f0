#pragma once

namespace Network {
void Deliver();
void Stop();
}
