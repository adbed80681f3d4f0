#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"
#include "ui/cutscene_tools.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/puppet_view.h"

// The page that a new player reads on the way from the title to the desk.
class IntroPanel : public Component, public MenuScreen {
public:
    Ref<Animator> animator;
    FIELDS(animator)
    NEEDS("animator states: Start End", "animator parameters: Skip", "children: PlayerRender")

    // Leaves the page, also while it is still coming in.
    void Continue() {
        if (animator->IsIn("Start"))
            animator->CrossFade("End", 0);
        else
            animator->SetTrigger("Skip");
    }
    OPERATIONS(Continue)

    void Opened() override {
        animator->ResetTrigger("Skip");
        Cutscene::OfferToContinue(*this, [this] { Continue(); });
        Menu().ShowHowToGoBack(*this, [this] { GoBack(); });
        ShowHero();
    }

    void Update() override {
        if (GameOptions::FindInstance()->blockInput) return;
        if (MainMenu::WasCancelPressed()) return GoBack();
        if (GameMaster::GetButtonDown("Submit")) Continue();
        if (animator->HasPassed("End")) GoToDesk();
    }

    void Disabled() override { PuppetView::DestroyAll(puppets_); }

private:
    void ShowHero() {
        constexpr float kPuppetScale = 0.85f;
        PlatformerCharacter2D& hero = *SessionData::FindInstance()->player;
        hero.Object().SetActive(true);
        PuppetView::DestroyAll(puppets_);
        puppets_ = {hero.CreatePuppet()};
        StartRoutine(hero.MotionlessPuppet(puppets_[0], /*facingLeft=*/false, kPuppetScale));
        PuppetView::Show(Object(), puppets_);
    }

    // There a new player is asked how he wants to play.
    void GoToDesk() {
        Menu().StartRoutine(Menu().GuiFadeGotoPanelAnimation(MainMenu::Panel::Desk, MainMenu::Panel::Main, Object()));
    }

    // Whoever had joined on this device would be in the way of an online game.
    void GoBack() {
        if (SessionData::FindInstance()->isLocalCoOp()) UIRoot::Get()->MainPanel()->DisableCoop();
        Menu().Back(Object());
    }

    std::vector<Ref<SceneObject>> puppets_;
};
COMPONENT(IntroPanel)
