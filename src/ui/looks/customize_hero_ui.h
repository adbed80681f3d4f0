#pragma once
#include "core/profile/game_data.h"
#include "engine/input/input.h"

#include <optional>

class CustomHeadBtn;
class HeroPicture;
class SoundEventEmitter;
class YourOwnHeadBtn;
struct PlayerMadeHead;

// The handbook's page on which a hero's look is chosen. The profile's lists are its working copy of the edited hero's
// look, and every edit ends by copying them into that hero.
//
// customize_hero_ui.cpp has the presets and heads, customize_hero_page.cpp the rows and the page's life cycle.
class CustomizeHeroUI : public Component {
public:
    using Option = GameData::PlayerCustomizableType;
    using Paint = GameData::PlayerColorType;

    // A row is a button that steps forward, with a child "Previous" that steps back.
    struct OptionRow {
        Option option = Option::Hair;
        Ref<SceneObject> row;
        FIELDS(option, row)
    };
    struct ColorRow {
        Paint paint = Paint::Skin;
        Ref<SceneObject> row;
        FIELDS(paint, row)
    };

    static constexpr int kTimeShiftLook = 12, kRhythmLook = 13; // head and body of these modes' own heroes
    static inline int initialSkinColorsCount = 0;               // without those that player-made heads bring along

    std::vector<OptionRow> Customizeables;
    std::vector<ColorRow> Colors;
    std::vector<Ref<CustomHeadBtn>> headButtons;
    Ref<HeroPicture> playerRender;
    Ref<SceneObject> unlockConditionsGameObject; // says how a locked preset is earned
    Ref<SceneObject> lockedGameObject;           // covers the page in the modes that have a hero of their own
    Ref<SoundEventEmitter> eventMenu_UpgradeHero_Look_Randomize, eventMenu_UpgradeHero_Look_Change;
    FIELDS(Customizeables, Colors, headButtons, playerRender, unlockConditionsGameObject, lockedGameObject,
           eventMenu_UpgradeHero_Look_Randomize, eventMenu_UpgradeHero_Look_Change)
    OPERATIONS(SwapPlayer, ClickWorkshopPanel)

    int actualActivePlayerIndex = 0; // whose look is being chosen
    // The last preset that was chosen and may be kept. It comes back after a locked one or a mode's own hero.
    int actualySelectedHead = 0, actualySelectedBody = 0;
    bool actualySelectedGender = false; // female
    std::vector<Ref<YourOwnHeadBtn>> yourOwnHeadButtons;
    int yourOwnHeadsCount = 0;
    int idHeadButtonSelected = -1; // the player-made head that belongs to that preset, if any

    static Ref<CustomizeHeroUI> Find(); // none without the menus
    Ref<PlatformerCharacter2D> EditedHero() const;

    // Presets and heads.
    void NoteLooksOfNewProfile();
    bool CheckForNewLooks(); // true when a preset was earned since the last check
    void CustomHeadBtnOnClickChangeHead(int headNumber, int bodyNumber, bool female); // a locked one is only tried on
    void ChangeOnlyHead(int headNumber);
    void DressForGameMode();
    bool WearsBorrowedLook(PlatformerCharacter2D& hero) const; // a locked preset or a mode's own hero
    void TakeOffBorrowedLook();
    int RememberedValue(Option option) const; // the edited hero's value without a borrowed look
    void FillYourOwnHeads();
    void DisableYourOwnHeads();
    void OnYourOwnHeadBntClick(const Ref<YourOwnHeadBtn>& button);
    void PutOnYourOwnHead(PlatformerCharacter2D& hero, int id) const;
    static void SetPlayerHeadScale(int playerIndex, float value);
    void HeadScaleSliderValueChanged(float position);
    float GetHeadScaleSliderValue() const;

    // The page.
    void ChangeCustomizable(Option option, bool goPrevious);
    void ChangeColor(Paint paint, bool goPrevious);
    void Randomize();
    void SwapPlayer();
    void ClickWorkshopPanel();
    void ShowChoices(); // marks, rows and the hero's picture, also on the page of the heads
    void OnExitFromCustomization();

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    static constexpr int kFirstHero = 0;
    static constexpr int kNotPlayerMade = -1; // in place of the number of a player-made head

    // A preset, or a head with the body of another one. All heads that the player made have the same number `head`.
    struct Look {
        int head, body;
        bool isFemale;
        int playerMadeHead = kNotPlayerMade;
    };

    static GameData::Choice& Chosen(Option option);
    static GameData::Choice& Chosen(Paint paint);
    static void SetSkin(int value);
    Ref<CustomHeadBtn> FindLockedPreset(int bodyNumber) const;
    void LogClick(const Look& look, bool isUnlocked) const;
    void Keep(const Look& look);
    void EditLookOf(int playerIndex);
    void CopyLookToProfile() const;
    void RememberChosenLook();
    void Remember(const Look& look);
    void Wear(const Look& look);
    void WearRememberedLook();
    void OfferYourOwnHead(const Ref<YourOwnHeadBtn>& button, PlayerMadeHead head);
    static void TakeOffYourOwnHead(PlatformerCharacter2D& hero);
    void ApplyChoices(const Ref<SoundEventEmitter>& sound);
    void CutHairOfFormerHeroine();
    void ShowMarks() const;
    bool IsChosen(const CustomHeadBtn& preset) const;

    bool IsLocked() const;
    bool MayRandomize() const;
    bool CanChange(Option option) const;
    bool CanChange(Paint paint) const;
    bool IsOffered(Paint paint) const;
    bool WearsUsualHead() const;
    static bool IsFemaleChosen() { return Chosen(Option::Gender).value == 1; }
    int CountOf(Option option) const;
    std::string TextOfValue(Option option) const;
    void StepYourOwnHead(bool goPrevious);
    void RefreshCustomizables() const;
    void RefreshColors() const;
    void ShowPrompts();
    Ref<SceneObject> StepBackButton() const;
    void StepSelectedRowBack() const;
    void HandleDeveloperKeys();

    Ref<CustomHeadBtn> triedOn; // the locked preset that the edited hero wears
    Ref<SceneObject> lastSelectedGameObject;
    struct Prompts {
        InputKind device;
        bool mayRandomize, mayStepBack;
        bool operator==(const Prompts&) const = default;
    };
    void Show(const Prompts& wanted);
    std::optional<Prompts> shownPrompts;
};
