#include "ui/widgets/portrait.h"

#include "common/prefab_reference.h"
#include "common/types/damage_info.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(Portrait)

// Returns the portrait of who or what can kill a hero. One that is made for this book goes before one for all books.
Ref<SceneObject> Portrait::Find(DamageSource source, int worldIndex) {
    Ref<SceneObject> ofAnyBook;
    for (const Ref<SceneObject>& portrait : PrefabReference::GetPrefab("Portraits")->Children()) {
        const Ref<Portrait> uses = portrait->GetComponent<Portrait>(); // only one that stands for others has it
        const bool standsForHim = uses && std::ranges::count(uses->sources, source) > 0;
        if (portrait->name != ::NameOf(source) && !standsForHim) continue;
        const int book = uses ? uses->book : 0; // from 1; 0 is any
        if (book == worldIndex + 1) return portrait;
        if (book == 0) ofAnyBook = portrait;
    }
    return ofAnyBook;
}

// A boss has the name that its health bar shows.
std::string Portrait::NameOf(const SceneObject& portrait) {
    const std::string ofBoss = Join("BossFight.Name.", portrait.name);
    return LocalizedText(Texts::Has(ofBoss) ? ofBoss : Join("EnemyName.", portrait.name));
}
