#pragma once
#include "engine/objects/component.h"

class Animator;

// The root of the whole interface, alive as long as the game runs. All canvases, panels, popups and the HUD are below
// it, and screens reach each other through it:
//     UIRoot::Get()->OptionsPanel()->HighlightFirstButton();
class UIRoot : public Component {
public:
    static Ref<UIRoot> Get() { return instance; }

    // Finds its panel on first use, active or not, and again after that panel was destroyed. Returns none for a panel
    // that does not exist yet.
    template <class T> class Panel {
    public:
        Ref<T> operator()() {
            if (!found_) found_ = Ref<T>::Trusted(Get()->FindPanel(TypeName<T>()).Get());
            return found_;
        }

    private:
        Ref<T> found_;
    };
    Panel<class MainMenu> MainMenu;
    Panel<class MainPanel> MainPanel;
    Panel<class QuitPanel> QuitPanel;
    Panel<class DeskPanel> DeskPanel;
    Panel<class ControlsPanel> ControlsPanel;
    Panel<class OptionsPanel> OptionsPanel;
    Panel<class PauseMenuPanel> PauseMenuPanel;
    Panel<class StatsPanel> StatsPanel;
    Panel<class PlayGamePanel> PlayGamePanel;
    Panel<class CreditsPanel> CreditsPanel;
    Panel<class IntroPanel> IntroPanel;
    Panel<class ConfirmPanel> ConfirmPanel;
    Panel<class EasyModeAdjustmentPanel> EasyModeAdjustmentPanel;
    Panel<class LeaderboardPanel> LeaderboardPanel;
    Panel<class AchievementsPanel> AchievementsPanel;
    Panel<class UpgradeHeroUI> UpgradeHeroUI;
    Panel<class HandbookPanel> HandbookPanel;
    Panel<class GameOverPanel> GameOverPanel;
    Panel<class BossUI> BossUI;
    Panel<class MainBossUI> MainBossUI;
    Panel<class CheatItemsPanel> CheatItemsPanel;
    Panel<class InGameUI> InGameUI;
    Panel<class CheatsPanel> CheatsPanel;
    Panel<class EndWorldPanel> EndWorldPanel;
    Panel<class DeathResurrectionUI> DeathResurrectionUI;
    Panel<class TutorialUI> TutorialUI;
    Panel<class CustomHeadsPreviewUI> CustomHeadsPreviewUI;
    Panel<class UIButtons> UIButtons;
    Panel<class UIPressStart> UIPressStart;
    Panel<class UIGamepadDisconnected> UIGamepadDisconnected;
    Panel<class AddPlayerPanel> AddPlayerPanel;
    Panel<class LobbiesListPanel> LobbiesListPanel;
    Panel<class WorkshopPanel> WorkshopPanel;
    Panel<class UIPlayerChanged> UIPlayerChanged;
    Panel<class AttractMode> AttractMode;
    Panel<class UIErrorPopup> UIErrorPopup;
    Panel<class UIOnlineSessionNotification> UIOnlineSessionNotification;
    Panel<class UIInvitedUserDiffers> UIInvitedUserDiffers;
    Panel<class UIMixerPopup> UIMixerPopup;
    Panel<class LoseProgressPanel> LoseProgressPanel;
    Panel<class CoopLoseProgressPanel> CoopProgressPanel;
    Panel<class UINewsletterPanel> NewsletterPanel;
    Panel<class PlayersPanel> PlayersPanel;
    Panel<class UIControlsCustomizationPanel> UIControlsCustomizationPanel;

    Ref<Animator> GUIFade; // the black page that hides a change of screens; its parent is switched on meanwhile
    Ref<class UICoopPlayerFrame> GUICoopPlayerMarker;
    Ref<class MysteryChestsUIRoot> mysteryChestsUiRoot;
    Ref<SceneObject> introPanelTutorial; // shown when a run starts
    bool isUIDisabled = false;           // for recording
    Ref<class OverlayPopup> overlayPopup;
    Ref<class AchievementPopup> achievementPopup;
    Ref<class ChallengeRewardUI> challengeRewardUi;
    Ref<class CheatsBossPanel> cheatsBossPanel, cheatsEnemyPanel;
    Ref<class CheatsWeaponModifier> cheatsWeaponModifier;
    Ref<SceneObject> itemCompare;
    Ref<SceneObject> previouslySelectedObject; // at the end of the last frame
    Ref<SceneObject> guiEvent;                 // the notice of a special room
    Ref<class UIKilledBossesComicUnlocked> uiComicUnlocked;
    Ref<SceneObject> outroCutscene;
    Ref<class GameOverPanel> endGameGameoverPanel; // after the final fight
    Ref<class GunlordShopUI> gunlordShopUi;
    Ref<class ArmorerShopUI> armorerShopUi;
    Ref<class EpilogueWorldPortalUI> epilogueWorldPortalUi;
    Ref<class DoctorEpilogueUI> epilogueDoctorUi;
    Ref<class EpilogueFirstNPCAppearance> gunlordFirstNpcAppearance, deathFirstNpcAppearance;
    Ref<class ChestStreamUI> twitchChestStreamUi, mixerChestStreamUi;
    Ref<class ChallengeStreamUI> twitchChallengeStreamUi, mixerChallengeStreamUi;
    Ref<class UIOnlineSessionStatus> onlineSessionStatusUi;
    bool shouldShowErrorPopup = false;
    FIELDS(GUIFade, GUICoopPlayerMarker, mysteryChestsUiRoot, introPanelTutorial, overlayPopup, achievementPopup,
           challengeRewardUi, cheatsBossPanel, cheatsEnemyPanel, cheatsWeaponModifier, itemCompare, guiEvent,
           uiComicUnlocked, outroCutscene, endGameGameoverPanel, gunlordShopUi, armorerShopUi, epilogueWorldPortalUi,
           epilogueDoctorUi, gunlordFirstNpcAppearance, deathFirstNpcAppearance, twitchChestStreamUi,
           mixerChestStreamUi, twitchChallengeStreamUi, mixerChallengeStreamUi, onlineSessionStatusUi)
    NEEDS("GUIFade states: Fade_Idle Fade_Out", "GUIFade parameters: Next")

    // The first component of exactly this class, inactive or not.
    Ref<Component> FindPanel(std::string_view className) const;

    bool TellsHowItEnds() const; // on the last pages of a run that is won; they lead to the title

    // Selects `button` when nothing usable is selected, so that pads can navigate.
    static void ActivateDefaultButtonIfNeeded(const Ref<SceneObject>& button);

    void Created() override;
    void Start() override;
    void Update() override;
    void LateUpdate() override;
    void Destroyed() override;

private:
    void HideWhileRecording();
    void ShowWaitingPopups();

    static inline Ref<UIRoot> instance;
};
