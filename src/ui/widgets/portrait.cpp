#include "ui/widgets/portrait.h"

#include "common/prefab_reference.h"
#include "common/types/damage_info.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(Portrait)

// Returns the portrait of who or what can kill a hero. It has his name, or a Portrait component that lists him. Such a
// component may also keep the portrait to one book, where it goes before one for all books.
Ref<SceneObject> Portrait::Find(DamageSource source, int worldIndex) {
    constexpr int kAllBooks = 0;
    const int bookFromOne = worldIndex + 1;
    Ref<SceneObject> forAllBooks;
    for (const Ref<SceneObject>& portrait : PrefabReference::GetPrefab("Portraits")->Children()) {
        const Ref<Portrait> uses = portrait->GetComponent<Portrait>();
        const bool isListed = uses && std::ranges::count(uses->sources, source) > 0;
        const bool showsHim = isListed || portrait->name == ::NameOf(source);
        if (!showsHim) continue;
        const int book = uses ? uses->book : kAllBooks;
        if (book == bookFromOne) return portrait;
        if (book == kAllBooks) forAllBooks = portrait;
    }
    return forAllBooks;
}

// A boss has the name that its health bar shows.
std::string Portrait::NameOf(const SceneObject& portrait) {
    const std::string ofBoss = Join("BossFight.Name.", portrait.name);
    return LocalizedText(Texts::Has(ofBoss) ? ofBoss : Join("EnemyName.", portrait.name));
}
