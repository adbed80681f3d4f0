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

void CustomizeHeroUI::SetSkin(int value) {
    Chosen(Paint::Skin).value = value;
    Chosen(Paint::SavedSkin).value = value;
}

// Copies the edited hero's look into the profile's lists, in which it is changed.
void CustomizeHeroUI::LoadLookOfHero() const {
    const PlatformerCharacter2D& hero = *EditedHero();
    for (size_t i = 0; i < hero.playerCustomizables.size(); ++i)
        Chosen(Option(i)).value = hero.playerCustomizables[i].value;
    for (size_t i = 0; i < hero.playerCustomColors.size(); ++i)
        Chosen(Paint(i)).value = hero.playerCustomColors[i].value;
}

// Notes what the hero wears, for when he has borrowed another look. That of a mode's own hero is borrowed itself.
void CustomizeHeroUI::RememberWornLook() {
    LoadLookOfHero();
    if (WearsLookOfMode(*EditedHero())) return;
    actualySelectedHead = Chosen(Option::Head).value;
    actualySelectedBody = Chosen(Option::Body).value;
    actualySelectedGender = IsFemaleChosen();
    idHeadButtonSelected = EditedHero()->yourOwnIdx;
}

void CustomizeHeroUI::ProfileLoaded() {
    const bool isNewProfile = GameData::FindInstance()->knownLooks < 0;
    if (isNewProfile) CheckForNewLooks(); // what it begins with is nothing new
    DressForGameMode();
}

// Returns whether a preset was earned since the last check.
bool CustomizeHeroUI::CheckForNewLooks() {
    int earned = 0;
    for (const Ref<CustomHeadBtn>& preset : headButtons)
        if (preset->IsEarned()) ++earned;
    int& known = GameData::FindInstance()->knownLooks;
    const bool hasNew = earned > known;
    known = earned;
    return hasNew;
}

// The hero keeps a preset that was earned. A locked one he only tries on.
void CustomizeHeroUI::CustomHeadBtnOnClickChangeHead(int headNumber, int bodyNumber, bool female) {
    triedOn = female ? nullptr : FindLockedPreset(bodyNumber);
    Log("CustomHeadBtnOnClickChangeHead: headNr=", headNumber, " pId=", actualActivePlayerIndex, std::boolalpha,
        " isunlocked=", !triedOn, " female=", female,
        " workshop=", headNumber >= GameData::FindInstance()->standardHeadCount);
    if (!triedOn) {
        actualySelectedHead = headNumber;
        actualySelectedBody = bodyNumber;
        actualySelectedGender = female;
        idHeadButtonSelected = -1;
        EditedHero()->headScale = 1;
    }
    Wear(headNumber, bodyNumber, female);
}

Ref<CustomHeadBtn> CustomizeHeroUI::FindLockedPreset(int number) const {
    for (const Ref<CustomHeadBtn>& preset : headButtons)
        if (preset->headNumber == number && !preset->IsEarned()) return preset;
    return nullptr;
}

void CustomizeHeroUI::ChangeOnlyHead(int headNumber) {
    CustomHeadBtnOnClickChangeHead(headNumber, actualySelectedBody, actualySelectedGender);
}

