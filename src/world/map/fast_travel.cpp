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

// Takes the heroes on a client where the host has travelled. This device loads the rooms of the page one by one, and
// may still have to set that one up. Until then the heroes stay where they are, and the host's next messages, which are
// about that room, aren't read.
Routine FollowTraveller(Vec2 arrival, World::Room target) {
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

// Returns where on the page the heroes arrive who go through the passage into `target`. Each end of a passage is an
// opening of its room. The map knows the one in fromLevel, and finds the other one by it.
Vec2 PlaceOfOpening(const WorldMap::EntranceImage& passage, const std::shared_ptr<Level>& target) {
    const Level& from = *passage.fromLevel;
    if (target != passage.toLevel) return from.position + from.description.entrancesPositions.at(passage.entranceIndex);
    Vec2 place;
    from.FindMatchingEntrance(passage.entranceIndex, *target, place); // writes it there
    return place;
}

// Prepares the heroes for a journey: their jumps begin anew, they can't shoot for a moment, and they get the full time
// to go on with their combos.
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

// Returns whether the heroes can't leave the room by map: a fight keeps them there, the author tells a piece of the
// story, or the room is in pencil for an event. The epilogue is in pencil always.
bool HoldsHeroes(const Level& room) {
    const bool isPackageMonster = room.hasNPC == NPCType::ChaosPackageMonster;
    const bool hasFight = room.hasBlockedEnterances || room.HasBoss() || isPackageMonster;
    const bool isAuthorHere = room.isStoryLevel || room.hasNPC == NPCType::MrScrivo;
    const bool hasEventInPencil = room.isSketchActive && !IsInEpilogue();
    return hasFight || isAuthorHere || hasEventInPencil;
}
}

// Returns whether the hero's player has a pad in his hands; else he points, with a mouse or a finger. usesPad alone
// doesn't say that: it also holds for touch controls, which aim with a stick.
bool WorldMap::IsSteeredByPad(const Hero& hero) {
    const Ref<Controller> last = hero->controller->LastActive();
    const bool usesTouch = last && last->type == ControllerType::Custom;
    return hero->usesPad && !usesTouch;
}

// Online the host leads the way, and a friend only after the host has fallen.
bool WorldMap::MayLead() {
    return TorvexMultiplayer::IsHost() || World::FindInstance()->worldMap->isDevModeMapRevealed ||
           SessionData::FindInstance()->players.at(0)->isDead;
}

// Returns whether the heroes may travel from their room, whether or not they have a charge left for it. Before they
// have left the page's first room there is nowhere to go, except for developers.
bool WorldMap::CanFastTravel() {
    const World& page = *World::FindInstance();
    const Level& room = *page.currentLevel;
    const bool isFriendsTurn = !MayLead(); // online the host chooses where to go
    if (isFriendsTurn || HoldsHeroes(room)) return false;
    const bool hasPageJustBegun = page.currentLevel == page.initialLvl && room.numTimesWasLeft < 1;
    return !hasPageJustBegun || GameData::FindInstance()->BuildVersion()->isDevBuild;
}

// Returns whether the heroes may travel from their room, and have a charge left for it.
bool WorldMap::CanAffordFastTravel() {
    return CanFastTravel() && SessionData::FindInstance()->player->teleportUsagesCounter > 0;
}

// Brings the texts about fast travel beside the map up to date: how often the heroes can still travel, why they can't
// do so now, and which button begins it.
void WorldMap::RefreshFastTravel(const Hero& hero) {
    teleportUsages->Object().Parent()->SetActive(true); // with all of these texts
    teleportTitleText->text = LocalizedText("WorldMap.FastTravelTitle");
    RefreshFastTravelCounter();
    const bool isPossible = CanFastTravel();
    ShowWhyLocked(!isPossible);
    const bool hasBegun = fastTravel; // and he is choosing a passage
    ShowHowToBegin(hero, isPossible && !hasBegun && IsSteeredByPad(hero));
}

