#include "ui/widgets/portrait.h"

#include "common/prefab_reference.h"
#include "common/types/damage_info.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(Portrait)

Ref<SceneObject> Portrait::Find(DamageSource source, int worldIndex) {
    Ref<SceneObject> found;
    for (const Ref<SceneObject>& entry : PrefabReference::GetPrefab("Portraits")->Children()) {
        const Ref<Portrait> uses = entry->GetComponent<Portrait>();
        if (entry->name != ::NameOf(source) && !(uses && std::ranges::count(uses->sources, source))) continue;
        if (uses && uses->book == worldIndex + 1) return entry;
        if (!uses || uses->book == 0) found = entry;
    }
    return found;
}

// A boss has the name that its health bar shows.
std::string Portrait::NameOf(const SceneObject& portrait) {
    const std::string ofBoss = Join("BossFight.Name.", portrait.name);
    return LocalizedText(Texts::Has(ofBoss) ? ofBoss : Join("EnemyName.", portrait.name));
}