// Two modes have a hero of their own. In all others the first hero gets his look back.
void CustomizeHeroUI::DressForGameMode() {
    actualActivePlayerIndex = 0;
    RememberWornLook();
    const GameData::GameMode mode = GameData::FindInstance()->gameMode;
    if (mode == GameData::GameMode::TimeShift)
        Wear(kTimeShiftLook, kTimeShiftLook, false);
    else if (mode == GameData::GameMode::RhythmBased)
        Wear(kRhythmLook, kRhythmLook, true);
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

void CustomizeHeroUI::WearRememberedLook() {
    triedOn = nullptr;
    Wear(actualySelectedHead, actualySelectedBody, actualySelectedGender);
}

// Dresses the edited hero in a preset, or in a head of one with the body of another.
void CustomizeHeroUI::Wear(int headNumber, int bodyNumber, bool female) {
    PlatformerCharacter2D& hero = *EditedHero();
    hero.yourOwnIdx = -1;
    hero.isCustomHeadActive = false;
    LoadLookOfHero();
    Chosen(Option::Head).value = headNumber;
    Chosen(Option::Body).value = bodyNumber;
    Chosen(Option::Gender).value = female;
    const bool isPlayerMade = headNumber >= GameData::FindInstance()->standardHeadCount && idHeadButtonSelected != -1;
    const bool isSkinOfPlayerMade = Chosen(Paint::SavedSkin).value >= initialSkinColorsCount;
    if (isPlayerMade)
        PutOnYourOwnHead(hero, idHeadButtonSelected);
    else if (isSkinOfPlayerMade)
        SetSkin(0); // it goes with its head
    Commit(eventMenu_UpgradeHero_Look_Change);
}

// Puts what was chosen on the hero. Every change of looks ends here.
void CustomizeHeroUI::Commit(const Ref<SoundEventEmitter>& sound) {
    PlatformerCharacter2D& hero = *EditedHero();
    const GameData& data = *GameData::FindInstance();
    // A heroine has one more hairstyle. She loses it when she becomes a hero, but not when she only tries one on.
    const bool isGenderTriedOn = IsFemaleChosen() != actualySelectedGender;
    if (!isGenderTriedOn) Chosen(Option::Hair).value = std::min(Chosen(Option::Hair).value, CountOf(Option::Hair) - 1);
    hero.StoreCustomiaztionInPlayer(data.playerCustomizables, data.playerCustomColors);
    if (hero.chosenGender != Chosen(Option::Gender).value) hero.ReinitializeAfterGenderChange();
    hero.ApplyCustomization();
    UIRoot::Get()->DeskPanel()->isPuppetActual = false;
    const bool isPageOpen = Object().IsActive() || UIRoot::Get()->WorkshopPanel()->Object().IsActive();
    if (!isPageOpen) return;
    sound->Play();
    ShowChoices();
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

void CustomizeHeroUI::ShowMarks() const {
    for (const Ref<CustomHeadBtn>& preset : headButtons) {
        const bool isUsualOne = actualySelectedBody == 0; // the usual man and woman share that number
        const bool isOfOtherGender = isUsualOne && preset->isFemale != actualySelectedGender;
        preset->selected2->SetActive(preset->headNumber == actualySelectedBody && !isOfOtherGender);
    }
    for (const Ref<CustomHeadBtn>& head :
         UIRoot::Get()->WorkshopPanel()->GetComponentsInChildren<CustomHeadBtn>(kInactiveToo))
        head->selected2->SetActive(head->headNumber == actualySelectedHead);
    for (const Ref<YourOwnHeadBtn>& own : yourOwnHeadButtons) own->selected->SetActive(own->id == idHeadButtonSelected);
}

// Reads the heads that the player made, and gives each a button. Their skins join the colours to choose from.
void CustomizeHeroUI::FillYourOwnHeads() {
    DisableYourOwnHeads();
    const Ref<WorkshopPanel> workshop = UIRoot::Get()->WorkshopPanel();
    if (!workshop) return;
    const std::vector<Ref<YourOwnHeadBtn>> buttons = workshop->GetComponentsInChildren<YourOwnHeadBtn>(kInactiveToo);
    for (PlayerMadeHead& head : ReadPlayerMadeHeads(buttons.size())) {
        if (head.skinColor) {
            SkinColors().push_back(*head.skinColor);
            ++Chosen(Paint::Skin).numElements;
        }
        const int place = yourOwnHeadsCount;
        const Ref<YourOwnHeadBtn> button = buttons[size_t(place)];
        button->SetButtonData(place, std::move(head));
        button->Object().SetActive(true);
        yourOwnHeadButtons.push_back(button);
        ++yourOwnHeadsCount;
    }
}

// Forgets the heads that the player made, with their skins.
void CustomizeHeroUI::DisableYourOwnHeads() {
    for (const Ref<YourOwnHeadBtn>& button : yourOwnHeadButtons) button->Object().SetActive(false);
    yourOwnHeadButtons.clear();
    yourOwnHeadsCount = 0;
    idHeadButtonSelected = -1;
    if (initialSkinColorsCount < std::ssize(SkinColors())) {
        SkinColors().resize(size_t(initialSkinColorsCount));
        Chosen(Paint::Skin).numElements = initialSkinColorsCount;
    }
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) hero->yourOwnIdx = -1;
}

void CustomizeHeroUI::OnYourOwnHeadBntClick(const Ref<YourOwnHeadBtn>& button) {
    Log("CustomizeUI.OnYourOwnHeadBntClick");
    idHeadButtonSelected = button->id;
    actualySelectedHead = GameData::FindInstance()->standardHeadCount;
    actualySelectedGender = button->head.isFemale;
    EditedHero()->GetPlayerCustomColor(Paint::SavedSkin).value = 0; // unless the head brings a colour
    WearRememberedLook();
}

void CustomizeHeroUI::PutOnYourOwnHead(PlatformerCharacter2D& hero, int id) const {
    const PlayerMadeHead& head = yourOwnHeadButtons.at(size_t(id))->head;
    hero.headByteData = head.files;
    for (size_t i = 0; i < head.files.size(); ++i) Log("HeadData", i, " : ", head.files[i].size());
    if (head.skinColor) {
        const int skin = int(std::ranges::find(SkinColors(), *head.skinColor) - SkinColors().begin());
        SetSkin(skin);
        hero.GetPlayerCustomColor(Paint::Skin).value = skin;
        hero.GetPlayerCustomColor(Paint::SavedSkin).value = skin;
    }
    hero.SetYourOwnHead(head.sprites[PlayerMadeHead::kNormal], id);
}

void CustomizeHeroUI::SetPlayerHeadScale(int playerIndex, float value) {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || size_t(playerIndex) >= session->players.size()) return;
    PlatformerCharacter2D& hero = *session->players[size_t(playerIndex)];
    hero.headScale = value;
    hero.ScaleHead();
}

void CustomizeHeroUI::HeadScaleSliderValueChanged(float position) {
    SetPlayerHeadScale(actualActivePlayerIndex, 1 + (position - kUsualHeadPosition) * kHeadScaleStep);
    UIRoot::Get()->DeskPanel()->isPuppetActual = false;
    ShowChoices();
}

float CustomizeHeroUI::GetHeadScaleSliderValue() const {
    return kUsualHeadPosition + (EditedHero()->headScale - 1) / kHeadScaleStep;
}
COMPONENT(CustomizeHeroUI)
