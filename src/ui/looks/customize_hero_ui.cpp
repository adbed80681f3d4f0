#include "ui/looks/customize_hero_ui.h"

#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/looks/custom_head_btn.h"
#include "ui/looks/hero_picture.h"
#include "ui/looks/workshop_panel.h"
#include "ui/panels/desk_panel.h"
#include "ui/ui_root.h"

namespace {
constexpr float kUsualHeadPosition = 5, kHeadScaleStep = 0.05f; // of the slider

bool WearsLookOfMode(PlatformerCharacter2D& hero) {
    const int body = hero.GetPlayerCustomizable(CustomizeHeroUI::Option::Body).value;
    return body == CustomizeHeroUI::kTimeShiftLook || body == CustomizeHeroUI::kRhythmLook;
}

std::vector<Color>& SkinColors() {
    return GameData::FindInstance()->colorsLists.at(Index(CustomizeHeroUI::Paint::Skin)).colors;
}

void NoteNumberOfSkins() {
    GameData::Choice& skin = GameData::FindInstance()->playerCustomColors.at(Index(CustomizeHeroUI::Paint::Skin));
    skin.numElements = int(SkinColors().size());
}

// Returns the place of a skin among the colours to choose from. OfferYourOwnHead has added those of player-made heads.
int NumberOfSkin(const Color& skin) {
    return int(std::ranges::find(SkinColors(), skin) - SkinColors().begin());
}

// Takes away the skins that player-made heads have brought.
void KeepOnlyUsualSkins() {
    const int usual = CustomizeHeroUI::initialSkinColorsCount;
    if (std::ssize(SkinColors()) > usual) SkinColors().resize(size_t(usual));
    NoteNumberOfSkins();
}

void PaintSkin(PlatformerCharacter2D& hero, int skin) {
    hero.GetPlayerCustomColor(CustomizeHeroUI::Paint::Skin).value = skin;
    hero.GetPlayerCustomColor(CustomizeHeroUI::Paint::SavedSkin).value = skin;
}

// Dresses a hero in what the profile's lists say. A hero who becomes a heroine needs another figure for that.
void DressAsChosen(PlatformerCharacter2D& hero) {
    const GameData& profile = *GameData::FindInstance();
    hero.StoreCustomiaztionInPlayer(profile.playerCustomizables, profile.playerCustomColors);
    const int gender = hero.GetPlayerCustomizable(CustomizeHeroUI::Option::Gender).value;
    const bool needsOtherFigure = hero.chosenGender != gender; // that of the figure he has
    if (needsOtherFigure) hero.ReinitializeAfterGenderChange();
    hero.ApplyCustomization();
}
}

// Returns none without the menus.
Ref<CustomizeHeroUI> CustomizeHeroUI::Find() {
    static Ref<CustomizeHeroUI> known; // every stored run asks for it, and it lies deep in the screens
    if (!known && UIRoot::Get()) known = UIRoot::Get()->GetComponentInChildren<CustomizeHeroUI>(kInactiveToo);
    return known;
}

Ref<PlatformerCharacter2D> CustomizeHeroUI::EditedHero() const {
    return SessionData::FindInstance()->players.at(size_t(actualActivePlayerIndex));
}

GameData::Choice& CustomizeHeroUI::Chosen(Option option) {
    return GameData::FindInstance()->playerCustomizables.at(Index(option));
}

GameData::Choice& CustomizeHeroUI::Chosen(Paint paint) {
    return GameData::FindInstance()->playerCustomColors.at(Index(paint));
}

// Chooses a skin. While a special body shows its own in `Skin`, `SavedSkin` keeps the chosen one.
void CustomizeHeroUI::SetSkin(int value) {
    Chosen(Paint::Skin).value = value;
    Chosen(Paint::SavedSkin).value = value;
}

// Copies the edited hero's look into the profile's lists. There it is changed, before he wears it again.
void CustomizeHeroUI::CopyLookToProfile() const {
    const PlatformerCharacter2D& hero = *EditedHero();
    for (size_t i = 0; i < hero.playerCustomizables.size(); ++i)
        Chosen(Option(i)).value = hero.playerCustomizables[i].value;
    for (size_t i = 0; i < hero.playerCustomColors.size(); ++i)
        Chosen(Paint(i)).value = hero.playerCustomColors[i].value;
}

