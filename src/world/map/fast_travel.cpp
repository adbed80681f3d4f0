#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "common/button_glyphs.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/level_entrance.h"
#include "world/map/fast_travel_button.h"
#include "world/map/map_layers.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kStickPush = 0.8f;      // of its full way
constexpr float kWidestStickAngle = 75; // degrees between the stick and a button that it can mean
constexpr float kPixelsForADegree = 10; // what distance weighs against direction in that choice
constexpr float kHoldFire = 0.7f;       // seconds: the click that travels must not shoot
constexpr Color kNoChargesColor{1, 0, 0, 1};

bool IsOnPage(const World::Room& room) {
    return World::FindInstance()->GetLevelFromGridPosition(room->gridPosition) == room;
}

// Takes the heroes on a client where the host has travelled, as soon as this device has set that room up.
Routine FollowTraveller(Vec2 arrival, World::Room target) {
    // The host's next messages are about that room, so they wait until the heroes are there, or for a while at most.
    if (!target->wasSetup) TorvexMultiplayer::Get()->ReadOnInNextRoom();
    while (!target->wasSetup) {
        co_await NextFrame();
        const bool hasGone = !IsOnPage(target); // it couldn't be loaded, or the page is gone
        if (hasGone) co_return;
    }
    WorldMap::FinishDoTeleport(arrival, target);
}

Ref<FastTravelButton> ArrowOf(const Ref<Button>& button) {
    return button->GetComponentInParent<FastTravelButton>(kInactiveToo);
}

// Selects the button with the lowest penalty. An infinite one rules a button out.
void SelectBest(const std::vector<Ref<Button>>& buttons, const std::function<float(Vec2 position)>& penalty) {
    Ref<Button> best;
    float lowest = INFINITY;
    for (const Ref<Button>& button : buttons) {
        const float own = penalty(button->Position());
        if (own >= lowest) continue;
        lowest = own;
        best = button;
    }
    if (best) best->Select();
}

// Returns how badly a button suits a push of the stick, in degrees: it should lie in that direction, and near.
float PenaltyForPush(Vec2 stick, Vec2 wayToButton) {
    const float angle = std::abs(std::atan2(stick.Cross(wayToButton), stick.Dot(wayToButton))) / kDegrees;
    const float penaltyForDistance = wayToButton.Length() / kPixelsForADegree;
    return angle < kWidestStickAngle ? angle + penaltyForDistance : INFINITY;
}

// Returns where on the page the passage opens into `target`, one of the two rooms that it joins. The map has noted the
// opening of fromLevel alone, so that of toLevel is looked for opposite it.
Vec2 PlaceOfOpening(const WorldMap::EntranceImage& passage, const std::shared_ptr<Level>& target) {
    const Level& from = *passage.fromLevel;
    const bool isOpeningNoted = target != passage.toLevel;
    if (isOpeningNoted) return from.position + from.description.entrancesPositions.at(passage.entranceIndex);
    Vec2 placeOnPage;
    from.FindMatchingEntrance(passage.entranceIndex, *target, /*matchingEntranceWorldPosition=*/placeOnPage);
    return placeOnPage;
}

// Returns a side of the passage on which the heroes have been. toLevel lies in its `direction`, fromLevel opposite.
Direction VisitedSide(const WorldMap::EntranceImage& passage) {
    const bool wasFromVisited = passage.WereCoordsVisited(WorldMap::EntranceImage::kFrom);
    return wasFromVisited ? LevelEntrance::OppositeDirection(passage.direction) : passage.direction;
}

// Names the buttons of a pad that go back, confirm, and turn an arrow round. These prompts can't be clicked.
void ShowPadPrompts(UIButtons& prompts) {
    const Ref<SceneObject> back = prompts.LeftButtons.at(0);
    const Ref<SceneObject> confirm = prompts.RightButtons.at(0), turn = prompts.RightButtons.at(1);
    prompts.SetSideButton(back, Prompt::Back);
    prompts.SetSideButton(confirm, Prompt::Confirm);
    prompts.SetSideButton(turn, "Direction", /*imageIndex=*/3, Input::Find("MenuAdditionalAction")->id);
    for (const Ref<SceneObject>& prompt : {back, confirm, turn}) prompts.DisableButtonComponent(prompt);
}

// The heroes' jumps begin anew, they can't shoot for a moment, and their combos get the full time to go on.
void PrepareHeroesForJourney() {
    for (const WorldMap::Hero& hero : SessionData::FindInstance()->activePlayers) {
        hero->jumpCountNow = 0;
        hero->playerWeaponController->teleportBlockshooting = kHoldFire;
    }
    ComboSystem::RefreshCombos();
}

