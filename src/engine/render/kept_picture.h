#pragma once

// A window shows its last picture for longer when the next ones aren't worth seeing yet.
namespace Renderer {
void KeepPicture(int frames); // draws none of the next ones
// For whatever opens or is entered: some of its texts, buttons and places are only right once it has been updated, so
// it is seen from its second frame on.
inline void SkipFirstPicture() {
    KeepPicture(1);
}
bool IsPictureWhole(); // false while the last one is held back, because something in it is still being read
}
