#pragma once

// Advances all animators. Called by the frame loop.
namespace Animators {
void Advance();
void ShowNew(); // poses animators created after Advance, so that none is drawn unposed
}
