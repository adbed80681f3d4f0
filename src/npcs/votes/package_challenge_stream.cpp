/*
 * Runs a vote in which the audience picks a blessing or a handicap for the first hero. The package
 * draws the options. Its window prices and shows them, marks the winner and, once the player
 * confirms, has the package apply it and take the gold. Both work on chosenPropertiesList: the
 * window writes the price of a blessing there, and Accept pays it. SetDisplayedPackage has to come
 * before a refresh, a vote or an accept, as these use the package that it stores. The device that
 * confirms tells the other, which accepts the same index.
 */
#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/input/input.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/blessings/package_blessing.h"
#include "npcs/votes/vote_ui.h"
#include "npcs/windows/confirm_prompt.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr int kVotedBlessingPrice = 50; // gold, or all that the heroes have
}

// Keeps its room shut until the audience has voted on a blessing or a handicap for the first hero.
class PackageChallengeStream : public PackageBlessingChoice {
public:
    void Start() override {
        player = OrFirstHero({});
        // Goes straight to InteractableItem, past any Start of the blessing classes in between,
        // and draws the options itself.
        InteractableItem::Start();
        chosenPropertiesList = ChooseProperties();
        // A room closing that is already on the object is kept as it is, so this adds no second
        // one.
        if (!GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->challengeBlockade = true;
    }

    void OpenUi() override {
        InteractableItem::OpenUi();
        if (ui) ui->SetDisplayedPackage(*this, player->playerIndex);
    }

    using PackageBlessing::Accept;
    void Accept(int index) {
        const BlessingProperty& voted = chosenPropertiesList.at(size_t(index));
        Bless(voted);
        // A blessing costs what RefreshBlessings last wrote into the option, which is also the
        // price on its button. It isn't worked out again here.
        SessionData::FindInstance()->Pay(voted.customPrice);
    }

    void ConsumePackage() override {
        if (consume) OpenBlockades();
        PackageBlessing::ConsumePackage();
    }

private:
    int PriceOf(const BlessingProperty&) const override { return kVotedBlessingPrice; }
};
COMPONENT(PackageChallengeStream)

// One option of the vote.
class TwitchBlessingBtn : public Component {
public:
    Ref<Label> parameterText, priceText;
    Ref<SceneObject> priceObject, rewardObject, chosenImage;
    Ref<Image> backgroundImage;
    std::array<Color, 2> possibleBackgroundColors; // of a handicap, of a blessing
    FIELDS(parameterText, priceText, priceObject, rewardObject, chosenImage, backgroundImage, possibleBackgroundColors)

    void DisplayBlessingBonus(const PackageBlessing::BlessingProperty& option) const { Display(option, true); }
    void DisplayChallengeBonus(const PackageBlessing::BlessingProperty& option) const { Display(option, false); }

private:
    void Display(const PackageBlessing::BlessingProperty& option, bool hasPrice) const {
        parameterText->text = PackageBlessing::Describe(option);
        priceText->text = std::to_string(option.customPrice);
        priceObject->SetActive(hasPrice);
        rewardObject->SetActive(!hasPrice);
        // As an index, false is 0 and true is 1, so an option with a price gets the second colour
        // and one with a reward the first.
        backgroundImage->color = possibleBackgroundColors[hasPrice];
    }
};
COMPONENT(TwitchBlessingBtn)

class ChallengeStreamUI : public VoteUI {
public:
    std::vector<Ref<TwitchBlessingBtn>> twitchBlessings;
    std::string instructionsKey; // each service has its own window
    FIELDS(twitchBlessings, instructionsKey)

    void Enabled() override {
        VoteUI::Enabled();
        // ApplyVote leaves the winner marked, so the marks of an earlier vote have to go when the
        // window opens again.
        for (const Ref<TwitchBlessingBtn>& option : twitchBlessings) option->chosenImage->SetActive(false);
        instructionsText->text = LocalizedText(instructionsKey);
    }

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int) override {
        // The index that the caller passes is ignored: the window is set up for the first hero,
        // whoever opened it.
        InteractableItemUI::SetDisplayedPackage(package, OrFirstHero({})->playerIndex);
        packageChallengeStream = package->GetComponent<PackageChallengeStream>();
        package->player = DisplayedHero();
        InteractableItem::AssignUIControl(DisplayedHero());
        RefreshBlessings();
    }

