#include "ui/looks/workshop_panel.h"

#include "core/game_master.h"
#include "engine/log.h"
#include "engine/ui/image.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/looks/custom_head_btn.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/looks/hero_picture.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

void YourOwnHeadBtn::SetButtonData(int place, PlayerMadeHead data) {
    id = place;
    head = std::move(data);
    icon->sprite = head.sprites.at(PlayerMadeHead::kNormal);
}

void YourOwnHeadBtn::OnClick() {
    Log("OnYourOwnHeadBtnClick");
    CustomizeHeroUI::Find()->OnYourOwnHeadBntClick(*this);
}
COMPONENT(YourOwnHeadBtn)

void WorkshopPanel::BackToLook() {
    UIRoot::Get()->HandbookPanel()->tabToggleFunction(int(HandbookPanel::Page::Look));
}

void WorkshopPanel::Created() {
    customizeUI = CustomizeHeroUI::Find();
    const auto scaleHead = [this](float position) { customizeUI->HeadScaleSliderValueChanged(position); };
    yourOwnHeadSlider->changed.Add(*this, scaleHead);
}

void WorkshopPanel::Enabled() {
    folderText->text = PlayerMadeHeadsFolder();
    customizeUI->ShowChoices();
}

void WorkshopPanel::Update() {
    const bool wearsPlayerMadeHead = customizeUI->EditedHero()->yourOwnIdx != -1; // only these can be scaled
    yourOwnHeadSlider->Object().SetActive(wearsPlayerMadeHead);
    yourOwnHeadSlider->SetValue(customizeUI->GetHeadScaleSliderValue());
    KeepSelectionOn(Object(), lastSelectedGameObject);
}

// The player leaves the page of the heads. On the page of the looks he goes on with the same hero.
void WorkshopPanel::Disabled() {
    const Ref<HandbookPanel> book = GetComponentInParent<HandbookPanel>(kInactiveToo);
    const bool goesOnWithLook = book->currentTabToggleNr == HandbookPanel::Page::Look;
    if (customizeUI && !goesOnWithLook) customizeUI->OnExitFromCustomization();
}
COMPONENT(WorkshopPanel)

// Makes a button for the head of each preset, which is locked as long as the preset is.
class CustomHeadsPreviewUI : public Component {
public:
    Ref<SceneObject> gridButtonPrefab, gridParentTransform;
    std::vector<std::string> headsNamesList; // keys, by the number of the head
    FIELDS(gridButtonPrefab, gridParentTransform, headsNamesList)

    void Start() override {
        CustomizeHeroUI& looks = *CustomizeHeroUI::Find();
        for (const Ref<CustomHeadBtn>& preset : looks.headButtons)
            if (!preset->isFemale) AddHeadOf(*preset); // a heroine's own head has the same number as a hero's
        looks.ShowChoices();
    }

private:
    void AddHeadOf(const CustomHeadBtn& preset) {
        const Ref<SceneObject> button = Instantiate(gridButtonPrefab, gridParentTransform);
        button->FindChild("Icon")->GetComponent<Image>()->sprite =
            preset.Object().FindChild("Icon")->GetComponent<Image>()->sprite;
        LocalizedTextLabel& name = *button->GetComponentInChildren<LocalizedTextLabel>();
        name.localizedKey = headsNamesList.at(size_t(preset.headNumber));
        name.UpdateText();

        CustomHeadBtn& head = *button->GetComponent<CustomHeadBtn>();
        head.headNumber = preset.headNumber;
        head.requiredComic = preset.requiredComic;
        head.requiredCombo = preset.requiredCombo;
        head.requiredGameMode = preset.requiredGameMode;
        head.CheckIfUnlocked();
    }
};
COMPONENT(CustomHeadsPreviewUI)

// Shows one of several pages. The triggers leaf through them, one page for each press.
class HeroLookPanel : public Component {
public:
    std::vector<Ref<SceneObject>> pages;
    std::vector<Ref<SceneObject>> triggers; // their pictures, for players who have some
    FIELDS(pages, triggers)
    OPERATIONS(ChangePage)

    void ChangePage(bool goPrevious) {
        const size_t next = goPrevious ? iPage + pages.size() - 1 : iPage + 1;
        activePage(next % pages.size());
    }

    void Enabled() override { activePage(iPage); }
    void Update() override {
        for (const Ref<SceneObject>& trigger : triggers) trigger->SetActive(UIButtons::DeviceInUse() == InputKind::Pad);
        const float axis = GameMaster::GetAxisRaw("MenuTriggersBrowse"); // below 0 for the left trigger
        const bool isNewPress = axis != 0 && previousAxisInput == 0;
        previousAxisInput = axis;
        if (!isNewPress) return;
        ChangePage(axis < 0);
        Log(iPage);
    }

private:
    void activePage(size_t page) {
        iPage = page;
        for (size_t i = 0; i < pages.size(); ++i) pages[i]->SetActive(i == page);
    }

    size_t iPage = 0;
    float previousAxisInput = 0;
};
COMPONENT(HeroLookPanel)
