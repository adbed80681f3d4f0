// The General and the Ninja who wait in the first room of a page, and keep it closed until a hero has answered.
#include "common/current.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "progression/challenge_life.h"
#include "ui/hud/challenge_views.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr int kGoldOfGeneral = 300, kGoldOfNinja = 350;
// Columns count from 0, so a target never waits in columns 0 and 1.
constexpr int kFirstTargetColumn = 2;
constexpr int kLargestGoal = 1000; // the highest required value that is taken from the other device

using IntPair = std::pair<int, int>;

// Only the device of the opener's own player sends, and only in an online game. The pair {4, 30}
// travels as "4|30", the form that ParsePair reads.
void SendPair(int action, const PlatformerCharacter2D& opener, IntPair numbers) {
    if (opener.isLocalPlayer && TorvexMultiplayer::Get()->isOnlineMultiplayer)
        InteractableItemUIActionMessage::Send(action, Join(numbers.first, '|', numbers.second));
}

// Reads "a|b", each from 0 to below its limit.
std::optional<IntPair> ParsePair(std::string_view text, IntPair limits) {
    const std::vector<std::string> parts = CommonTools::Split(text, '|');
    if (parts.size() == 2) {
        const std::optional<int> first = InteractableItemUI::ParseIndex(parts[0], limits.first);
        const std::optional<int> second = InteractableItemUI::ParseIndex(parts[1], limits.second);
        // Both halves must be valid. If one is unreadable or out of range, the whole pair is
        // dropped, so no caller ever gets half an answer.
        if (first && second) return IntPair{*first, *second};
    }
    LogWarning("Dropped the other player's unreadable challenge");
    return {};
}

// Returns the cells of the page in whose rooms the enemy of a contract may wait. Rooms without a fit enemy are the last
// choice, because a contract there could only run out.
std::vector<IntPair> CellsForATarget() {
    const World& world = *World::FindInstance();
    std::vector<IntPair> cells, cellsWithTarget;
    for (int x = kFirstTargetColumn; x < world.worldWidth; ++x)
        for (int y = 0; y < world.worldHeight; ++y) {
            // A cell can be empty, so the room is tested before anything is asked of it.
            const World::Room room = world.GetLevelFromGridPosition({float(x), float(y)});
            const bool suits = room && SuitsContract(*room) && !room->isGoldLevel;
            if (!suits) continue;
            cells.emplace_back(x, y);
            if (HasPossibleTarget(*room)) cellsWithTarget.emplace_back(x, y);
        }
    // With five fit rooms of which two hold a possible target, only those two are returned; with
    // none of these, all five. The list is empty only when no room fits at all, and callers have
    // to check for that.
    return cellsWithTarget.empty() ? cells : cellsWithTarget;
}

// ContractKillsManyEnemies isn't among them: it counts kills and needs no room of its own, so it
// can be offered even where CellsForATarget finds nothing.
bool HasOneTarget(GameData::ChallengeType type) {
    return type == GameData::ChallengeType::ContractKill ||
           type == GameData::ChallengeType::ContractKillWithExtendingTime;
}
}

// Draws its offer as soon as it starts, and closes the room. The window then ends it in one of two
// ways: StartChallenge when the hero accepts, or ConsumePackage alone when he declines. Subclasses
// choose the window, and in BeginFor the kind of challenge component and the gold.
class PageChallengeGiver : public PackageChallenge {
public:
    void Start() override {
        PackageChallenge::Start();
        const std::vector<RelatedChallenge> offers = PossibleOffers();
        const RelatedChallenge& offer = RandomOf(offers);
        SetChosenChallenge(offer.challenge, offer.customChallengeValue);
        // The blockade lasts until ConsumePackage opens the room, so each way of answering has to
        // end there.
        Object().AddComponent<RoomClosing>()->challengeBlockade = true;
    }

    void OpenPackage() override {
        PackageChallenge::OpenPackage();
        // Each device has drawn for itself in Start, so the two offers can differ. The opener's
        // counts: the other window takes over its type and its required value in AdoptOffer.
        SendPair(kOfferAction, *player, {int(chosenChallengeType), chosenChallenge->requiredValue});
    }

