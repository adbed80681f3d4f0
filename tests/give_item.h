#pragma once
#include "common/prefab_reference.h"
#include "core/run/session_data.h"
#include "npcs/interactable_item.h"

// The first hero picks up an item of that template.
inline Ref<SceneObject> GiveItem(const char* name) {
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    const Ref<SceneObject> item = InteractableItem::CreateItem(PrefabReference::GetPrefab(name), hero, true);
    InteractableItem::PickUpItem(item, hero, -1, false);
    return item;
}
