// The rows of options and colours, and how the page is entered, used and left.
#include "combat/firearm.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/looks/hero_picture.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

namespace {
constexpr int kRandomLipstick = 3;
constexpr float kFadedRow = 0.35f; // alpha of a row that does nothing for the worn head
constexpr int kPromptImage = 3, kRandomizeAction = 12, kStepBackAction = 13;

// Developer keys that dress the hero up for a trailer, each with guns that are held in another way.
constexpr std::pair<Key, Firearm::Holding> kTrailerKeys[] = {
    {Key::Digit5, Firearm::kPair}, {Key::Digit6, Firearm::kTwoHands}, {Key::Digit7, Firearm::kOneHand}};
constexpr int kTrailerGuns = 2, kTrailerArmorAndBlades = 10;

// The items are handed over without boxes, because a box only opens in a room.
void GiveRandomItems(const Ref<PlatformerCharacter2D>& hero, int count, const auto& isWanted) {
    InteractableItem::Items wanted;
    for (const TemplateListWrapper& group : InteractableItem::Catalogue())
        for (const Ref<SceneObject>& item : group.list)
            if (isWanted(*item)) wanted.push_back(item);
    for (int i = 0; i < count; ++i)
        InteractableItem::PickUpItem(InteractableItem::CreateItem(RandomOf(wanted), hero, true), hero, -1, false);
}

void EquipForTrailer(const Ref<PlatformerCharacter2D>& hero, Firearm::Holding holding) {
    GiveRandomItems(hero, kTrailerGuns, [holding](const SceneObject& item) {
        const Ref<Firearm> gun = item.GetComponent<Firearm>();
        return gun && gun->handHolding == holding;
    });
    GiveRandomItems(hero, kTrailerArmorAndBlades, [](const SceneObject& item) {
        const ItemType type = item.GetComponent<ItemInfo>()->itemType;
        return type <= ItemType::Shoulder || type == ItemType::Melee;
    });
    hero->inventory->RecalculateModifiers();
}

int Stepped(int value, int count, bool goPrevious) {
    return (value + (goPrevious ? count - 1 : 1)) % count;
}

void WriteOnRow(const SceneObject& row, const char* label, std::string text) {
    row.FindChild(label)->GetComponent<Text>()->text = std::move(text);
}

void SetRowUsable(const SceneObject& row, bool isUsable) {
    CanvasGroup& group = *row.GetComponent<CanvasGroup>();
    group.interactable = isUsable;
    group.alpha = isUsable ? 1 : kFadedRow;
}
}

int CustomizeHeroUI::CountOf(Option option) const {
    if (option == Option::Head) return yourOwnHeadsCount;
    const bool hasOneMore = option == Option::Hair && Chosen(Option::Gender).value == 1;
    return Chosen(option).numElements + hasOneMore;
}

void CustomizeHeroUI::ChangeCustomizable(Option option, bool goPrevious) {
    if (option == Option::Head) return StepYourOwnHead(goPrevious);
    Chosen(option).value = Stepped(Chosen(option).value, CountOf(option), goPrevious);
    if (option == Option::Gender) actualySelectedGender = Chosen(option).value == 1;
    Commit(eventMenu_UpgradeHero_Look_Change);
}

void CustomizeHeroUI::StepYourOwnHead(bool goPrevious) {
    if (yourOwnHeadsCount == 0) return;
    const int next =
        goPrevious ? std::max(idHeadButtonSelected - 1, 0) : (idHeadButtonSelected + 1) % yourOwnHeadsCount;
    OnYourOwnHeadBntClick(yourOwnHeadButtons.at(size_t(next)));
}

// The last skin is that of the special bodies, and can't be chosen.
void CustomizeHeroUI::ChangeColor(Paint paint, bool goPrevious) {
    if (paint == Paint::Skin)
        SetSkin(Stepped(Chosen(Paint::SavedSkin).value, initialSkinColorsCount - 1, goPrevious));
    else
        Chosen(paint).value = Stepped(Chosen(paint).value, Chosen(paint).numElements, goPrevious);
    Commit(eventMenu_UpgradeHero_Look_Change);
}