// From now on this hero's look is the one that is changed. That of a mode isn't his own, so it isn't remembered.
void CustomizeHeroUI::EditLookOf(int playerIndex) {
    actualActivePlayerIndex = playerIndex;
    CopyLookToProfile();
    const bool isOwnLook = !WearsLookOfMode(*EditedHero());
    if (isOwnLook) RememberChosenLook();
}

// Remembers the look that the profile's lists have now.
void CustomizeHeroUI::RememberChosenLook() {
    Remember({.head = Chosen(Option::Head).value,
              .body = Chosen(Option::Body).value,
              .isFemale = IsFemaleChosen(),
              .playerMadeHead = EditedHero()->yourOwnIdx});
}

// From now on this is the edited hero's own look. He gets it back when he has worn one that he may not keep.
void CustomizeHeroUI::Remember(const Look& look) {
    actualySelectedHead = look.head;
    actualySelectedBody = look.body;
    actualySelectedGender = look.isFemale;
    idHeadButtonSelected = look.playerMadeHead;
}

// The looks with which a profile begins are no news for its player.
void CustomizeHeroUI::NoteLooksOfNewProfile() {
    const bool isNewProfile = GameData::FindInstance()->knownLooks < 0;
    if (isNewProfile) CheckForNewLooks(); // which notes them
}

// Returns whether a preset was earned since the last call. The profile notes how many there are now.
bool CustomizeHeroUI::CheckForNewLooks() {
    int earned = 0;
    for (const Ref<CustomHeadBtn>& preset : headButtons)
        if (preset->IsEarned()) ++earned;
    int& known = GameData::FindInstance()->knownLooks;
    const bool hasNew = earned > known;
    known = earned;
    return hasNew;
}

// The player clicks on a preset or a head, and his hero puts it on. A locked one he only tries on: it isn't remembered,
// so his own look comes back later.
void CustomizeHeroUI::CustomHeadBtnOnClickChangeHead(int headNumber, int bodyNumber, bool female) {
    const Look look{headNumber, bodyNumber, female};
    triedOn = female ? nullptr : FindLockedPreset(bodyNumber); // a heroine's only preset is never locked
    const bool isUnlocked = !triedOn;
    LogClick(look, isUnlocked);
    if (isUnlocked) Keep(look);
    Wear(look);
}

void CustomizeHeroUI::LogClick(const Look& look, bool isUnlocked) const {
    Log("CustomHeadBtnOnClickChangeHead: headNr=", look.head, " pId=", actualActivePlayerIndex, std::boolalpha,
        " isunlocked=", isUnlocked, " female=", look.isFemale,
        " workshop=", look.head >= GameData::FindInstance()->standardHeadCount);
}

void CustomizeHeroUI::Keep(const Look& look) {
    Remember(look);
    EditedHero()->headScale = 1; // only player-made heads have other sizes
}

// Returns the preset with this body if it is still locked; none if the hero may wear it.
Ref<CustomHeadBtn> CustomizeHeroUI::FindLockedPreset(int bodyNumber) const {
    for (const Ref<CustomHeadBtn>& preset : headButtons) {
        const int body = preset->headNumber; // a preset's head and body have the same number
        if (body == bodyNumber && !preset->IsEarned()) return preset;
    }
    return nullptr;
}

void CustomizeHeroUI::ChangeOnlyHead(int headNumber) {
    CustomHeadBtnOnClickChangeHead(headNumber, actualySelectedBody, actualySelectedGender);
}

// Called when another mode was chosen. In two of them the first hero borrows the look of the mode's own hero.
void CustomizeHeroUI::DressForGameMode() {
    EditLookOf(kFirstHero); // remembers his own look before he borrows one
    const GameData::GameMode mode = GameData::FindInstance()->gameMode;
    if (mode == GameData::GameMode::TimeShift)
        Wear({.head = kTimeShiftLook, .body = kTimeShiftLook, .isFemale = false});
    else if (mode == GameData::GameMode::RhythmBased)
        Wear({.head = kRhythmLook, .body = kRhythmLook, .isFemale = true});
    else
        TakeOffBorrowedLook();
}

// Returns whether the hero wears a locked preset or is a mode's own hero.
bool CustomizeHeroUI::WearsBorrowedLook(PlatformerCharacter2D& hero) const {
    return &hero == EditedHero().Get() && (triedOn || WearsLookOfMode(hero));
}

void CustomizeHeroUI::TakeOffBorrowedLook() {
    if (WearsBorrowedLook(*EditedHero())) WearRememberedLook();
}

