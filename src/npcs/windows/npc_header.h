#pragma once
#include "common/types/npc_type.h"
#include "engine/objects/component.h"

// What a window shows when it pays a challenge of that person.
struct NpcHeader {
    NPCType npc = NPCType::None;
    Ref<SceneObject> headerObject;
    FIELDS(npc, headerObject)
};

// Shows that person's header and hides the others. Several people may share one.
inline void ShowHeaderOf(const std::vector<NpcHeader>& headers, NPCType npc) {
    for (const NpcHeader& header : headers) header.headerObject->SetActive(false);
    for (const NpcHeader& header : headers)
        if (header.npc == npc) header.headerObject->SetActive(true);
}
