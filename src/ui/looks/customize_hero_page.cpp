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
constexpr int kLipstickOfRandomLook = 3, kMakeupOfRandomLook = 0;
constexpr float kFadedRow = 0.35f; // alpha of a row that does nothing for the worn head
constexpr Prompt kRandomize{"Randomize", 3, 12}, kStepBack{"PreviousLook", 3, 13};

// Developer keys that dress the hero up for a trailer, each with guns that are held in another way.
constexpr std::pair<Key, Firearm::Holding> kTrailerKeys[] = {
    {Key::Digit5, Firearm::kPair}, {Key::Digit6, Firearm::kTwoHands}, {Key::Digit7, Firearm::kOneHand}};
constexpr int kTrailerGuns = 2, kTrailerArmorAndBlades = 10;

InteractableItem::Items FindInCatalogue(const auto& isWanted) {
    InteractableItem::Items wanted;
    for (const TemplateListWrapper& group : InteractableItem::Catalogue())
        for (const Ref<SceneObject>& item : group.list)
            if (isWanted(*item)) wanted.push_back(item);
    return wanted;
}

// The items are handed over without boxes, because a box only opens in a room.
void GiveRandomItems(const Ref<PlatformerCharacter2D>& hero, int count, const InteractableItem::Items& wanted) {
    constexpr int kIntoHand = -1;
    for (int i = 0; i < count; ++i) {
        const Ref<SceneObject> item = InteractableItem::CreateItem(RandomOf(wanted), hero, /*exactParameters=*/true);
        InteractableItem::PickUpItem(item, hero, kIntoHand, /*forceOverrideSlot=*/false);
    }
}

// Gives the hero guns that he holds in this way, and armour and blades that go with any.
void EquipForTrailer(const Ref<PlatformerCharacter2D>& hero, Firearm::Holding holding) {
    const auto isSuchGun = [holding](const SceneObject& item) {
        const Ref<Firearm> gun = item.GetComponent<Firearm>();
        return gun && gun->handHolding == holding;
    };
    const auto isArmorOrBlade = [](const SceneObject& item) {
        const ItemType type = item.GetComponent<ItemInfo>()->itemType;
        const bool isArmor = type <= ItemType::Shoulder; // the list of types begins with all armour
        return isArmor || type == ItemType::Melee;
    };
    GiveRandomItems(hero, kTrailerGuns, FindInCatalogue(isSuchGun));
    GiveRandomItems(hero, kTrailerArmorAndBlades, FindInCatalogue(isArmorOrBlade));
    hero->inventory->RecalculateModifiers();
}

// Returns the next or previous value of a row. After the last one comes the first.
int Stepped(int value, int count, bool goPrevious) {
    const int step = goPrevious ? count - 1 : 1;
    return (value + step) % count;
}

// Returns how many skins there are to choose from. The last one of the game's own is that of the special bodies.
int SkinsToChoose() {
    return CustomizeHeroUI::initialSkinColorsCount - 1;
}

