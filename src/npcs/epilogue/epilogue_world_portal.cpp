/*
 * Hides the portal unless it is due, and turns a chosen book into a new run. The first opening
 * only introduces Death; later ones show the window with the books. There a click or the peer's
 * message ends in `Choose`, which tells the other device and selects the book. The host then fades
 * out at once, while a client waits in `Update` until `isAwaitingForWorldData` is cleared. Both
 * end in `GoToWorld`, which restarts the game.
 */
#include "common/current.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "npcs/epilogue/epilogue_arch.h"
#include "npcs/epilogue/epilogue_first_npc_appearance.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "world/world.h"

// Death offers a new run from one of the three books, to heroes who have just arrived in the epilogue.
class EpilogueWorldPortal : public EpilogueArch {
public:
    bool wasFirstUIOpened = false;

    void Enabled() override {
        EpilogueArch::Enabled();
        HideUnlessDue();
    }
    void Start() override {
        EpilogueArch::Start();
        HideUnlessDue();
    }

    void ChooseUI() override { UseWindow("EpilogueWorldPortalUI"); }

    void OpenUi() override {
        // Read before it is set: the introduction opens this package again when it ends, and that
        // second call has to reach the window.
        const bool hasIntroducedHimself = wasFirstUIOpened;
        wasFirstUIOpened = true;
        if (hasIntroducedHimself)
            EpilogueArch::OpenUi();
        else
            UIRoot::Get()->deathFirstNpcAppearance->Introduce(*this);
        HeroStats::IncrementStat(StatsNames::EpilogueDeathOpened, 1);
    }

private:
    void HideUnlessDue() {
        const Ref<SessionData> session = SessionData::FindInstance();
        // Without a session the portal counts as unused.
        const bool wasUsed = session && session->heroStats[StatsNames::EpilogueWorldTeleportUsed] > 0;
        const bool isStoryOver =
            GameData::FindInstance()->GetCurrentStoryVariantIdx() > GameData::StoryVariant::EpilogueBossSecondTime;
        if (wasUsed || !HasDiedEnough() || isStoryOver || IsBarredByRoom()) Object().SetActive(false);
    }

    // The portal's room is not yet the current one while its scene is being loaded.
    bool IsBarredByRoom() const {
        const std::shared_ptr<Level> room = CurrentRoom();
        // Until the room is current, `CurrentRoom` may name another one, whose counts must not
        // hide this portal.
        if (!room || room->loadedScene.Get() != &Object().GetScene()) return false;
        // One departure is enough: with `numTimesWasLeft` at 1, the portal is gone when the heroes
        // return.
        return room->numTimesWasLeft > 0 || (room == World::FindInstance()->initialLvl && IsHardOrHarder());
    }
};
COMPONENT(EpilogueWorldPortal)

class EpilogueWorldPortalUI : public InteractableItemUI {
public:
    Ref<Image> coverInsideImage;
    std::vector<Asset<Sprite>> comicCoverSprites;
    std::vector<Ref<Image>> colorableElements;
    std::vector<Color> comicColors;
    std::vector<Ref<Button>> comicButtons;
    FIELDS(coverInsideImage, comicCoverSprites, colorableElements, comicColors, comicButtons)
    OPERATIONS(SelectButton, SetComicNumberAndGoToWorld)

    int comicNumber = 0;
    bool fadeOutWhenDataAvailable = false; // the client waits for the host's page

    void Enabled() override {
        InteractableItemUI::Enabled();
        // Cleared before the selection below, which does nothing while the flag is set.
        fadeOutWhenDataAvailable = false;
        SelectButton(0);
    }

    void SelectButton(int comic) {
        // The waiting client fades later with `comicNumber`, so it must not change any more.
        if (fadeOutWhenDataAvailable) return;
        comicNumber = comic;
        // Sprites and colours need an entry for each book, as `at` throws for an index beyond the
        // end.
        coverInsideImage->sprite = comicCoverSprites.at(size_t(comic));
        TintKeepingAlpha(colorableElements, comicColors.at(size_t(comic)));
    }

    void SetComicNumberAndGoToWorld(int comic) {
        if (IsOurs()) Choose(comic);
    }

    void Update() override {
        for (const Ref<Button>& button : comicButtons) button->interactable = IsOurs() && !fadeOutWhenDataAvailable;
        // While waiting, the window skips its usual update. The fade deactivates it, so it starts
        // only once.
        if (!fadeOutWhenDataAvailable) return InteractableItemUI::Update();
        if (!TorvexMultiplayer::Get()->isAwaitingForWorldData) FadeAndGotoWorld();
    }

    void ExitUI() override {
        // A client that has chosen can't leave before the host's data is there.
        if (!fadeOutWhenDataAvailable) InteractableItemUI::ExitUI();
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        // With three buttons, `kFirstButtonAction` + 0 to + 2 stand for books 0 to 2; other
        // actions are left to the base class.
        if (actionIndex >= kFirstButtonAction && actionIndex < kFirstButtonAction + ssize(comicButtons))
            Choose(actionIndex - kFirstButtonAction);
    }

    void DoDefaultTestAction() override {}

private:
    void Choose(int comic) {
        // The first choice wins: after it the host's window is inactive and the client's is
        // waiting, so a second one from either player is dropped.
        if (fadeOutWhenDataAvailable || IsClosing() || !Object().IsActive()) return;
        TellPeer(kFirstButtonAction + comic);
        // Has to come before the flag is set below, or the peer's choice would not be taken over.
        SelectButton(comic);
        if (TorvexMultiplayer::IsHost()) return FadeAndGotoWorld();
        if (const Ref<UIOnlineSessionStatus> notice = UIRoot::Get()->onlineSessionStatusUi)
            notice->EnableAndSetMessage("OnlineSessionStatus.AwaitingForHostToLoadLevels");
        TorvexMultiplayer::Get()->isAwaitingForWorldData = fadeOutWhenDataAvailable = true;
    }

    void FadeAndGotoWorld() {
        Object().SetActive(false);
        displayedInteractableItem->RestoreUIControl();
        // Run by the world, because this window has just been deactivated. The number is copied
        // into the callback, which therefore doesn't depend on the window.
        World::FindInstance()->StartRoutine(
            GameplayTools::FadeOutAndInvokeMethod([comic = comicNumber] { GoToWorld(comic); }, Color()));
        GameMaster::gm->Pause(UIRoot::Get()->GUIFade->Object()); // until the page turns
    }

    // The use is counted in the new run, which therefore has no portal.
    static void GoToWorld(int comic) {
        GameplayTools::RestartGameCutScene(comic, /*cleanSession=*/false);
        HeroStats::IncrementStat(StatsNames::EpilogueWorldTeleportUsed, 1);
    }
};
COMPONENT(EpilogueWorldPortalUI)
