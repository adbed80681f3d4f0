#include "engine/input/input.h"

void Input::Start() {}
void Input::Stop() {}
void Input::BeginFrame() {}
