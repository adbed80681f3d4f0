#pragma once

namespace Physics {
void Start();
void Stop();
void Step(float seconds);
}
