#pragma once

// A window shows its last picture for longer when the next ones aren't worth seeing yet.
namespace Renderer {
void KeepPicture(int frames); // draws none of the next ones
bool IsPictureWhole();        // false while the last one is held back, because something in it is still being read
}
