#pragma once

namespace Input {
void Start();
void Stop();
void BeginFrame();
}
