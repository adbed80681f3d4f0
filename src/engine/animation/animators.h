#pragma once

// Moves all animators on; for the frame loop.
namespace Animators {
void Advance();
}