// Returns a colour of a row's list; the last one for any number beyond.
Color ColorOf(CustomizeHeroUI::Paint paint, int number) {
    const std::vector<Color>& colors = GameData::FindInstance()->colorsLists.at(Index(paint)).colors;
    const size_t last = colors.size() - 1;
    return colors.at(std::min(size_t(number), last));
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

// Returns how many values a row has. A heroine has one more hairstyle.
int CustomizeHeroUI::CountOf(Option option) const {
    if (option == Option::Head) return yourOwnHeadsCount;
    const int count = Chosen(option).numElements;
    return option == Option::Hair && IsFemaleChosen() ? count + 1 : count;
}

// Steps a row of options forward or back. That of the head steps through those that the player made.
void CustomizeHeroUI::ChangeCustomizable(Option option, bool goPrevious) {
    if (option == Option::Head) return StepYourOwnHead(goPrevious);
    Chosen(option).value = Stepped(Chosen(option).value, CountOf(option), goPrevious);
    if (option == Option::Gender) actualySelectedGender = IsFemaleChosen(); // the hero keeps it, and isn't trying it on
    ApplyChoices(eventMenu_UpgradeHero_Look_Change);
}

// Puts on the next or previous one of the heads that the player made. Only the way forward begins anew.
void CustomizeHeroUI::StepYourOwnHead(bool goPrevious) {
    if (yourOwnHeadsCount == 0) return;
    const int before = std::max(idHeadButtonSelected - 1, 0);
    const int after = (idHeadButtonSelected + 1) % yourOwnHeadsCount;
    OnYourOwnHeadBntClick(yourOwnHeadButtons.at(size_t(goPrevious ? before : after)));
}

// Steps a row of colours forward or back. While a special body shows its own skin, `SavedSkin` has the chosen one.
void CustomizeHeroUI::ChangeColor(Paint paint, bool goPrevious) {
    if (paint == Paint::Skin) {
        const int chosenSkin = Chosen(Paint::SavedSkin).value;
        SetSkin(Stepped(chosenSkin, SkinsToChoose(), goPrevious));
    } else {
        GameData::Choice& color = Chosen(paint);
        color.value = Stepped(color.value, color.numElements, goPrevious);
    }
    ApplyChoices(eventMenu_UpgradeHero_Look_Change);
}

bool CustomizeHeroUI::MayRandomize() const {
    return !IsLocked() && !EditedHero()->isCustomHeadActive && !EditedHero()->customBody;
}

// Gives the hero a look by chance. Body, grenade and super power stay, because they have to be earned.
void CustomizeHeroUI::Randomize() {
    if (!MayRandomize()) return;
    for (const Option always : {Option::Hair, Option::Beard}) Chosen(always).value = Random(0, CountOf(always));
    for (const Option rare : {Option::Warpaint, Option::HeadAdd}) {
        const bool hasNone = Random(0, 2) == 0;
        Chosen(rare).value = hasNone ? 0 : Random(0, CountOf(rare));
    }
    SetSkin(Random(0, SkinsToChoose()));
    for (const Paint paint : {Paint::Hair, Paint::Warpaint}) Chosen(paint).value = Random(0, Chosen(paint).numElements);
    Chosen(Paint::Lipstick).value = kLipstickOfRandomLook; // this and the next are always the same
    Chosen(Paint::Makeup).value = kMakeupOfRandomLook;
    ApplyChoices(eventMenu_UpgradeHero_Look_Randomize);
}

// Shows what was chosen in each row of options, and which rows can be used.
void CustomizeHeroUI::RefreshCustomizables() const {
    for (const auto& [option, row] : Customizeables) {
        WriteOnRow(*row, "Name", LocalizedText("PlayerCustomizableType." + NameOf(option)));
        WriteOnRow(*row, "Value", TextOfValue(option));
        const bool hasChoice = option == Option::Beard ? !IsFemaleChosen() : CountOf(option) > 0;
        row->SetActive(hasChoice);
        SetRowUsable(*row, CanChange(option));
    }
}

// Returns what a row of options shows: "3/8", or a word for the gender.
std::string CustomizeHeroUI::TextOfValue(Option option) const {
    const int chosen = option == Option::Head ? idHeadButtonSelected : Chosen(option).value;
    const int number = chosen + 1; // players count from 1
    if (option == Option::Gender) return LocalizedText(Join("PlayerCustomizableType.Gender.Value.", number));
    return Join(number, "/", CountOf(option));
}

// Returns whether a row of options can be used. Gender and head can't be changed while the hero tries on a preset that
// he hasn't earned. All else, such as hair and beard, only the usual head has.
bool CustomizeHeroUI::CanChange(Option option) const {
    const bool isPageLocked = IsLocked();
    if (isPageLocked) return false;
    if (option == Option::Gender || option == Option::Head) return !triedOn;
    return WearsUsualHead();
}

// Hair, beard, paint and headgear are parts of the usual head.
bool CustomizeHeroUI::WearsUsualHead() const {
    return Chosen(Option::Head).value == 0;
}

// Shows the chosen colours, and which of them can be changed.
void CustomizeHeroUI::RefreshColors() const {
    for (const auto& [paint, row] : Colors) {
        WriteOnRow(*row, "Name", LocalizedText("PlayerColorType." + NameOf(paint)));
        row->FindChild("Swatch")->GetComponent<Image>()->color = ColorOf(paint, Chosen(paint).value);
        row->SetActive(IsOffered(paint));
        SetRowUsable(*row, CanChange(paint));
    }
}

// A head that the player made has a skin of its own.
bool CustomizeHeroUI::IsOffered(Paint paint) const {
    const bool wearsPlayerMadeHead = EditedHero()->yourOwnIdx != -1;
    return paint != Paint::Skin || !wearsPlayerMadeHead;
}

// All colours but the skin are those of hair and paint, which only the usual head has.
bool CustomizeHeroUI::CanChange(Paint paint) const {
    if (IsLocked()) return false;
    const bool hasSpecialBody = EditedHero()->customBody; // which has a skin of its own
    return paint == Paint::Skin ? !hasSpecialBody : WearsUsualHead();
}

// Nothing can be changed in the modes that have a hero of their own, nor on a client.
bool CustomizeHeroUI::IsLocked() const {
    const bool isHeroGiven = GameData::FindInstance()->gameMode > GameData::GameMode::Harder;
    return isHeroGiven || TorvexMultiplayer::IsClient();
}

// The other hero's look is chosen from now on. Before that the first one takes off what he may not keep.
void CustomizeHeroUI::SwapPlayer() {
    TakeOffBorrowedLook();
    constexpr int kSecondHero = 1;
    EditLookOf(actualActivePlayerIndex == kFirstHero ? kSecondHero : kFirstHero);
    ShowChoices();
}

void CustomizeHeroUI::ClickWorkshopPanel() {
    UIRoot::Get()->HandbookPanel()->tabToggleFunction(int(HandbookPanel::Page::Heads));
}

// Each row steps forward when it is clicked, and has a button that steps back.
void CustomizeHeroUI::Created() {
    const auto bind = [this](const SceneObject& row, const auto& step) {
        row.GetComponent<Button>()->clicked.Add(*this, [step] { step(false); });
        row.FindChild("Previous")->GetComponent<Button>()->clicked.Add(*this, [step] { step(true); });
    };
    for (const OptionRow& each : Customizeables)
        bind(*each.row, [this, option = each.option](bool goPrevious) { ChangeCustomizable(option, goPrevious); });
    for (const ColorRow& each : Colors)
        bind(*each.row, [this, paint = each.paint](bool goPrevious) { ChangeColor(paint, goPrevious); });
}

// Shows the edited hero's look. Where that can't be changed, the page is locked.
void CustomizeHeroUI::Enabled() {
    lockedGameObject->SetActive(IsLocked());
    GetComponent<CanvasGroup>()->interactable = !IsLocked();
    shownPrompts.reset();
    Log("OnEnterCustomization - ", actualySelectedHead, " pid=", actualActivePlayerIndex);
    EditLookOf(actualActivePlayerIndex);
    ShowChoices();
}

// Listens to the page's own buttons.
void CustomizeHeroUI::Update() {
    if (IsLocked()) return;
    KeepSelectionOn(Object(), lastSelectedGameObject);
    ShowPrompts();
    if (GameMaster::GetButtonDown("MenuAdditionalAction")) StepSelectedRowBack();
    if (GameMaster::GetButtonDown("MenuAdditionalAction2")) Randomize();
    HandleDeveloperKeys();
}

// Returns the button that steps the selected row back, or none when something else is selected.
Ref<SceneObject> CustomizeHeroUI::StepBackButton() const {
    return lastSelectedGameObject ? lastSelectedGameObject->FindChild("Previous") : nullptr;
}

void CustomizeHeroUI::StepSelectedRowBack() const {
    if (const Ref<SceneObject> back = StepBackButton()) back->GetComponent<Button>()->Click();
}

// Called in each frame. On touch screens there is no room for the prompt to step back, and each row has its own arrow.
void CustomizeHeroUI::ShowPrompts() {
    const InputKind device = UIButtons::DeviceInUse();
    const bool mayStepBack = StepBackButton() && device != InputKind::Touch;
    const Prompts wanted{.device = device, .mayRandomize = MayRandomize(), .mayStepBack = mayStepBack};
    if (shownPrompts != wanted) Show(wanted);
    shownPrompts = wanted;
}

// Shows only these prompts. The one to step back can't be clicked: the mouse would select other rows on its way there.
void CustomizeHeroUI::Show(const Prompts& wanted) {
    UIButtons& buttons = *Menu().buttons;
    buttons.DeactivateRightButtons();
    if (wanted.mayRandomize) buttons.Offer(buttons.RightButtons.at(0), kRandomize, *this, [this] { Randomize(); });
    if (wanted.mayStepBack) {
        const Ref<SceneObject>& prompt = buttons.RightButtons.at(1);
        buttons.SetSideButton(prompt, kStepBack);
        buttons.DisableButtonComponent(prompt);
    }
}

// Developers have keys for a quick change of looks, and for heroes who are filmed.
void CustomizeHeroUI::HandleDeveloperKeys() {
    const BuildVersion& build = *GameData::FindInstance()->BuildVersion();
    const bool isForDevelopers = build.isDevBuild || build.IsForTrailers();
    if (!isForDevelopers) return;
    if (Input::WasPressed(Key::Digit2)) ChangeCustomizable(Option::Gender, /*goPrevious=*/false);
    if (Input::WasPressed(Key::Digit3)) Randomize();
    for (const auto& [key, holding] : kTrailerKeys) {
        if (!Input::WasPressed(key)) continue;
        Randomize();
        EquipForTrailer(EditedHero(), holding);
        ShowChoices();
    }
}

// The player turns to another page. Unless it is that of the heads, where he goes on, the change of looks is over.
void CustomizeHeroUI::Disabled() {
    const bool isProgramEnding = !playerRender || !GameData::FindInstance() || !SessionData::FindInstance();
    if (isProgramEnding) return;
    Menu().buttons->DeactivateRightButtons();
    if (triedOn) WearRememberedLook();
    // The handbook has noted the next page before it closes this one.
    const HandbookPanel::Page nextPage = GetComponentInParent<HandbookPanel>(kInactiveToo)->currentTabToggleNr;
    if (nextPage != HandbookPanel::Page::Heads) OnExitFromCustomization();
}

// Called when both pages for looks are left. Everywhere else the profile's lists hold the first hero's look.
void CustomizeHeroUI::OnExitFromCustomization() {
    Log("OnExitFromCustomization - ", actualySelectedHead, " pid=", actualActivePlayerIndex);
    const bool isProgramEnding = !SessionData::FindInstance();
    if (isProgramEnding) return;
    if (actualActivePlayerIndex != kFirstHero) EditLookOf(kFirstHero);
}