// Says whether the room or the host keeps the heroes from travelling.
void WorldMap::ShowWhyLocked(bool isLocked) {
    lockedGroup->SetActive(isLocked);
    LocalizedTextLabel& reason = *lockedGroup->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo);
    reason.localizedKey = MayLead() ? "WorldMap.Locked" : "WorldMap.LedByHost";
    reason.UpdateText();
}

// Names the pad's button that begins the choice of a passage. The whole line is hidden when it can't begin, and only
// the button when a developer wants no prompts.
void WorldMap::ShowHowToBegin(const Hero& hero, bool canBegin) {
    fastTravelPadPrompt->Object().Parent()->SetActive(canBegin);
    fastTravelPadPrompt->Object().SetActive(!UIButtons::IsHiddenForDevelopers());
    fastTravelPadPrompt->text = CommonTools::ReplaceActionIdWithSpriteKey("#Menu Other Action#", hero);
}

void WorldMap::RefreshFastTravelCounter() {
    const int charges = SessionData::FindInstance()->player->teleportUsagesCounter;
    teleportUsages->text = Join(LocalizedText("WorldMap.UsagesFieldText"), " ", charges);
    teleportUsages->color = charges > 0 ? Color() : kNoChargesColor;
}

// Lets this hero choose a passage, from now until CancelFastTravel.
void WorldMap::OpenFastTravel(const Hero& hero) {
    fastTravel = true;
    RefreshFastTravel(hero);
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

// Shows how to go back and to confirm. With mouse or finger these prompts are clicked. On a pad they only name its
// buttons, also the one that turns an arrow round.
void WorldMap::ShowFastTravelPrompts(const Hero& hero) {
    UIButtons& prompts = Prompts();
    const Ref<SceneObject> back = prompts.LeftButtons.at(0);
    const Ref<SceneObject> confirm = prompts.RightButtons.at(0);
    prompts.DeactivateAllButtons();
    prompts.SetSideButton(back, Prompt::Back);
    prompts.SetSideButton(confirm, Prompt::Confirm);
    if (!IsSteeredByPad(hero)) {
        back->GetComponent<Button>()->clicked.Add(*this, [this] { CancelFastTravel(); });
        confirm->GetComponent<Button>()->clicked.Add(*this, [this] { OnClickDoTeleportButton(); });
        prompts.DeactivateButton(confirm); // until a passage is chosen
        return;
    }
    const Ref<SceneObject> turn = prompts.RightButtons.at(1);
    prompts.SetSideButton(turn, "Direction", /*imageIndex=*/3, Input::Find("MenuAdditionalAction")->id);
    for (const Ref<SceneObject>& prompt : {back, confirm, turn}) prompts.DisableButtonComponent(prompt); // no clicks
}

// Gives each passage that can be chosen a button. Called when the choice begins; ClearFastTravelButtons takes them away
// again.
void WorldMap::CreateFastTravelButtons(const Hero& hero) {
    fastTravelButtons.clear();
    for (int i = 0; i < int(entrancesImages.size()); ++i) {
        const EntranceImage& passage = entrancesImages[i];
        const bool isExit = !passage.toLevel;
        if (isExit || passage.tpButtonsCreated) continue;
        if (isDevModeMapRevealed || CanBeChosen(passage)) CreateFastTravelButton(i, hero);
    }
}

// A passage can be chosen when the heroes have been on one of its sides, and one of its rooms can be reached by map:
// `canFastTravel` is true as soon as they have gone through an opening there.
bool WorldMap::CanBeChosen(const EntranceImage& passage) {
    const bool wasSeen =
        passage.WereCoordsVisited(EntranceImage::kFrom) || passage.WereCoordsVisited(EntranceImage::kTo);
    return wasSeen && (passage.fromLevel->canFastTravel || passage.toLevel->canFastTravel);
}

// Puts a button on the passage, with which this hero's player can choose it: an arrow that points to a side on which
// the heroes have been.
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

    const Direction sideOfTo = passage.direction; // on which toLevel lies; fromLevel is on the other one
    const Direction sideOfFrom = LevelEntrance::OppositeDirection(sideOfTo);
    const bool wasFromVisited = passage.WereCoordsVisited(EntranceImage::kFrom);
    arrow.PointAwayFromHeroes(wasFromVisited ? sideOfFrom : sideOfTo); // goes by what is set above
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
    if (IsSteeredByPad(hero))
        ChooseByPad(*hero->controller);
    else
        ChooseByPointer();
    if (IsChoiceOver(hero)) CancelFastTravel();
}

