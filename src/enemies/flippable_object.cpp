/*
 * Mirrors an enemy by negating its x scale along with facingRight.
 */
#include "enemies/flippable_object.h"

void FlippableObject::Flip() {
    facingRight = !facingRight;
    Vec3 scale = Object().LocalScale();
    Object().SetLocalScale({-scale.x, scale.y, scale.z});
}
COMPONENT(FlippableObject)
