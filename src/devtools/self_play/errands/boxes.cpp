/*
 * Finds a package in the active scene for the hero to use, then answers the window that offers its
 * content. The choice takes several frames: the selection is moved first, and submitted once it is
 * on the wanted button.
 */
#include "devtools/self_play/judge_item.h"
#include "devtools/self_play/use_errand.h"
#include "engine/scenes/scene.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "npcs/packages/offer_ui.h"
#include "npcs/packages/package.h"
#include "ui/ui_root.h"

namespace {
class OpenBox : public UseErrand {
    Ref<InteractableItem> Find(const Bot&) override { return FindFirstIn<Package>(Scenes::Active()); }
};
ERRAND(OpenBox, Urgency::Fetch)

// The self-playing hero takes what is better than his own, and turns the rest into ink.
class JudgeOffer : public Errand {
    bool Play(Bot& bot) override {
        const Ref<EventSystem> events = EventSystem::Current();
        const Ref<OfferUI> window = events ? UIRoot::Get()->GetComponentInChildren<OfferUI>() : nullptr;
        if (!window) return false;
        const bool takes = IsBetter(*window->Offer(), window->DisplayedHero());
        const Ref<SceneObject> wanted = (takes ? window->acceptButton : window->absorbButton)->Object();
        // Submit waits until the wanted button is selected, or it could confirm the opposite
        // choice.
        if (events->Selected() == wanted)
            bot.controls.Tap("Submit");
        else
            bot.controls.Tap("VerticalMenu", 0.4f, takes ? 1 : -1);
        // The window is judged anew in each frame, but a package counts as progress only once.
        if (judged_ != window->package) bot.NoteProgress();
        judged_ = window->package;
        return true;
    }

    Ref<Package> judged_;
};
ERRAND(JudgeOffer, Urgency::Screen)
}