// Returns the edited hero's value without a borrowed look.
int CustomizeHeroUI::RememberedValue(Option option) const {
    switch (option) {
    case Option::Head: return actualySelectedHead;
    case Option::Body: return actualySelectedBody;
    case Option::Gender: return actualySelectedGender;
    default: return EditedHero()->GetPlayerCustomizable(option).value;
    }
}

// The edited hero wears his own look again, which Remember has noted.
void CustomizeHeroUI::WearRememberedLook() {
    triedOn = nullptr;
    Look look{actualySelectedHead, actualySelectedBody, actualySelectedGender};
    const bool isPlayerMade = look.head >= GameData::FindInstance()->standardHeadCount;
    if (isPlayerMade) look.playerMadeHead = idHeadButtonSelected;
    Wear(look);
}

// Dresses the edited hero in this head and body. All else, such as his hair, stays as it is.
void CustomizeHeroUI::Wear(const Look& look) {
    CopyLookToProfile(); // from where ApplyChoices takes all that he wears
    Chosen(Option::Head).value = look.head;
    Chosen(Option::Body).value = look.body;
    Chosen(Option::Gender).value = look.isFemale;
    if (look.playerMadeHead == kNotPlayerMade)
        TakeOffYourOwnHead(*EditedHero());
    else
        PutOnYourOwnHead(*EditedHero(), look.playerMadeHead);
    ApplyChoices(eventMenu_UpgradeHero_Look_Change);
}

// Every change of looks ends here: the edited hero wears what the profile's lists say, and an open page shows him.
void CustomizeHeroUI::ApplyChoices(const Ref<SoundEventEmitter>& sound) {
    CutHairOfFormerHeroine();
    DressAsChosen(*EditedHero());
    UIRoot::Get()->DeskPanel()->isPuppetActual = false; // the desk shows him, too
    const bool isPageOpen = Object().IsActive() || UIRoot::Get()->WorkshopPanel()->Object().IsActive();
    if (!isPageOpen) return;
    sound->Play();
    ShowChoices();
}

// A heroine has one more hairstyle, which she loses when she becomes a hero.
void CustomizeHeroUI::CutHairOfFormerHeroine() {
    const bool isGenderTriedOn = IsFemaleChosen() != actualySelectedGender;
    if (isGenderTriedOn) return; // the remembered look comes back later, with its hair
    int& hair = Chosen(Option::Hair).value;
    const int last = CountOf(Option::Hair) - 1;
    hair = std::min(hair, last);
}

// Shows what the edited hero wears, here and on the page of the heads.
void CustomizeHeroUI::ShowChoices() {
    ShowMarks();
    RefreshCustomizables();
    RefreshColors();
    playerRender->Show(EditedHero());
    playerRender->ShowAsSilhouette(bool(triedOn));
    UIRoot::Get()->WorkshopPanel()->playerRender->Show(EditedHero());
    unlockConditionsGameObject->SetActive(bool(triedOn));
    if (triedOn)
        unlockConditionsGameObject->GetComponentInChildren<Text>(kInactiveToo)->text = triedOn->UnlockCondition();
}

// Marks what was chosen: among the presets, in the gallery of their heads, and among the heads that the player made.
void CustomizeHeroUI::ShowMarks() const {
    for (const Ref<CustomHeadBtn>& preset : headButtons) preset->selected2->SetActive(IsChosen(*preset));
    for (const Ref<CustomHeadBtn>& head :
         UIRoot::Get()->WorkshopPanel()->GetComponentsInChildren<CustomHeadBtn>(kInactiveToo))
        head->selected2->SetActive(head->headNumber == actualySelectedHead);
    for (const Ref<YourOwnHeadBtn>& own : yourOwnHeadButtons) own->selected->SetActive(own->id == idHeadButtonSelected);
}

// A preset's head and body have the same number, and its body tells whether it was chosen: the head may be another one.
bool CustomizeHeroUI::IsChosen(const CustomHeadBtn& preset) const {
    const int body = preset.headNumber;
    const bool isUsualBody = body == 0; // that of the hero and of the heroine
    if (isUsualBody && preset.isFemale != actualySelectedGender) return false;
    return body == actualySelectedBody;
}