bool CustomizeHeroUI::MayRandomize() const {
    return !IsLocked() && !EditedHero()->isCustomHeadActive && !EditedHero()->customBody;
}

// Body, grenade and super power stay, because they have to be earned.
void CustomizeHeroUI::Randomize() {
    if (!MayRandomize()) return;
    for (const Option option : {Option::Hair, Option::Beard}) Chosen(option).value = Random(0, CountOf(option));
    for (const Option option : {Option::Warpaint, Option::HeadAdd})
        Chosen(option).value = Random(0, 2) == 0 ? 0 : Random(0, CountOf(option));
    SetSkin(Random(0, initialSkinColorsCount - 1));
    for (const Paint paint : {Paint::Hair, Paint::Warpaint}) Chosen(paint).value = Random(0, Chosen(paint).numElements);
    Chosen(Paint::Lipstick).value = kRandomLipstick;
    Chosen(Paint::Makeup).value = 0;
    Commit(eventMenu_UpgradeHero_Look_Randomize);
}

// Hair, beard, paint and headgear are parts of the usual head.
void CustomizeHeroUI::RefreshCustomizables() const {
    const bool isFemale = Chosen(Option::Gender).value == 1;
    for (const auto& [option, row] : Customizeables) {
        const int number = 1 + (option == Option::Head ? idHeadButtonSelected : Chosen(option).value);
        WriteOnRow(*row, "Name", LocalizedText("PlayerCustomizableType." + NameOf(option)));
        WriteOnRow(*row, "Value",
                   option == Option::Gender ? LocalizedText(Join("PlayerCustomizableType.Gender.Value.", number))
                                            : Join(number, "/", CountOf(option)));
        row->SetActive(option == Option::Beard ? !isFemale : CountOf(option) > 0);
        const bool fitsAnyHead = option == Option::Gender || option == Option::Head;
        SetRowUsable(*row, !IsLocked() && (fitsAnyHead ? !triedOn : Chosen(Option::Head).value == 0));
    }
}

void CustomizeHeroUI::RefreshColors() const {
    const PlatformerCharacter2D& hero = *EditedHero();
    for (const auto& [paint, row] : Colors) {
        const std::vector<Color>& palette = GameData::FindInstance()->colorsLists.at(Index(paint)).colors;
        WriteOnRow(*row, "Name", LocalizedText("PlayerColorType." + NameOf(paint)));
        row->FindChild("Swatch")->GetComponent<Image>()->color =
            palette.at(std::min(size_t(Chosen(paint).value), palette.size() - 1));
        row->SetActive(paint != Paint::Skin || hero.yourOwnIdx == -1);
        SetRowUsable(*row, !IsLocked() && (paint == Paint::Skin ? !hero.customBody : Chosen(Option::Head).value == 0));
    }
}

bool CustomizeHeroUI::IsLocked() const {
    return GameData::FindInstance()->gameMode > GameData::GameMode::Harder || TorvexMultiplayer::IsClient();
}

void CustomizeHeroUI::SwapPlayer() {
    TakeOffBorrowedLook();
    actualActivePlayerIndex = (actualActivePlayerIndex + 1) % int(SessionData::FindInstance()->players.size());
    RememberWornLook();
    ShowChoices();
}

void CustomizeHeroUI::ClickWorkshopPanel() {
    UIRoot::Get()->HandbookPanel()->tabToggleFunction(int(HandbookPanel::Page::Heads));
}