// Returns whether the choice of a passage ends: the map closes, as it does after a journey, or the player goes back, or
// he has lost his pad. Only he can choose, but the plain map can also be closed by a friend.
bool WorldMap::IsChoiceOver(const Hero& hero) const {
    const bool isMapClosing = !showMap || !IsShown() || remotePlayerWantsHideMap;
    const bool isCancelled = hero->controller->WasPressed("Cancel");
    const bool hasLostPad = !GameMaster::HasDevice(*hero);
    return isMapClosing || isCancelled || hasLostPad;
}

// Called each frame while a passage is chosen with a pad. The stick selects one, and a button travels there; but not
// while a player still has time to read what has just opened.
void WorldMap::ChooseByPad(const InputPlayer& controller) {
    UpdateFastTravelButtonsPadNavigation(controller);
    const Ref<EventSystem> ui = EventSystem::Current();
    const bool hasMoved = ui && ui->Selected() && ui->Selected() != UIRoot::Get()->previouslySelectedObject;
    if (hasMoved) soundTriggerTeleportSelect->Play(Object());
    if (controller.WasPressed("Submit") && !ReadingTime::IsRunning()) OnClickDoTeleportButton();
}

// Called each frame while a passage is chosen with mouse or finger. A click on its arrow travels at once, without being
// confirmed. The choice came with the map, so the map's keys close both.
void WorldMap::ChooseByPointer() {
    const Ref<EventSystem> ui = EventSystem::Current();
    const bool hasArrowFocus = ui && ui->Selected() && ui->Selected()->IsBelow(*entrancesGroupFastTravel);
    const Ref<SceneObject>& confirm = Prompts().RightButtons.at(0);
    confirm->SetActive(hasArrowFocus);

    const bool isClicked = Input::WasPointerPressed() && !ReadingTime::IsRunning();
    if (isClicked) OnClickDoTeleportButton(); // which does nothing if the click wasn't on an arrow
    FollowMapKeys();                          // they change showMap, by which IsChoiceOver goes
}

// Called each frame while a passage is chosen with a pad. The choice begins beside the first hero, and each push of the
// stick moves it to another button: one that lies in that direction, and near.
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

// Gives the focus to the button next to the first hero, at which the choice begins. No arrow counts as chosen before:
// the one with the focus marks itself in its next update.
void WorldMap::SetDefaultFastTravelButtonSelection() {
    if (playerIcons.empty()) return;
    const Vec2 hero = playerIcons[0]->Position();
    SelectBest(fastTravelButtons, [&](Vec2 position) { return (position - hero).Length(); });
    DeselectArrows();
}

// Called when a player may have confirmed his choice: by any click, or by the pad's button for it. If he has chosen a
// passage that leads into another room, the heroes travel there, and the map closes on both devices.
void WorldMap::OnClickDoTeleportButton() {
    const Ref<FastTravelButton> chosen = ChosenArrow();
    DeselectArrows(); // so that the next click has to choose anew
    const bool leadsElsewhere = chosen && RoomBehind(chosen->index, chosen->direction) != world->currentLevel;
    if (!leadsElsewhere) return;
    ViewingMapMessage::Send(false);                // closes the map on the other device
    ControllingHero()->controller->AwaitRelease(); // in play the click may throw a grenade
    DoTeleport(*chosen);
    HideMap();
}