// Reads the heads that the player made, and gives each a button.
void CustomizeHeroUI::FillYourOwnHeads() {
    DisableYourOwnHeads(); // those that were read before, with their skins
    const Ref<WorkshopPanel> workshop = UIRoot::Get()->WorkshopPanel();
    if (!workshop) return;
    const std::vector<Ref<YourOwnHeadBtn>> buttons = workshop->GetComponentsInChildren<YourOwnHeadBtn>(kInactiveToo);
    std::vector<PlayerMadeHead> heads = ReadPlayerMadeHeads(buttons.size());
    for (size_t i = 0; i < heads.size(); ++i) OfferYourOwnHead(buttons[i], std::move(heads[i]));
    yourOwnHeadsCount = int(heads.size());
    NoteNumberOfSkins();
}

// Shows the button for a head that the player made. The skin that the head may bring joins the colours to choose from.
void CustomizeHeroUI::OfferYourOwnHead(const Ref<YourOwnHeadBtn>& button, PlayerMadeHead head) {
    if (head.skinColor) SkinColors().push_back(*head.skinColor);
    const int place = int(yourOwnHeadButtons.size());
    button->SetButtonData(place, std::move(head));
    button->Object().SetActive(true);
    yourOwnHeadButtons.push_back(button);
}

// Forgets the heads that the player made, and who wears them. Called before they are read anew.
void CustomizeHeroUI::DisableYourOwnHeads() {
    for (const Ref<YourOwnHeadBtn>& button : yourOwnHeadButtons) button->Object().SetActive(false);
    yourOwnHeadButtons.clear();
    yourOwnHeadsCount = 0;
    KeepOnlyUsualSkins();
    idHeadButtonSelected = kNotPlayerMade;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        hero->yourOwnIdx = kNotPlayerMade;
}

// The player has chosen a head that he made, by a click or by leafing through them. His hero keeps it, with his body.
void CustomizeHeroUI::OnYourOwnHeadBntClick(const Ref<YourOwnHeadBtn>& button) {
    Log("CustomizeUI.OnYourOwnHeadBntClick");
    const Look look{.head = GameData::FindInstance()->standardHeadCount, // the number of all player-made heads
                    .body = actualySelectedBody,
                    .isFemale = button->head.isFemale,
                    .playerMadeHead = button->id};
    triedOn = nullptr;
    Remember(look);
    int& skinBeforeHead = EditedHero()->GetPlayerCustomColor(Paint::SavedSkin).value;
    skinBeforeHead = 0; // Wear begins with this one, and the head may bring another
    Wear(look);
}

// Puts on a head that the player made, with the skin that it may bring.
void CustomizeHeroUI::PutOnYourOwnHead(PlatformerCharacter2D& hero, int id) const {
    const PlayerMadeHead& head = yourOwnHeadButtons.at(size_t(id))->head;
    hero.headByteData = head.files; // a friend's device gets them, too
    for (size_t i = 0; i < head.files.size(); ++i) Log("HeadData", i, " : ", head.files[i].size());
    if (head.skinColor) {
        const int skin = NumberOfSkin(*head.skinColor);
        SetSkin(skin);
        PaintSkin(hero, skin);
    }
    hero.SetYourOwnHead(head.sprites[PlayerMadeHead::kNormal], id);
}

// Takes off a head that the player made, if the hero wears one. The skin that it brought goes with it.
void CustomizeHeroUI::TakeOffYourOwnHead(PlatformerCharacter2D& hero) {
    hero.yourOwnIdx = kNotPlayerMade;
    hero.isCustomHeadActive = false;
    const bool isSkinOfHead = Chosen(Paint::SavedSkin).value >= initialSkinColorsCount;
    if (isSkinOfHead) SetSkin(0);
}

void CustomizeHeroUI::SetPlayerHeadScale(int playerIndex, float value) {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || size_t(playerIndex) >= session->players.size()) return;
    PlatformerCharacter2D& hero = *session->players[size_t(playerIndex)];
    hero.headScale = value;
    hero.ScaleHead();
}

// Called when the player moves the slider for the size of a head that he made.
void CustomizeHeroUI::HeadScaleSliderValueChanged(float position) {
    SetPlayerHeadScale(actualActivePlayerIndex, 1 + (position - kUsualHeadPosition) * kHeadScaleStep);
    UIRoot::Get()->DeskPanel()->isPuppetActual = false;
    ShowChoices();
}

float CustomizeHeroUI::GetHeadScaleSliderValue() const {
    return kUsualHeadPosition + (EditedHero()->headScale - 1) / kHeadScaleStep;
}
COMPONENT(CustomizeHeroUI)