    void StartChallenge() override {
        // Without this, a second call would begin the challenge twice. The window also reads the
        // flag, to refuse an offer that comes too late.
        if (started) return;
        started = true;
        // BeginFor is virtual and sets what differs between the givers. What holds for every page
        // challenge is set here afterwards.
        const Ref<ChallengeComponent> running = BeginFor(*player);
        running->isPageChallenge = running->dropReward = true;
        ConsumePackage();
    }

    void ConsumePackage() override {
        OpenRoom();
        Vanish();
    }

private:
    // In a continued run he stands by his offer. Elsewhere it is another one than on the page before, if there is one.
    std::vector<RelatedChallenge> PossibleOffers() const {
        // Works on a copy, because AdoptOffer later checks the peer's offer against the full list.
        std::vector<RelatedChallenge> offers = relatedChallenges;
        // This comes before the comparison with the last page, so that a contract without a
        // possible room doesn't count as another choice below.
        if (CellsForATarget().empty())
            std::erase_if(offers, [](const RelatedChallenge& offer) { return HasOneTarget(offer.challenge); });

        const auto wasLast = [](const RelatedChallenge& offer) {
            return offer.challenge == World::FindInstance()->lastChosenPageChallengeType;
        };
        const bool standsByOffer = IsContinuing() && std::ranges::any_of(offers, wasLast);
        // Say the offers are A, B and C, and B was last. A new page leaves A and C, and a
        // continued run leaves only B. If B is the only offer, hasOthers is false and B stays, so
        // the list isn't emptied here.
        const bool hasOthers = !std::ranges::all_of(offers, wasLast);
        if (standsByOffer)
            std::erase_if(offers, std::not_fn(wasLast));
        else if (hasOthers)
            std::erase_if(offers, wasLast);
        return offers;
    }

    virtual Ref<ChallengeComponent> BeginFor(PlatformerCharacter2D& hero) {
        return ChallengeLife::Begin(*chosenChallenge, hero);
    }
};
COMPONENT(PageChallengeGiver)

class PackageGeneralPageChallenge : public PageChallengeGiver {
    void ChooseUI() override { UseWindow("GeneralPageChallengeUI"); }

    Ref<ChallengeComponent> BeginFor(PlatformerCharacter2D& hero) override {
        using enum GameData::ChallengeType;
        Ref<ChallengeComponent> running;
        // Only this type needs the timed component; the others run with the default one.
        if (chosenChallengeType == PageClearLimitedTime)
            running = ChallengeLife::Begin<PageTimedChallengeComponent>(*chosenChallenge, hero);
        else
            running = ChallengeLife::Begin(*chosenChallenge, hero);
        running->legandaryReward = chosenChallengeType == PageClearWithoutHit;
        running->goldReward = kGoldOfGeneral;
        return running;
    }
};
COMPONENT(PackageGeneralPageChallenge)

class PackageNinjaChallenge : public PageChallengeGiver {
public:
    // Used by both devices: by the one that draws the room, and by the other when the room's cell
    // arrives. Contract, room and map marker are set together, so they agree. An empty cell
    // changes nothing.
    static void SetTargetLevel(ContractKillChallengeComponent& challengeComponent, World& world, int levelX,
                               int levelY) {
        const World::Room room = world.levelsGrid.At(levelX, levelY);
        if (!room) return;
        challengeComponent.chosenTargetLevel = room;
        room->hasNinjaTarget = true;
        world.worldMap->PlaceNinjaChallengeMarker(room, levelX, levelY);
    }

private:
    void ChooseUI() override { UseWindow("NinjaPageChallengeUi"); }

    Ref<ChallengeComponent> BeginFor(PlatformerCharacter2D& hero) override {
        Ref<ChallengeComponent> running;
        if (HasOneTarget(chosenChallengeType)) {
            running = AddContract(hero);
        } else if (chosenChallengeType == GameData::ChallengeType::ContractKillsManyEnemies) {
            // Kept in its own type first, because enemiesToKill has to be set before it is handed
            // on as a plain ChallengeComponent.
            const auto contract = ChallengeLife::Begin<ContractManyEnemiesChallengeComponent>(*chosenChallenge, hero);
            contract->enemiesToKill = chosenChallenge->requiredValue;
            running = contract;
        } else {
            running = ChallengeLife::Begin(*chosenChallenge, hero);
        }
        running->goldReward = kGoldOfNinja;
        return running;
    }

