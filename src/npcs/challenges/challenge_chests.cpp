// The chests of the General and the Ninja, which cost nothing and hold a challenge.
#include "engine/random.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "npcs/shops/package_chest.h"
#include "npcs/windows/mystery_chests_ui_root.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "ui/ui_root.h"

// A chest draws one of its possible challenges in Start and publishes the index through ToJson. An
// index received in jsonContent replaces that draw when the window is chosen.
class ChallengeChest : public PackageChest {
public:
    std::vector<PackageChallenge::RelatedChallenge> possibleChallenges;
    AUTHORED(possibleChallenges)

    GameData::Challenge* chosenChallenge = nullptr;
    GameData::ChallengeType chosenChallengeType{};

    void Start() override {
        PackageChest::Start();
        // The list needs at least one entry, because Choose looks the index up with at(), which
        // throws for an empty list.
        Choose(Random(0, int(possibleChallenges.size())));
    }

    std::string ToJson() override { return std::to_string(chosenIndex_); }

    void StartChallenge(PlatformerCharacter2D& hero) {
        // What was done for another chest's letter counts for this one, too, and each of them pays.
        if (!ChallengeLife::OwnerOf(*chosenChallenge)) ChallengeLife::Open(*chosenChallenge, hero);
        ChallengeLife::Add(*chosenChallenge, hero);
        ConsumePackage();
    }

protected:
    void Offer(const Ref<InteractableItemUI>& window) {
        // This has to come before the window opens, whose texts are read from chosenChallenge. If
        // Start drew 0 and jsonContent names 2, entry 2 is offered; without a usable index the 0
        // stands.
        if (const auto hostsChoice = InteractableItemUI::ParseIndex(jsonContent, int(possibleChallenges.size())))
            Choose(*hostsChoice);
        UseWindow(window);
    }

private:
    // The pointer leads into the profile's own record, so the required value set here is also what
    // the window's text and ChallengeLife get to see.
    void Choose(int index) {
        chosenIndex_ = index;
        const PackageChallenge::RelatedChallenge& entry = possibleChallenges.at(size_t(index));
        chosenChallengeType = entry.challenge;
        chosenChallenge = &entry.Record();
        chosenChallenge->requiredValue = entry.customChallengeValue;
    }

    int chosenIndex_ = 0;
};
COMPONENT(ChallengeChest)

class ChallengeChestUI : public ChallengeUI {
public:
    void Enabled() override {
        ChallengeUI::Enabled();
        challengeText->text = ChallengeTask(*Chest().chosenChallenge);
        challengeText01->text = ChallengeText(*Chest().chosenChallenge, ".Tip");
    }

    using ChallengeUI::DoAccept;
    // A press and the other device's message both end here, so each device starts the challenge
    // for itself. Calls during the closing animation are dropped, which keeps one chest from being
    // added twice.
    void DoAccept() override {
        if (IsClosing()) return;
        TellPeer(kStartAction);
        Chest().StartChallenge(*DisplayedHero());
        ChallengeUI::DoAccept();
    }
    void DoDefaultTestAction() override { DoAccept(); }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        ChallengeUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex == kStartAction) DoAccept();
    }

private:
    // Needs a displayed package that carries a ChallengeChest, as those opened through Offer do.
    ChallengeChest& Chest() const { return *displayedInteractableItem->GetComponent<ChallengeChest>(); }
};
COMPONENT(ChallengeChestUI)

class GeneralChestUI : public ChallengeChestUI {};
COMPONENT(GeneralChestUI)

class NinjaChestUI : public ChallengeChestUI {};
COMPONENT(NinjaChestUI)

class GeneralChest : public ChallengeChest {
    // Going through Offer instead of UseWindow directly is what lets the host's choice take
    // effect.
    void ChooseUI() override { Offer(UIRoot::Get()->mysteryChestsUiRoot->generalChestUI); }
};
COMPONENT(GeneralChest)

class NinjaChest : public ChallengeChest {
    void ChooseUI() override { Offer(UIRoot::Get()->mysteryChestsUiRoot->ninjaChestUi); }
};
COMPONENT(NinjaChest)
