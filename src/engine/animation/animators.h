#pragma once

// Moves all animators on; for the frame loop.
namespace Animators {
void Advance();
void ShowNew(); // poses those that came after that, so that nothing is drawn without its pose
}