    // Both devices begin the contract, but only the one of the hero's player draws a room. On the
    // other the contract has no target until kTargetRoomAction brings the cell.
    Ref<ChallengeComponent> AddContract(PlatformerCharacter2D& hero) const {
        const auto contract = ChallengeLife::Begin<ContractKillChallengeComponent>(*chosenChallenge, hero);
        contract->extendedTime = chosenChallengeType == GameData::ChallengeType::ContractKillWithExtendingTime;
        if (const std::vector<IntPair> cells = CellsForATarget(); player->isLocalPlayer && !cells.empty()) {
            const IntPair cell = RandomOf(cells);
            SetTargetLevel(*contract, *World::FindInstance(), cell.first, cell.second);
            SendPair(kTargetRoomAction, *player, cell);
        }
        return contract;
    }
};
COMPONENT(PackageNinjaChallenge)

class PageChallengeUI : public ChallengeUI {
public:
    std::string greetingKey;
    FIELDS(greetingKey)

    void Enabled() override {
        ChallengeUI::Enabled();
        welcomeText->text = LocalizedText(greetingKey);
        RefreshDisplayedChallenge();
    }

    // Runs when the window opens and again after AdoptOffer, since the peer's offer can replace
    // the text already shown.
    void RefreshDisplayedChallenge() override {
        const GameData::Challenge& challenge = *Giver().chosenChallenge;
        challengeText->text = ChallengeTask(challenge);
        challengeText01->text = Giver().chosenChallengeType == GameData::ChallengeType::PageClearLimitedTime
                                    ? ""
                                    : ChallengeText(challenge, ".Tip", ShownNumber(challenge.challengeTime));
    }

    using ChallengeUI::DoAccept;
    // Runs for the player's own click and for the peer's kAcceptAction alike. IsClosing stops a
    // second answer.
    void DoAccept() override {
        if (IsClosing()) return;
        TellPeer(kAcceptAction); // first, so that the peer has the contract when its room is named
        Giver().StartChallenge();
        ChallengeUI::DoAccept();
    }

    // Starts nothing, but still consumes the package, because that is what opens the room.
    void Decline() override {
        if (IsClosing()) return;
        TellPeer(kDeclineAction);
        Giver().ConsumePackage();
        ChallengeUI::Decline();
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        ChallengeUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex == kAcceptAction) DoAccept();
        if (actionIndex == kDeclineAction) Decline();
        // Once the challenge runs, a late offer must not change the type and value it was begun
        // with.
        if (actionIndex == kOfferAction && !Giver().started) AdoptOffer(json);
    }

private:
    PackageChallenge& Giver() const { return *displayedInteractableItem->GetComponent<PackageChallenge>(); }

    void AdoptOffer(std::string_view text) {
        // Limits are exclusive, hence the + 1: a required value of 1000 is accepted, and 1001 is
        // dropped. The type must also be one that this giver has in his own list.
        const auto offer = ParsePair(text, {int(GameData::ChallengeType::NumChallenges), kLargestGoal + 1});
        if (!offer || !std::ranges::count(Giver().relatedChallenges, GameData::ChallengeType(offer->first),
                                          &PackageChallenge::RelatedChallenge::challenge))
            return;
        Giver().SetChosenChallenge(GameData::ChallengeType(offer->first), offer->second);
        RefreshDisplayedChallenge();
    }
};
COMPONENT(PageChallengeUI)

class GeneralPageChallengeUI : public PageChallengeUI {};
COMPONENT(GeneralPageChallengeUI)

class NinjaPageChallengeUi : public PageChallengeUI {
    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        // The room's cell concerns only the Ninja's contracts, so it is handled here and not
        // passed on to the base.
        if (actionIndex != kTargetRoomAction) return PageChallengeUI::RemoteActionTaken(actionIndex, json);
        World& world = *World::FindInstance();
        const auto contract = DisplayedHero()->GetComponent<ContractKillChallengeComponent>();
        // The cell has to lie within this device's world. Without a running contract on the hero
        // the message has no effect.
        if (const auto cell = ParsePair(json, {world.worldWidth, world.worldHeight}); cell && contract)
            PackageNinjaChallenge::SetTargetLevel(*contract, world, cell->first, cell->second);
    }
};
COMPONENT(NinjaPageChallengeUi)