    void Update() override {
        // Read before VoteUI::Update, which can end the vote in this very frame. A Submit pressed
        // in that frame then doesn't confirm a result that the player hasn't seen yet.
        const bool wasDecided = gotResult;
        VoteUI::Update();
        if (wasDecided && IsOurs() && WasPressed("Submit")) OnClickSubmit();
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        VoteUI::RemoteActionTaken(actionIndex, json);
        // With kOptions at 3, actions 10 to 12 accept options 0 to 2. This calls DoAccept and not
        // OnClickSubmit, which would send the action back.
        if (actionIndex >= kFirstButtonAction && actionIndex < kFirstButtonAction + kOptions)
            DoAccept(actionIndex - kFirstButtonAction);
        // An empty message leaves the options alone. Otherwise they are replaced, and the buttons
        // and prices have to be done again.
        if (actionIndex == kBlessingsAction && !json.empty()) {
            packageChallengeStream->OverridePropertiesFromJson(json);
            RefreshBlessings();
        }
    }

    void DoDefaultTestAction() override { OnClickSubmit(); }

private:
    void RefreshBlessings() const {
        for (size_t i = 0; i < twitchBlessings.size(); ++i) {
            const bool isOffered = int(i) < packageChallengeStream->OfferCount();
            twitchBlessings[i]->Object().SetActive(isOffered);
            if (!isOffered) continue;
            // A reference, because the price set below must land in the package's own list, where
            // Accept reads it. With a copy, the button could show one price and the hero pay
            // another.
            PackageBlessing::BlessingProperty& option = packageChallengeStream->chosenPropertiesList[i];
            if (option.withReward) {
                twitchBlessings[i]->DisplayChallengeBonus(option);
            } else {
                // With 80 gold the price is 50, with 30 it is 30 and with none it is 0, so the
                // winning blessing can be paid for.
                option.customPrice = std::min(kVotedBlessingPrice, SessionData::FindInstance()->goldenInk);
                twitchBlessings[i]->DisplayBlessingBonus(option);
            }
        }
    }

    // A vote for an option that isn't shown counts for the first.
    void ApplyVote(int option) override {
        // With two options on offer, a win for index 2 becomes 0. With none on offer the result is
        // 0 as well, and DoAccept then skips Accept.
        intResult = option < packageChallengeStream->OfferCount() ? option : 0;
        const TwitchBlessingBtn& winner = *twitchBlessings.at(size_t(intResult));
        winner.chosenImage->SetActive(true);
        winner.GetComponent<Button>()->Select();
        // The other device only marks the winner and waits for the action that OnClickSubmit
        // sends.
        if (IsOurs()) ShowConfirmPrompt(*this, "Continue", [this] { OnClickSubmit(); });
    }

    void OnClickSubmit() {
        // The prompt, the Submit button and the test action all lead here, so a second
        // confirmation can come while the window is closing. It must not be sent or paid again.
        if (IsClosing()) return;
        TellPeer(kFirstButtonAction + intResult); // before the window closes on the other device
        DoAccept(intResult);
    }

    using VoteUI::DoAccept;
    // The room opens even when there was nothing left to vote on.
    void DoAccept(int buttonIndex) {
        if (IsClosing()) return;
        if (buttonIndex < packageChallengeStream->OfferCount()) packageChallengeStream->Accept(buttonIndex);
        ExitUI();
        packageChallengeStream->Leave();
    }

    Ref<PackageChallengeStream> packageChallengeStream;
    // Counted from 0. ApplyVote sets it to the winner, and OnClickSubmit sends and accepts it.
    int intResult = 1;
};
COMPONENT(ChallengeStreamUI)

class PackageChallengeTwitch : public PackageChallengeStream {
    // The packages of the two services differ only in the window they use.
    void ChooseUI() override { ui = UIRoot::Get()->twitchChallengeStreamUi; }
};
COMPONENT(PackageChallengeTwitch)

class PackageChallengeMixer : public PackageChallengeStream {
    void ChooseUI() override { ui = UIRoot::Get()->mixerChallengeStreamUi; }
};
COMPONENT(PackageChallengeMixer)