// Returns the arrow of the passage that the player has chosen. With a pad it has the focus. With mouse or finger no
// arrow keeps that: there it is the one that was clicked last, which `isSelected` says.
Ref<FastTravelButton> WorldMap::ChosenArrow() const {
    const Ref<EventSystem> ui = EventSystem::Current();
    if (!ui) return {};
    Ref<FastTravelButton> clicked;
    for (const Ref<Button>& button : fastTravelButtons) {
        const Ref<FastTravelButton> arrow = ArrowOf(button);
        const bool hasFocus = ui->Selected() == &button->Object();
        if (hasFocus) return arrow;
        if (arrow->isSelected) clicked = arrow;
    }
    return clicked;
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
    const FastTravelButton& arrow = selectedfastTravelButton;
    const std::shared_ptr<Level> target = RoomBehind(arrow.index, arrow.direction);
    TravelTo(PlaceOfOpening(entrancesImages.at(arrow.index), target), target);
}

// A client only asks: the host may just have gone elsewhere, or be shut in.
void WorldMap::TravelTo(Vec2 arrival, const std::shared_ptr<Level>& target) {
    TorvexMultiplayer::Get()->ForceSendFastTravelInASeparatePacket(*target, arrival);
    if (TorvexMultiplayer::IsHost()) FinishDoTeleport(arrival, target);
}

// The journey itself, on this device: takes the heroes to that opening of another room, for one of their charges.
void WorldMap::FinishDoTeleport(Vec2 entranceWorldPosition, const std::shared_ptr<Level>& targetLevel) {
    World& page = *World::FindInstance();
    PlatformerCharacter2D& traveller = *OrFirstHero(/*hero=*/nullptr); // the effects are seen and heard around him
    page.worldMap->soundTriggerTeleport->Play(traveller.Object());
    PrepareHeroesForJourney();

    // GoTo calls this once it has stored the run in the room that the heroes leave. Whoever continues the run there
    // still has the charge.
    const auto payAndChooseOpening = [&] {
        TakeCharge();
        page.enteredEntranceWorldPosition = entranceWorldPosition;
    };
    page.GoTo(targetLevel, payAndChooseOpening);

    Instantiate(traveller.teleportParticleSystem, traveller.Object())->SetLocalPosition({});
    TutorialUI::SetFollowed(TutorialUI::Hint::FastTravel);
}

// Ends the choice of a passage, also after the heroes have travelled. With a pad the plain map stays open. With mouse
// or finger the choice came with the map, so that closes, too.
void WorldMap::CancelFastTravel() {
    const Hero hero = ControllingHero();
    EndChoice(hero);
    const bool cameWithMap = !IsSteeredByPad(hero);
    if (cameWithMap && IsShown()) { // a journey has closed it already
        HideMap();
        ViewingMapMessage::Send(false);
    }
}

// Takes away all that OpenFastTravel has put on the map, and shows the plain map again.
void WorldMap::EndChoice(const Hero& hero) {
    fastTravel = false;
    EventSystem::LetBothSteer(); // until now only this hero's buttons chose
    ClearFastTravelButtons();
    ActivateArrows();
    Object().Parent()->FindChild("Tutorial_FastTravel")->SetActive(false);
    RefreshFastTravel(hero);
    Prompts().DeactivateAllButtons();
}

// Called when a hero leaves the game. If the map answers to his buttons, his choice of a passage ends, and the map
// answers to the first hero from now on.
void WorldMap::LetGo(const Hero& hero) {
    if (ControllingHero() != hero) return;
    if (fastTravel) CancelFastTravel();
    activePlayerIdx = 0;
}

// The other device has chosen where to travel. From the host that is an order, and its client follows. From a client it
// is a wish: if the heroes can travel, the host sends both devices there.
void FastTravelMessage::Process() {
    World& page = *World::FindInstance();
    const std::shared_ptr<Level> target = page.GetLevelFromGridPosition({float(targetLevelX), float(targetLevelY)});
    if (!target) return LogWarning("The other device travels to a room that isn't here");
    if (page.goingToNextWorld) return LogWarning("The other device travels between two pages");

    if (TorvexMultiplayer::IsClient()) {
        page.StartRoutine(FollowTraveller(enteredEntrancePosition, target));
        return;
    }
    const bool canGo = target->wasSetup && WorldMap::CanAffordFastTravel();
    if (!canGo) return LogWarning("The client can't travel now");
    WorldMap::TravelTo(enteredEntrancePosition, target);
}
