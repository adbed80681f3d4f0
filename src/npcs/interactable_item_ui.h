#pragma once
#include "engine/objects/component.h"
#include "npcs/window_actions.h"
#include "ui/items/items_compare_ui.h"

#include <optional>

class InputPlayer;
class InteractableItem;
class Package;
class PlatformerCharacter2D;
class UIButtons;

// Base of the windows of packages and people. The game is paused while one is shown. It belongs to one hero at a time,
// and can be handed to the other. Online both devices show it: the one whose hero it is acts and calls TellPeer, and
// the other repeats that in RemoteActionTaken. See README.md in this folder.
class InteractableItemUI : public Component, public IRefreshableUI {
public:
    using Item = Ref<SceneObject>;
    CLASS_ENUM(Currency, GoldenInk, Health, MaxHealth, GoldenCoin)

    Currency currency = Currency::GoldenInk;
    bool hasBackButton = true; // false: only a choice closes it
    FIELDS(currency, hasBackButton)
    OPERATIONS(ExitUI, OnClickSwapPlayer, GoBackToEpilogue)
    NEEDS("states: ItemPanel_Hide", "parameters: Hide")

    int displayedPlayerIndex = 0; // among the active heroes
    Ref<InteractableItem> displayedInteractableItem;
    Ref<UIButtons> buttons;
    std::array<int, 2> lastChosenWeaponSlot{1, 1}; // by hero
    bool hasFreeItem = false;                      // a gold coin pays the next item
    std::vector<Item> goldCoins;
    int iPlayerWithGoldCoin = 0;
    bool wasControlPassedOn = false; // since it was shown

    // What a window overrides.
    virtual void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex); // maybe before it is shown
    void RefreshUI() override {}
    virtual void SwapPlayer();
    virtual void RemoteActionTaken(int actionIndex, const std::string& json); // the text is unchecked: see ParseIndex
    virtual void DoDefaultTestAction() { ExitUI(); }                          // what an automated run chooses
    virtual void DoAccept(const Item& chosenItem);                            // buys a copy of that template for gold
    virtual int GetPrice(const Item& item);
    virtual void ExitUI(); // plays the way out, then the game goes on
    virtual void RefreshBackButton();
    virtual void UpdateSwapButton(int swapButtonNumber);
    virtual void UpdateCoopPlayerMarker();
    virtual void OnClickSwapPlayer();
    virtual void ControlPassedOn() { SwapPlayer(); }

    static Ref<InteractableItemUI> Shown(); // the first window that is open, if any
    static void FinishClosing();            // whatever is on its way out is gone at once
    Ref<PlatformerCharacter2D> DisplayedHero() const;
    Ref<InputPlayer> CurrentController() const;
    bool IsOurs() const; // the displayed hero is played on this device
    bool IsClosing() const { return isClosing; }
    void TellPeer(int actionIndex, const std::string& json = "") const; // says nothing for the peer's own actions
    void ReceiveAction(int actionIndex, const std::string& json);       // drops what the peer has no right to do
    // What the host could pay is bought on the client too, though its count of gold or health may lag behind.
    bool RepeatsHost() const;
    static std::optional<int> ParseIndex(std::string_view text, int count); // a whole number from 0 to count - 1

    static std::string ItemTitle(const Item& item);
    static std::string AbsorbText(int ink); // for the button that turns an item into ink
    static void ShowComparison(const Item& offer, const Ref<PlatformerCharacter2D>& hero); // if its type has one
    static void HideComparison();
    void UseGoldCoin(int playerIdx);
    static void EndWorldCutScene(const Package& package); // does nothing unless it is the last of its book
    void GoBackToEpilogue();
    static int GetVotingIntResultFromString(std::string_view result); // 0 to 2; by chance without a valid vote
    Routine highlightButtonNextFrame();
    Routine RefreshUiNextFrame();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

protected:
    static constexpr int kSecondHero = 1; // the friend, who may come and leave
    virtual bool NeedsSecondHero() const { return displayedPlayerIndex == kSecondHero; }
    static bool IsFriendOnline();
    static void ReturnToPlay();                    // HUD, combos and clips as after every window
    virtual bool HidesHud() const { return true; } // all of it but health, gold and ink
    virtual bool OpensUnasked() const;             // then it has to be read before it listens
    static void CountGoldSpent(int price);         // in the statistics of the run and of the profile
    void ReportSale(int price) const;
    // Called when its buttons do something else than before: a quick second press means what was there.
    void IgnorePressesFor(float seconds) const;
    static constexpr float kDoubleClick = 0.4f, kGlance = 0.6f; // seconds
    bool WasPressed(std::string_view action) const;             // by its hero's player, who could read what it does
    // On a pad the button that has opened the window is the one that goes back.
    bool WasCancelled() const { return timeIsVisible > 0 && WasPressed("Cancel"); }
    void AssignSoundsOnButtonAction() const;
    void EnsureDiplayedPlayerIsConnected();
    void DoDefaultTestActionIfNeeded();

private:
    void ForgetLastVisit();
    void ClearScreen();
    void SelectFirstButton();
    void CloseWithoutItem();
    void GrantHostsBonus(const std::string& json) const;
    Routine ExitUIAction();
    void Leave();

    bool hasItem = false, wasAutoAccepted = false, isClosing = false, isReplaying = false;
    float timeIsVisible = 0; // real seconds
};
