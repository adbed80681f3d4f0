#include "ui/looks/hero_picture.h"

#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/puppet_view.h"

namespace {
constexpr Color kColorOfPlayer[] = {{1, 235 / 255.f, 4 / 255.f}, {0, 1, 0}};

bool CanBeSelected(const Ref<SceneObject>& object) {
    if (!object || !object->IsActive()) return false;
    const Ref<Selectable> widget = object->GetComponent<Selectable>();
    return widget && widget->IsInteractable() && widget->navigation != Selectable::Navigation::None;
}
}

// Shows a hero, and says which player's he is.
void HeroPicture::Show(const Ref<PlatformerCharacter2D>& hero) {
    toShow_ = hero;
    if (playerNumberText) {
        playerNumberText->text = Join(LocalizedText("Player"), " ", hero->playerIndex + 1);
        playerNumberText->color = kColorOfPlayer[hero->playerIndex];
    }
    if (playerChangeArrowRight) playerChangeArrowRight->SetActive(SessionData::FindInstance()->isLocalCoOp());
}

void HeroPicture::ShowAsSilhouette(bool isSilhouette) const {
    GetComponentInChildren<FigureImage>(kInactiveToo)->color = isSilhouette ? Color{0, 0, 0} : Color{};
}

// Draws the hero once, however often he has changed in this frame.
void HeroPicture::LateUpdate() {
    if (!toShow_) return;
    PuppetView::DestroyAll(puppets_);
    puppets_.push_back(toShow_->CreatePuppet());
    toShow_ = nullptr;
    if (showsMeleeWeapon) puppets_[0]->FindChild("SwordOnBack")->SetActive(true);
    GetComponentInChildren<FigureImage>()->figures = puppets_;
}

void HeroPicture::Disabled() {
    PuppetView::DestroyAll(puppets_);
}
COMPONENT(HeroPicture)

// Selects `last` again when the selection is lost, or else the page's first button. Notes what is selected in `last`.
void KeepSelectionOn(SceneObject& page, Ref<SceneObject>& last) {
    const Ref<EventSystem> events = EventSystem::Current();
    if (!events) return;
    if (CanBeSelected(events->Selected()))
        last = events->Selected();
    else if (CanBeSelected(last))
        events->Select(last);
    else
        GameplayTools::HighlightFirstButton(page);
}