void CustomizeHeroUI::Created() {
    const auto bind = [this](const SceneObject& row, const auto& step) {
        row.GetComponent<Button>()->clicked.Add(*this, [step] { step(false); });
        row.FindChild("Previous")->GetComponent<Button>()->clicked.Add(*this, [step] { step(true); });
    };
    for (const OptionRow& each : Customizeables)
        bind(*each.row, [this, option = each.option](bool back) { ChangeCustomizable(option, back); });
    for (const ColorRow& each : Colors)
        bind(*each.row, [this, paint = each.paint](bool back) { ChangeColor(paint, back); });
}

void CustomizeHeroUI::Enabled() {
    lockedGameObject->SetActive(IsLocked());
    GetComponent<CanvasGroup>()->interactable = !IsLocked();
    shownPrompts.reset();
    Log("OnEnterCustomization - ", actualySelectedHead, " pid=", actualActivePlayerIndex);
    RememberWornLook();
    ShowChoices();
}

void CustomizeHeroUI::Update() {
    if (IsLocked()) return;
    KeepSelectionOn(Object(), lastSelectedGameObject);
    ShowPrompts();
    if (GameMaster::GetButtonDown("MenuAdditionalAction")) StepSelectedRowBack();
    if (GameMaster::GetButtonDown("MenuAdditionalAction2")) Randomize();
    HandleDeveloperKeys();
}

// Returns none unless a row is selected.
Ref<SceneObject> CustomizeHeroUI::StepBackButton() const {
    return lastSelectedGameObject ? lastSelectedGameObject->FindChild("Previous") : nullptr;
}

void CustomizeHeroUI::StepSelectedRowBack() const {
    if (const Ref<SceneObject> back = StepBackButton()) back->GetComponent<Button>()->Click();
}

// Touch screens show no prompt for stepping back: there is no room for it, and each row has its own arrow.
void CustomizeHeroUI::ShowPrompts() {
    const InputKind device = UIButtons::DeviceInUse();
    const bool stepsBack = StepBackButton() && device != InputKind::Touch;
    const std::tuple wanted(MayRandomize(), stepsBack, device);
    if (std::exchange(shownPrompts, wanted) == wanted) return;

    UIButtons& prompts = *Menu().buttons;
    const Ref<SceneObject>&randomize = prompts.RightButtons.at(0), &stepBack = prompts.RightButtons.at(1);
    prompts.DeactivateRightButtons();
    if (MayRandomize())
        prompts.Offer(randomize, {"Randomize", kPromptImage, kRandomizeAction}, *this, [this] { Randomize(); });
    if (!stepsBack) return;
    prompts.SetSideButton(stepBack, {"PreviousLook", kPromptImage, kStepBackAction});
    prompts.DisableButtonComponent(stepBack); // the mouse would select other rows on its way there
}

void CustomizeHeroUI::HandleDeveloperKeys() {
    const BuildVersion& build = *GameData::FindInstance()->BuildVersion();
    if (!build.isDevBuild && !build.IsForTrailers()) return;
    if (Input::WasPressed(Key::Digit2)) ChangeCustomizable(Option::Gender, false);
    if (Input::WasPressed(Key::Digit3)) Randomize();
    for (const auto& [key, holding] : kTrailerKeys) {
        if (!Input::WasPressed(key)) continue;
        Randomize();
        EquipForTrailer(EditedHero(), holding);
        ShowChoices();
    }
}

void CustomizeHeroUI::Disabled() {
    if (!playerRender || !GameData::FindInstance() || !SessionData::FindInstance()) return; // the program ends
    Menu().buttons->DeactivateRightButtons();
    if (triedOn) WearRememberedLook();
    if (GetComponentInParent<HandbookPanel>(kInactiveToo)->currentTabToggleNr != HandbookPanel::Page::Heads)
        OnExitFromCustomization();
}

// Outside the handbook, the profile's lists and the remembered preset are the first hero's.
void CustomizeHeroUI::OnExitFromCustomization() {
    Log("OnExitFromCustomization - ", actualySelectedHead, " pid=", actualActivePlayerIndex);
    if (std::exchange(actualActivePlayerIndex, 0) != 0 && SessionData::FindInstance()) RememberWornLook();
}