// The heroes share the first one's charges, whoever of them lives.
void TakeCharge() {
    --SessionData::FindInstance()->player->teleportUsagesCounter;
    HeroStats::IncrementStat(StatsNames::TeleportsUsed, 1);
}

// Returns whether the heroes can't leave the room by map: because of a fight, the author or an event in pencil.
bool HoldsHeroes(const Level& room) {
    const bool isPackageMonster = room.hasNPC == NPCType::ChaosPackageMonster;
    const bool hasFight = room.hasBlockedEnterances || room.HasBoss() || isPackageMonster;
    const bool isAuthorHere = room.isStoryLevel || room.hasNPC == NPCType::MrScrivo;
    const bool hasEventInPencil = room.isSketchActive && !IsInEpilogue(); // which is in pencil always
    return hasFight || isAuthorHere || hasEventInPencil;
}
}

// Returns whether the hero's player has a pad in his hands; else he points, with a mouse or a finger.
bool WorldMap::IsSteeredByPad(const Hero& hero) {
    const Ref<Controller> last = hero->controller->LastActive();
    const bool isTouchScreen = last && last->type == ControllerType::Custom;
    const bool aimsWithStick = hero->usesPad; // touch controls have one, too
    return aimsWithStick && !isTouchScreen;
}

// Online the host leads the way, and a friend only after the host has fallen.
bool WorldMap::MayLead() {
    return TorvexMultiplayer::IsHost() || World::FindInstance()->worldMap->isDevModeMapRevealed ||
           SessionData::FindInstance()->players.at(0)->isDead;
}

// Returns whether this player may lead the heroes out of their room by map, whether or not they have a charge for it.
// Before they have left the page's first room there is nowhere to go, except for developers.
bool WorldMap::CanFastTravel() {
    const World& page = *World::FindInstance();
    const Level& room = *page.currentLevel;
    if (!MayLead() || HoldsHeroes(room)) return false;
    const bool wasNeverLeft = room.numTimesWasLeft < 1;
    const bool hasPageJustBegun = page.currentLevel == page.initialLvl && wasNeverLeft;
    return !hasPageJustBegun || GameData::FindInstance()->BuildVersion()->isDevBuild;
}

// Returns whether the heroes may travel from their room, and have a charge left for it.
bool WorldMap::CanAffordFastTravel() {
    return CanFastTravel() && SessionData::FindInstance()->player->teleportUsagesCounter > 0;
}

// Brings the texts beside the map up to date: how often the heroes can travel, why not now, and how to begin.
void WorldMap::RefreshFastTravel(const Hero& hero) {
    teleportUsages->Object().Parent()->SetActive(true); // with all of these texts
    teleportTitleText->text = LocalizedText("WorldMap.FastTravelTitle");
    RefreshFastTravelCounter();
    const bool isPossible = CanFastTravel();
    ShowWhyLocked(!isPossible);
    const bool isChoosingPassage = fastTravel; // so it has begun
    ShowHowToBegin(hero, isPossible && !isChoosingPassage && IsSteeredByPad(hero));
}

// Says whether the room or the host keeps the heroes from travelling.
void WorldMap::ShowWhyLocked(bool isLocked) {
    lockedGroup->SetActive(isLocked);
    LocalizedTextLabel& reason = *lockedGroup->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo);
    reason.localizedKey = MayLead() ? "WorldMap.Locked" : "WorldMap.LedByHost";
    reason.UpdateText();
}

// Names the pad's button that begins the choice of a passage, or hides that line.
void WorldMap::ShowHowToBegin(const Hero& hero, bool canBegin) {
    fastTravelPadPrompt->Object().Parent()->SetActive(canBegin); // the whole line
    fastTravelPadPrompt->Object().SetActive(!UIButtons::IsHiddenForDevelopers());
    fastTravelPadPrompt->text = CommonTools::ReplaceActionIdWithSpriteKey("#Menu Other Action#", hero);
}

void WorldMap::RefreshFastTravelCounter() {
    const int charges = SessionData::FindInstance()->player->teleportUsagesCounter;
    teleportUsages->text = Join(LocalizedText("WorldMap.UsagesFieldText"), " ", charges);
    teleportUsages->color = charges > 0 ? Color() : kNoChargesColor;
}

