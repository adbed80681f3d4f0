#pragma once

class SceneObject;

// Shows `top` and all below it as pencil on paper. Pictures from folders that have no sketches stay in ink.
void DrawInPencil(const SceneObject& top);
