#include "devtools/self_play/errand.h"
#include "devtools/self_play/judge_item.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "npcs/packages/offer_ui.h"
#include "npcs/packages/package.h"
#include "ui/ui_root.h"

namespace {
// It opens the box of a room, unless that takes too long.
class OpenBox : public Errand {
    static constexpr float kPatience = 25;   // seconds
    static constexpr float kAtTheBox = 1.5f; // units

    void EnterRoom() override { spent_ = 0; }

    bool Play(Bot& bot) override {
        const Ref<Package> box = FindFirstIn<Package>(Scenes::Active());
        if (!box || box->isGoingToBeDestroyed || spent_ > kPatience) return false;
        spent_ += Time::Delta();
        if (box->showGUI)
            bot.controls.Tap("Use2");
        else if (bot.pilot.GoTo(box->Position(), kAtTheBox) == Pilot::Trip::NoWay)
            spent_ = INFINITY;
        return true;
    }

    float spent_ = 0;
};
ERRAND(OpenBox, Urgency::Fetch)

// It takes what is better than its own, and turns the rest into ink.
class JudgeOffer : public Errand {
    bool Play(Bot& bot) override {
        const Ref<EventSystem> events = EventSystem::Current();
        const Ref<OfferUI> window = events ? UIRoot::Get()->GetComponentInChildren<OfferUI>() : nullptr;
        if (!window) return false;
        const bool takes = IsBetter(*window->Offer(), window->DisplayedHero());
        const Ref<SceneObject> wanted = (takes ? window->acceptButton : window->absorbButton)->Object();
        if (events->Selected() == wanted)
            bot.controls.Tap("Submit");
        else
            bot.controls.Tap("VerticalMenu", 0.4f, takes ? 1 : -1);
        if (std::exchange(judged_, window->package) != window->package) bot.NoteProgress();
        return true;
    }

    Ref<Package> judged_;
};
ERRAND(JudgeOffer, Urgency::Screen)
}
