#pragma once

namespace Sound {
void Start(bool device);
void Stop();
void Update();
}