// Lets this hero choose a passage, from now until CancelFastTravel. `fastTravel` says that he is doing so.
void WorldMap::OpenFastTravel(const Hero& hero) {
    fastTravel = true;
    RefreshFastTravel(hero);                 // it no longer says how to begin
    InteractableItem::AssignUIControl(hero); // only his buttons choose, and they are what the prompts show
    ShowFastTravelPrompts(hero);
    CreateFastTravelButtons(hero);
    DeactivateArrows();
    soundTriggerTeleportSelect->Play(Object());
    ShowFastTravelHint(hero);
}

// Explains fast travel until the player has used it once.
void WorldMap::ShowFastTravelHint(const Hero& hero) {
    SceneObject& hint = *Object().Parent()->FindChild("Tutorial_FastTravel");
    hint.SetActive(!TutorialUI::WasFollowed(TutorialUI::Hint::FastTravel) && !UIButtons::IsHiddenForDevelopers());
    const char* key = IsSteeredByPad(hero) ? "Tutorial.FastTravel.Pad" : "Tutorial.FastTravel";
    hint.GetComponentInChildren<RichText>(kInactiveToo)->text =
        CommonTools::ReplaceActionIdWithSpriteKey(LocalizedText(key), hero);
}

// Shows how to go back and to confirm. With mouse or finger these prompts are clicked.
void WorldMap::ShowFastTravelPrompts(const Hero& hero) {
    UIButtons& prompts = Prompts();
    prompts.DeactivateAllButtons();
    if (IsSteeredByPad(hero)) {
        ShowPadPrompts(prompts);
        return;
    }
    const Ref<SceneObject> back = prompts.LeftButtons.at(0), confirm = prompts.RightButtons.at(0);
    prompts.Offer(back, Prompt::Back, *this, [this] { CancelFastTravel(); });
    prompts.Offer(confirm, Prompt::Confirm, *this, [this] { OnClickDoTeleportButton(); });
    prompts.DeactivateButton(confirm); // until a passage is chosen
}

// Gives each passage that can be chosen a button, until ClearFastTravelButtons takes them away again.
void WorldMap::CreateFastTravelButtons(const Hero& hero) {
    fastTravelButtons.clear();
    for (int i = 0; i < int(entrancesImages.size()); ++i) {
        const EntranceImage& passage = entrancesImages[i];
        const bool isExitOfPage = !passage.toLevel, hasButton = passage.tpButtonsCreated;
        if (isExitOfPage || hasButton) continue;
        if (isDevModeMapRevealed || CanBeChosen(passage)) CreateFastTravelButton(i, hero);
    }
}

// Asks whether a passage between two rooms can be chosen: the heroes have seen it, and used an opening of a room there.
bool WorldMap::CanBeChosen(const EntranceImage& passage) {
    const bool wasSeen =
        passage.WereCoordsVisited(EntranceImage::kFrom) || passage.WereCoordsVisited(EntranceImage::kTo);
    const bool wasOpeningUsed = passage.fromLevel->canFastTravel || passage.toLevel->canFastTravel;
    return wasSeen && wasOpeningUsed;
}

// Puts an arrow on the passage, by which this hero's player can choose it.
void WorldMap::CreateFastTravelButton(int passageIndex, const Hero& hero) {
    EntranceImage& passage = entrancesImages[passageIndex];
    passage.tpButtonsCreated = true;
    passage.marker = PutOnMap(PrefabReference::GetPrefab("FastTravel_Btn"), entrancesGroupFastTravel,
                              passage.image->Object().LocalPosition());
    FastTravelButton& arrow = *passage.marker->GetComponent<FastTravelButton>();
    arrow.index = passageIndex;
    arrow.player = hero;
    arrow.entranceRect = passage.image->GetRect();
    arrow.scaleValue = world->worldIndex == kEpilogue ? kEpilogueIconScale : 1;
    arrow.PointToUnlessHeroesAreThere(VisitedSide(passage)); // last, since it needs the index and the scale
    fastTravelButtons.push_back(arrow.button);
}

void WorldMap::ClearFastTravelButtons() {
    for (EntranceImage& passage : entrancesImages) {
        if (passage.marker) Destroy(passage.marker);
        passage.marker = nullptr;
        passage.tpButtonsCreated = false;
    }
    fastTravelButtons.clear();
}

// Hides the arrows to unexplored rooms while a passage is chosen, since the buttons for that are arrows, too.
void WorldMap::DeactivateArrows() {
    arrowsList.clear();
    for (const EntranceImage& passage : entrancesImages) {
        const bool isExit = !passage.toLevel;
        const Ref<SceneObject> arrow = passage.image->Object().Child(0);
        if (isExit || !arrow->IsActive()) continue;
        arrow->SetActive(false);
        arrowsList.push_back(arrow);
    }
}

