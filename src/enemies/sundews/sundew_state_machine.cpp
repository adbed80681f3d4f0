#include "enemies/sundews/sundew_state_machine.h"

void SundewStateMachine::AttackRoots(const SceneObject& roots) {
    const Ref<SceneObject> head = roots.Parent() ? roots.Parent()->FindChild("Head_01") : nullptr;
    if (const Ref<SundewStateMachine> sundew = head ? head->GetComponent<SundewStateMachine>() : nullptr)
        sundew->rootsRecentlyAttacked = true;
}
COMPONENT(SundewStateMachine)
