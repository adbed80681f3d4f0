#include "common/parts/lifetimes.h"
#include "engine/animation/animator.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

// The chapter's name and number in the first panel of a page.
class StartPageLogo : public Component {
public:
    Ref<LocalizedTextLabel> chapterNameLocalizedText, chapterNumberLocalizedText;
    Ref<SceneObject> storyComicPanels; // only on a book's first page
    FIELDS(chapterNameLocalizedText, chapterNumberLocalizedText, storyComicPanels)

    void Start() override {
        const World& world = *World::FindInstance();
        const int page = world.worldSubIndex + 1;
        chapterNameLocalizedText->localizedKey = Join("ComicStart.ChapterName_0", world.worldIndex + 1, "0", page);
        chapterNameLocalizedText->UpdateText();
        if (const Ref<Animator> entry = chapterNameLocalizedText->GetComponentInParent<Animator>())
            entry->keepState = true; // it is lettered once, not at each return to the room
        chapterNumberLocalizedText->value = page;
        chapterNumberLocalizedText->UpdateText();
        if (page > 1) SetShown(storyComicPanels, false);
    }
};
COMPONENT(StartPageLogo)