// Shows the arrows again that DeactivateArrows has hidden.
void WorldMap::ActivateArrows() {
    for (const Ref<SceneObject>& arrow : arrowsList)
        if (arrow) arrow->SetActive(true);
}

// Called each frame while a passage is being chosen.
void WorldMap::UpdateFastTravel() {
    const bool hasRoomShut = !CanFastTravel(); // a fight may have begun in it
    if (hasRoomShut) {
        CancelFastTravel();
        return;
    }
    const Hero hero = ControllingHero();
    if (IsSteeredByPad(hero)) {
        ChooseByPad(*hero->controller);
    } else {
        ChooseByPointer();
        FollowMapKeys(); // the choice came with the map: when they clear showMap, both are over
    }
    if (IsChoiceOver(hero)) CancelFastTravel();
}

// Returns whether the choice of a passage ends, which it also does when a journey has closed the map.
bool WorldMap::IsChoiceOver(const Hero& hero) const {
    const bool isMapClosing = !showMap || !IsShown() || remotePlayerWantsHideMap; // a friend may close it, too
    const bool isCancelled = hero->controller->WasPressed("Cancel");
    const bool hasLostPad = !GameMaster::HasDevice(*hero);
    return isMapClosing || isCancelled || hasLostPad;
}

// Called each frame while a passage is chosen with a pad. The stick selects one, and a button travels there.
void WorldMap::ChooseByPad(const InputPlayer& controller) {
    UpdateFastTravelButtonsPadNavigation(controller);
    const Ref<EventSystem> ui = EventSystem::Current();
    const bool hasMoved = ui && ui->Selected() && ui->Selected() != UIRoot::Get()->previouslySelectedObject;
    if (hasMoved) soundTriggerTeleportSelect->Play(Object());
    if (controller.WasPressed("Submit") && !ReadingTime::IsRunning()) OnClickDoTeleportButton();
}

// Called each frame while a passage is chosen with mouse or finger. A click on its arrow travels at once.
void WorldMap::ChooseByPointer() {
    const Ref<EventSystem> ui = EventSystem::Current();
    const bool hasArrowFocus = ui && ui->Selected() && ui->Selected()->IsBelow(*entrancesGroupFastTravel);
    const Ref<SceneObject>& confirm = Prompts().RightButtons.at(0);
    confirm->SetActive(hasArrowFocus);

    const bool isClicked = Input::WasPointerPressed() && !ReadingTime::IsRunning();
    if (isClicked) OnClickDoTeleportButton(); // which does nothing if the click wasn't on an arrow
}

// Each push of the stick moves the choice to another button: one that lies in that direction, and near.
void WorldMap::UpdateFastTravelButtonsPadNavigation(const InputPlayer& controller) {
    const Ref<EventSystem> ui = EventSystem::Current();
    if (!ui) return;
    if (!ui->Selected()) SetDefaultFastTravelButtonSelection();

    const Vec2 stick{controller.Axis("HorizontalMenu"), controller.Axis("VerticalMenu")};
    const bool isNewPush = stick.Length() >= kStickPush && previousPadInput.Length() < kStickPush;
    previousPadInput = stick;
    if (!isNewPush || !ui->Selected()) return;

    const Vec2 from = ui->Selected()->Position();
    SelectBest(fastTravelButtons, [&](Vec2 position) {
        const bool isSelectedAlready = position == from;
        return isSelectedAlready ? INFINITY : PenaltyForPush(stick, position - from);
    });
}

// Begins the choice with a pad anew, at the button next to the first hero.
void WorldMap::SetDefaultFastTravelButtonSelection() {
    if (playerIcons.empty()) return;
    DeselectArrows();
    const Vec2 firstHero = playerIcons[0]->Position();
    SelectBest(fastTravelButtons, [&](Vec2 position) { return (position - firstHero).Length(); });
}

// Called when a player may have confirmed his choice: by any click, or by the pad's button for it. If he has chosen a
// passage into another room, the heroes travel there, and the map closes on both devices.
void WorldMap::OnClickDoTeleportButton() {
    const Ref<FastTravelButton> chosen = ChosenArrow();
    DeselectArrows(); // so that the next click has to choose anew
    const bool leadsElsewhere = chosen && RoomBehind(chosen->index, chosen->direction) != world->currentLevel;
    if (!leadsElsewhere) return;
    ViewingMapMessage::Send(false);                // closes the map on the other device
    ControllingHero()->controller->AwaitRelease(); // in play the click may throw a grenade
    DoTeleport(*chosen);
    HideMap(); // last, because it lets the game go on
}

