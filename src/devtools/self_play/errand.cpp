#include "devtools/self_play/errand.h"

#include "engine/time.h"

void Bot::NoteProgress() {
    lastProgress = Time::Now();
}

std::vector<Errand::Kind>& Errand::Kinds() {
    static std::vector<Kind> kinds;
    return kinds;
}
