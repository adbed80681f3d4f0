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
    Chosen(Paint::Skin).value = Chosen(Paint::SavedSkin).value = value;
}

void CustomizeHeroUI::LoadLookOfHero() const {
    const PlatformerCharacter2D& hero = *EditedHero();
    for (size_t i = 0; i < hero.playerCustomizables.size(); ++i)
        Chosen(Option(i)).value = hero.playerCustomizables[i].value;
    for (size_t i = 0; i < hero.playerCustomColors.size(); ++i)
        Chosen(Paint(i)).value = hero.playerCustomColors[i].value;
}

void CustomizeHeroUI::RememberWornLook() {
    LoadLookOfHero();
    if (WearsLookOfMode(*EditedHero())) return;
    actualySelectedHead = Chosen(Option::Head).value;
    actualySelectedBody = Chosen(Option::Body).value;
    actualySelectedGender = Chosen(Option::Gender).value == 1;
    idHeadButtonSelected = EditedHero()->yourOwnIdx;
}

void CustomizeHeroUI::ProfileLoaded() {
    if (GameData::FindInstance()->knownLooks < 0) CheckForNewLooks();
    DressForGameMode();
}

bool CustomizeHeroUI::CheckForNewLooks() {
    const auto earned = std::ranges::count_if(headButtons, [](const auto& preset) { return preset->IsEarned(); });
    return int(earned) > std::exchange(GameData::FindInstance()->knownLooks, int(earned));
}

void CustomizeHeroUI::CustomHeadBtnOnClickChangeHead(int headNumber, int bodyNumber, bool female) {
    triedOn = nullptr;
    for (const Ref<CustomHeadBtn>& preset : headButtons)
        if (preset->headNumber == bodyNumber) triedOn = female || preset->IsEarned() ? nullptr : preset;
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

void CustomizeHeroUI::ChangeOnlyHead(int headNumber) {
    CustomHeadBtnOnClickChangeHead(headNumber, actualySelectedBody, actualySelectedGender);
}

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

bool CustomizeHeroUI::WearsBorrowedLook(PlatformerCharacter2D& hero) const {
    return &hero == EditedHero().Get() && (triedOn || WearsLookOfMode(hero));
}

void CustomizeHeroUI::TakeOffBorrowedLook() {
    if (WearsBorrowedLook(*EditedHero())) WearRememberedLook();
}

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

void CustomizeHeroUI::Wear(int headNumber, int bodyNumber, bool female) {
    PlatformerCharacter2D& hero = *EditedHero();
    hero.yourOwnIdx = -1;
    hero.isCustomHeadActive = false;
    LoadLookOfHero();
    Chosen(Option::Head).value = headNumber;
    Chosen(Option::Body).value = bodyNumber;
    Chosen(Option::Gender).value = female;
    if (headNumber >= GameData::FindInstance()->standardHeadCount && idHeadButtonSelected != -1) {
        PutOnYourOwnHead(hero, idHeadButtonSelected);
    } else if (Chosen(Paint::SavedSkin).value >= initialSkinColorsCount) {
        SetSkin(0); // that colour came with a player-made head
    }
    Commit(eventMenu_UpgradeHero_Look_Change);
}

void CustomizeHeroUI::Commit(const Ref<SoundEventEmitter>& sound) {
    PlatformerCharacter2D& hero = *EditedHero();
    const GameData& data = *GameData::FindInstance();
    // A heroine has one more hairstyle. She loses it when she becomes a hero, but not when she only tries one on.
    if ((Chosen(Option::Gender).value == 1) == actualySelectedGender)
        Chosen(Option::Hair).value = std::min(Chosen(Option::Hair).value, CountOf(Option::Hair) - 1);
    hero.StoreCustomiaztionInPlayer(data.playerCustomizables, data.playerCustomColors);
    if (hero.chosenGender != Chosen(Option::Gender).value) hero.ReinitializeAfterGenderChange();
    hero.ApplyCustomization();
    UIRoot::Get()->DeskPanel()->isPuppetActual = false;
    if (!Object().IsActive() && !UIRoot::Get()->WorkshopPanel()->Object().IsActive()) return;
    sound->Play();
    ShowChoices();
}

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
    for (const Ref<CustomHeadBtn>& preset : headButtons)
        preset->selected2->SetActive(preset->headNumber == actualySelectedBody &&
                                     (actualySelectedBody != 0 || preset->isFemale == actualySelectedGender));
    for (const Ref<CustomHeadBtn>& head :
         UIRoot::Get()->WorkshopPanel()->GetComponentsInChildren<CustomHeadBtn>(kInactiveToo))
        head->selected2->SetActive(head->headNumber == actualySelectedHead);
    for (const Ref<YourOwnHeadBtn>& own : yourOwnHeadButtons) own->selected->SetActive(own->id == idHeadButtonSelected);
}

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
        const Ref<YourOwnHeadBtn>& button = yourOwnHeadButtons.emplace_back(buttons[size_t(yourOwnHeadsCount)]);
        button->SetButtonData(yourOwnHeadsCount++, std::move(head));
        button->Object().SetActive(true);
    }
}

void CustomizeHeroUI::DisableYourOwnHeads() {
    for (const Ref<YourOwnHeadBtn>& button : std::exchange(yourOwnHeadButtons, {})) button->Object().SetActive(false);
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
        SetSkin(int(std::ranges::find(SkinColors(), *head.skinColor) - SkinColors().begin()));
        for (const Paint paint : {Paint::Skin, Paint::SavedSkin})
            hero.GetPlayerCustomColor(paint).value = Chosen(paint).value;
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