// Returns the arrow with the focus, which only a pad leaves there, or else the one that was clicked last.
Ref<FastTravelButton> WorldMap::ChosenArrow() const {
    const Ref<EventSystem> ui = EventSystem::Current();
    if (!ui) return {};
    for (const Ref<Button>& button : fastTravelButtons)
        if (ui->Selected() == &button->Object()) return ArrowOf(button);
    for (const Ref<Button>& button : fastTravelButtons)
        if (ArrowOf(button)->isSelected) return ArrowOf(button);
    return {};
}

void WorldMap::DeselectArrows() {
    for (const Ref<Button>& button : fastTravelButtons) ArrowOf(button)->isSelected = false;
}

// Returns the room on that side of a passage, where an arrow leads that points there.
std::shared_ptr<Level> WorldMap::RoomBehind(size_t passageIndex, Direction side) const {
    const EntranceImage& passage = entrancesImages.at(passageIndex);
    return side == passage.direction ? passage.toLevel : passage.fromLevel;
}

// Sends the heroes through the passage on which this arrow is, to the side to which it points.
void WorldMap::DoTeleport(const FastTravelButton& selectedfastTravelButton) {
    const size_t passage = selectedfastTravelButton.index;
    const std::shared_ptr<Level> target = RoomBehind(passage, selectedfastTravelButton.direction);
    TravelTo(PlaceOfOpening(entrancesImages.at(passage), target), target);
}

// Takes the heroes there on both devices. A client only asks: its host may just have gone elsewhere, or be shut in.
void WorldMap::TravelTo(Vec2 arrival, const std::shared_ptr<Level>& target) {
    TorvexMultiplayer::Get()->ForceSendFastTravelInASeparatePacket(*target, arrival);
    if (TorvexMultiplayer::IsHost()) FinishDoTeleport(arrival, target);
}

// Takes the heroes to that opening of another room on this device, for one of their charges.
void WorldMap::FinishDoTeleport(Vec2 entranceWorldPosition, const std::shared_ptr<Level>& targetLevel) {
    World& page = *World::FindInstance();
    PlatformerCharacter2D& traveller = *OrFirstHero(/*hero=*/nullptr); // the effects are seen and heard around him
    page.worldMap->soundTriggerTeleport->Play(traveller.Object());
    PrepareHeroesForJourney();

    // GoTo first stores the run. Whoever continues it in the room that the heroes leave has the charge still.
    page.GoTo(targetLevel, /*onceRunIsStored=*/[&] {
        TakeCharge();
        page.enteredEntranceWorldPosition = entranceWorldPosition;
    });

    Instantiate(traveller.teleportParticleSystem, traveller.Object())->SetLocalPosition({});
    TutorialUI::SetFollowed(TutorialUI::Hint::FastTravel);
}

// Ends the choice of a passage, because the player goes back or the heroes have travelled.
void WorldMap::CancelFastTravel() {
    const Hero hero = ControllingHero();
    EndChoice(hero);
    const bool hasOpenedWithChoice = !IsSteeredByPad(hero);
    if (hasOpenedWithChoice && IsShown()) CloseForBoth(); // unless the journey has closed it
}

// Takes away all that OpenFastTravel has put on the map, and shows the plain map again.
void WorldMap::EndChoice(const Hero& hero) {
    fastTravel = false;
    EventSystem::LetBothSteer(); // until now only this hero's buttons chose
    ClearFastTravelButtons();
    ActivateArrows();
    Object().Parent()->FindChild("Tutorial_FastTravel")->SetActive(false);
    RefreshFastTravel(hero); // it says again how to begin
    Prompts().DeactivateAllButtons();
}

// Called when a hero leaves the game. If the map answers to him, it answers to the first hero from now on.
void WorldMap::LetGo(const Hero& hero) {
    if (ControllingHero() != hero) return;
    if (fastTravel) CancelFastTravel();
    activePlayerIdx = 0;
}

// The other device has chosen where to travel. From the host that is an order, from a client a wish.
void FastTravelMessage::Process() {
    World& page = *World::FindInstance();
    const std::shared_ptr<Level> target = page.GetLevelFromGridPosition({float(targetLevelX), float(targetLevelY)});
    if (!target) return LogWarning("The other device travels to a room that isn't here");
    if (page.goingToNextWorld) return LogWarning("The other device travels between two pages");

    if (TorvexMultiplayer::IsClient())
        page.StartRoutine(FollowTraveller(enteredEntrancePosition, target));
    else if (target->wasSetup && WorldMap::CanAffordFastTravel())
        WorldMap::TravelTo(enteredEntrancePosition, target); // with both devices
    else
        LogWarning("The client can't travel now");
}
