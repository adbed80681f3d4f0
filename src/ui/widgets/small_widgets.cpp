// Components of a few lines that content puts on widgets.
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "presentation/devices/android_input.h"
#include "progression/tutorial_ui.h"
#include "ui/widgets/localized_text_label.h"

// Shows the picture of the chosen game mode, or nothing for a mode without one.
class ChangeLogo : public Component {
public:
    std::vector<Asset<Sprite>> possibleLogos; // by mode; the last one stands for all further modes
    FIELDS(possibleLogos)

    void Created() override { image_ = GetComponent<Image>(); }
    void LateUpdate() override {
        const size_t mode = Index(GameData::FindInstance()->gameMode);
        image_->sprite = possibleLogos.at(std::min(possibleLogos.size() - 1, mode));
        image_->SetEnabled(bool(image_->sprite));
    }

private:
    Ref<Image> image_;
};
COMPONENT(ChangeLogo)

// Makes room while the controls for fingers are on the screen. Two heroes may have moved it, too.
class PlaceForFingers : public Component {
public:
    Vec2 shift;
    FIELDS(shift)

    // The buttons for thumbs keep their size on a narrow screen, where the HUD shrinks.
    void Update() override {
        const AndroidInput& thumbs = *GameMaster::gm->androidInput;
        const Vec2 home = Vec2(Object().LocalPosition()) - moved_;
        const float shrunk = thumbs.Object().WorldScale().y / Object().Parent()->WorldScale().y;
        const Vec2 way = thumbs.mobileView ? Vec2(shift.x, (home.y + shift.y) * shrunk - home.y) : Vec2();
        if (way == moved_) return;
        moved_ = way;
        Object().SetLocalPosition(home + way);
    }

private:
    Vec2 moved_; // so far
};
COMPONENT(PlaceForFingers)

// A picture that is another one in the partner's edition.
class RegionDependantTexture : public Component {
public:
    Asset<Sprite> regionTextureJapan;
    FIELDS(regionTextureJapan)

    void Created() override {
        if (GameData::FindInstance()->BuildVersion()->isVelmoroBuild)
            GetComponent<Image>()->sprite = regionTextureJapan;
    }
};
COMPONENT(RegionDependantTexture)

// Lets a button draw attention to itself until the player has used it once. The profile remembers that.
class ChangeAnimatorAfterUsage : public Component, public SubmitHandler, public ClickHandler {
public:
    int tutorialStep = 0; // a ContextualTutorialStep
    FIELDS(tutorialStep)
    NEEDS("parameters: Used")

    void Enabled() override { Show(); }
    void Submitted() override {
        TutorialUI::SetFollowed(TutorialUI::Hint(tutorialStep));
        Show();
    }
    void Clicked(const Pointer&) override { Submitted(); }

private:
    void Show() { GetComponent<Animator>()->SetBool("Used", TutorialUI::WasFollowed(TutorialUI::Hint(tutorialStep))); }
};
COMPONENT(ChangeAnimatorAfterUsage)

// Shows an item that a beaten boss has unlocked.
class BossItemUnlockedPreview : public Component {
public:
    struct UnlockedItem {
        Asset<Sprite> itemIcon;
        std::string itemName; // its group
    };
    Ref<Text> itemNameText;
    Ref<Image> itemIconImage;
    FIELDS(itemNameText, itemIconImage)

    void DisplayedItem(const UnlockedItem& item) const {
        itemNameText->text = LocalizedText("UnlockedItems.Group." + item.itemName);
        itemIconImage->sprite = item.itemIcon;
    }
};
COMPONENT(BossItemUnlockedPreview)

// Names the button with which a bug is reported.
class ReportBugsPanel : public Component {
public:
    Ref<Button> bugsPanelButton;
    FIELDS(bugsPanelButton)
};
COMPONENT(ReportBugsPanel)

// Holds the pictures for an entry of a list that is being downloaded.
class EntryDownloadState : public Component {
public:
    CLASS_ENUM(State, None, Loading, Finished)

    Asset<Sprite> downloadedSprite, downloadingSprite;
    State state = State::None;
    Ref<Image> image;
    bool stateChanged = false;
    FIELDS(downloadedSprite, downloadingSprite, state, image, stateChanged)
};
COMPONENT(EntryDownloadState)
