#include "engine/audio/sound.h"

void Sound::Start(bool) {}
void Sound::Stop() {}
void Sound::Update() {}
