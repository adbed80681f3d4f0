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

// The host may know a room that this device is still loading.
Routine FollowTraveller(Vec2 arrival, World::Room target) {
    if (!target->wasSetup) TorvexMultiplayer::Get()->ReadOnInNextRoom();
    while (!target->wasSetup) {
        co_await NextFrame();
        if (World::FindInstance()->GetLevelFromGridPosition(target->gridPosition) != target) co_return; // it is lost
    }
    WorldMap::FinishDoTeleport(arrival, target);
}

Ref<FastTravelButton> ArrowOf(const Ref<Button>& button) {
    return button->GetComponentInParent<FastTravelButton>(kInactiveToo);
}

// Selects the button with the lowest score. An infinite score rules a button out.
void SelectBest(const std::vector<Ref<Button>>& buttons, const std::function<float(Vec2 position)>& score) {
    const auto best = std::ranges::min_element(buttons, {}, [&](auto& button) { return score(button->Position()); });
    if (best != buttons.end() && std::isfinite(score((*best)->Position()))) (*best)->Select();
}
}

bool WorldMap::IsSteeredByPad(const Hero& hero) {
    const Ref<Controller> last = hero->controller->LastActive(); // his own: a friend may use another kind of device
    return hero->usesPad && !(last && last->type == ControllerType::Custom);
}

// Online the host leads the way, and a friend only after the host has fallen.
bool WorldMap::MayLead() {
    return TorvexMultiplayer::IsHost() || World::FindInstance()->worldMap->isDevModeMapRevealed ||
           SessionData::FindInstance()->players.at(0)->isDead;
}

bool WorldMap::CanFastTravel() {
    const World& page = *World::FindInstance();
    const Level& room = *page.currentLevel;
    // A room is inked again a moment after its event. The epilogue stays in pencil.
    const bool isToBeInked = room.isSketchActive && page.worldIndex != kEpilogue;
    const bool holdsHeroes = room.hasBlockedEnterances || room.isStoryLevel || room.HasBoss() ||
                             room.hasNPC == NPCType::MrScrivo || room.hasNPC == NPCType::ChaosPackageMonster ||
                             isToBeInked;
    const bool hasJustBegun = page.currentLevel == page.initialLvl && room.numTimesWasLeft < 1;
    return MayLead() && !holdsHeroes && (!hasJustBegun || GameData::FindInstance()->BuildVersion()->isDevBuild);
}

bool WorldMap::MayTravel() {
    return CanFastTravel() && SessionData::FindInstance()->player->teleportUsagesCounter > 0;
}

void WorldMap::RefreshFastTravel(const Hero& hero) {
    teleportUsages->Object().Parent()->SetActive(true);
    teleportTitleText->text = LocalizedText("WorldMap.FastTravelTitle");
    RefreshFastTravelCounter();
    const bool isPossible = CanFastTravel();
    lockedGroup->SetActive(!isPossible);
    LocalizedTextLabel& whyLocked = *lockedGroup->GetComponentInChildren<LocalizedTextLabel>(kInactiveToo);
    whyLocked.localizedKey = MayLead() ? "WorldMap.Locked" : "WorldMap.LedByHost";
    whyLocked.UpdateText();
    fastTravelPadPrompt->Object().Parent()->SetActive(isPossible && IsSteeredByPad(hero));
    fastTravelPadPrompt->Object().SetActive(!UIButtons::IsHiddenForDevelopers());
    fastTravelPadPrompt->text = CommonTools::ReplaceActionIdWithSpriteKey("#Menu Other Action#", hero);
}

void WorldMap::RefreshFastTravelCounter() {
    const int charges = SessionData::FindInstance()->player->teleportUsagesCounter;
    teleportUsages->text = Join(LocalizedText("WorldMap.UsagesFieldText"), " ", charges);
    teleportUsages->color = charges > 0 ? Color() : kNoChargesColor;
}

void WorldMap::OpenFastTravel(const Hero& hero) {
    loadedLevel = false;
    fastTravel = true;
    RefreshFastTravel(hero);
    fastTravelPadPrompt->Object().Parent()->SetActive(false);
    InteractableItem::AssignUIControl(hero); // only his buttons choose, and they are what the prompts show
    ShowFastTravelPrompts(hero);
    CreateFastTravelButtons(hero);
    DeactivateArrows();
    soundTriggerTeleportSelect->Play(Object());

    SceneObject& hint = *Object().Parent()->FindChild("Tutorial_FastTravel");
    hint.SetActive(!TutorialUI::WasFollowed(TutorialUI::Hint::FastTravel) && !UIButtons::IsHiddenForDevelopers());
    hint.GetComponentInChildren<RichText>(kInactiveToo)->text = CommonTools::ReplaceActionIdWithSpriteKey(
        LocalizedText(IsSteeredByPad(hero) ? "Tutorial.FastTravel.Pad" : "Tutorial.FastTravel"), hero);
}

void WorldMap::ShowFastTravelPrompts(const Hero& hero) {
    UIButtons& prompts = Prompts();
    const Ref<SceneObject> back = prompts.LeftButtons.at(0), confirm = prompts.RightButtons.at(0),
                           turn = prompts.RightButtons.at(1);
    prompts.DeactivateAllButtons();
    prompts.SetSideButton(back, Prompt::Back);
    prompts.SetSideButton(confirm, Prompt::Confirm);
    if (IsSteeredByPad(hero)) {
        prompts.SetSideButton(turn, "Direction", 3, Input::Find("MenuAdditionalAction")->id);
        for (const Ref<SceneObject>& prompt : {back, confirm, turn}) prompts.DisableButtonComponent(prompt);
        return;
    }
    back->GetComponent<Button>()->clicked.Add(*this, [this] { CancelFastTravel(); });
    confirm->GetComponent<Button>()->clicked.Add(*this, [this] { OnClickDoTeleportButton(); });
    prompts.DeactivateButton(confirm); // until a passage is chosen
}

// Every known passage of a room that the heroes have passed through gets a button, which points to a visited side.
void WorldMap::CreateFastTravelButtons(const Hero& hero) {
    fastTravelButtons.clear();
    for (size_t i = 0; i < entrancesImages.size(); ++i) {
        EntranceImage& passage = entrancesImages[i];
        if (!passage.toLevel || passage.tpButtonsCreated) continue;
        const bool isKnown = passage.WereCoordsVisited(true) || passage.WereCoordsVisited(false);
        const bool isAllowed = passage.fromLevel->canFastTravel || passage.toLevel->canFastTravel;
        if (!isDevModeMapRevealed && !(isKnown && isAllowed)) continue;

        passage.tpButtonsCreated = true;
        passage.marker = PutOnMap(PrefabReference::GetPrefab("FastTravel_Btn"), entrancesGroupFastTravel,
                                  passage.image->Object().LocalPosition());
        FastTravelButton& arrow = *passage.marker->GetComponent<FastTravelButton>();
        arrow.index = i;
        arrow.player = hero;
        arrow.entranceRect = passage.image->GetRect();
        arrow.scaleValue = world->worldIndex == kEpilogue ? kEpilogueIconScale : 1;
        arrow.PointTo(passage.WereCoordsVisited(true) ? LevelEntrance::OppositeDirection(passage.direction)
                                                      : passage.direction);
        fastTravelButtons.push_back(arrow.button);
    }
}

void WorldMap::ClearFastTravelButtons() {
    for (EntranceImage& passage : entrancesImages) {
        if (passage.marker) Destroy(std::exchange(passage.marker, nullptr));
        passage.tpButtonsCreated = false;
    }
    fastTravelButtons.clear();
}

void WorldMap::DeactivateArrows() {
    arrowsList.clear();
    for (const EntranceImage& passage : entrancesImages)
        if (const Ref<SceneObject> arrow = passage.image->Object().Child(0); arrow->IsActive() && passage.toLevel) {
            arrow->SetActive(false);
            arrowsList.push_back(arrow);
        }
}

void WorldMap::ActivateArrows() {
    for (const Ref<SceneObject>& arrow : arrowsList)
        if (arrow) arrow->SetActive(true);
}

void WorldMap::UpdateFastTravel() {
    if (!CanFastTravel()) return CancelFastTravel(); // the room has shut since
    const Hero hero = ControllingHero();
    const InputPlayer& keys = *hero->controller;
    const Ref<EventSystem> ui = EventSystem::Current();
    if (IsSteeredByPad(hero)) {
        UpdateFastTravelButtonsPadNavigation(keys);
        if (ui && ui->Selected() && ui->Selected() != UIRoot::Get()->previouslySelectedObject)
            soundTriggerTeleportSelect->Play(Object());
        if (keys.WasPressed("Submit") && !ReadingTime::IsRunning()) OnClickDoTeleportButton();
    } else {
        Prompts().RightButtons.at(0)->SetActive(ui && ui->Selected() &&
                                                ui->Selected()->IsBelow(*entrancesGroupFastTravel));
        if (Input::WasPointerPressed() && !ReadingTime::IsRunning()) OnClickDoTeleportButton();
        wasShowMapInput = ReadMapKeys(); // this choice came with the map, so the map's key closes both
    }
    const bool isMapClosing = !showMap || !IsShown() || remotePlayerWantsHideMap;
    const bool hasLostPad = !GameMaster::HasDevice(*hero); // a friend can close the plain map
    if (keys.WasPressed("Cancel") || loadedLevel || isMapClosing || hasLostPad) CancelFastTravel();
}

// A push of the stick selects the button that lies most nearly in its direction, and near.
void WorldMap::UpdateFastTravelButtonsPadNavigation(const InputPlayer& controller) {
    const Ref<EventSystem> ui = EventSystem::Current();
    if (!ui) return;
    if (!ui->Selected()) SetDefaultFastTravelButtonSelection();
    const Vec2 stick{controller.Axis("HorizontalMenu"), controller.Axis("VerticalMenu")};
    const bool wasPushed = std::exchange(previousPadInput, stick).Length() >= kStickPush;
    if (wasPushed || stick.Length() < kStickPush || !ui->Selected()) return;

    const Vec2 from = ui->Selected()->Position();
    SelectBest(fastTravelButtons, [&](Vec2 position) {
        const Vec2 way = position - from;
        const float angle = std::abs(std::atan2(stick.Cross(way), stick.Dot(way))) / kDegrees;
        return position == from || angle >= kWidestStickAngle ? INFINITY : angle + way.Length() / kPixelsForADegree;
    });
}

void WorldMap::SetDefaultFastTravelButtonSelection() {
    if (playerIcons.empty()) return;
    SelectBest(fastTravelButtons,
               [&](Vec2 position) { return (position - Vec2(playerIcons[0]->Position())).Length(); });
    for (const Ref<Button>& button : fastTravelButtons) ArrowOf(button)->isSelected = false;
}

void WorldMap::OnClickDoTeleportButton() {
    const Ref<EventSystem> ui = EventSystem::Current();
    if (!ui) return;
    Ref<FastTravelButton> marked, focused;
    for (const Ref<Button>& button : fastTravelButtons) {
        if (std::exchange(ArrowOf(button)->isSelected, false)) marked = ArrowOf(button);
        if (ui->Selected() == &button->Object()) focused = ArrowOf(button);
    }
    const Ref<FastTravelButton> chosen = focused ? focused : marked;
    if (!chosen || TargetOf(*chosen) == world->currentLevel) return;
    ViewingMapMessage::Send(false);
    ControllingHero()->controller->AwaitRelease(); // in play the click may throw a grenade
    DoTeleport(*chosen, loadedLevel);
    HideMap();
}

std::shared_ptr<Level> WorldMap::TargetOf(const FastTravelButton& arrow) const {
    const EntranceImage& passage = entrancesImages.at(arrow.index);
    return arrow.direction == passage.direction ? passage.toLevel : passage.fromLevel;
}

void WorldMap::DoTeleport(const FastTravelButton& selectedfastTravelButton, bool& done) {
    showMap = false;
    const EntranceImage& passage = entrancesImages.at(selectedfastTravelButton.index);
    const std::shared_ptr<Level> target = TargetOf(selectedfastTravelButton);
    Vec2 arrival = passage.fromLevel->position +
                   passage.fromLevel->description.entrancesPositions.at(size_t(passage.entranceIndex));
    if (target == passage.toLevel) passage.fromLevel->FindMatchingEntrance(passage.entranceIndex, *target, arrival);

    TravelTo(arrival, target);
    done = true;
}

// A client only asks: the host may just have gone elsewhere, or be shut in.
void WorldMap::TravelTo(Vec2 arrival, const std::shared_ptr<Level>& target) {
    TorvexMultiplayer::Get()->ForceSendFastTravelInASeparatePacket(*target, arrival);
    if (TorvexMultiplayer::IsHost()) FinishDoTeleport(arrival, target);
}

void WorldMap::FinishDoTeleport(Vec2 entranceWorldPosition, const std::shared_ptr<Level>& targetLevel) {
    World& page = *World::FindInstance();
    SessionData& run = *SessionData::FindInstance();
    PlatformerCharacter2D& hero = *OrFirstHero({});
    page.worldMap->soundTriggerTeleport->Play(hero.Object());
    for (const Hero& each : run.activePlayers) {
        each->jumpCountNow = 0;
        each->playerWeaponController->teleportBlockshooting = kHoldFire;
    }
    ComboSystem::RefreshCombos();
    page.GoTo(targetLevel, [&] {
        --run.player->teleportUsagesCounter; // the heroes share these charges, whoever lives
        HeroStats::IncrementStat(StatsNames::TeleportsUsed, 1);
        page.enteredEntranceWorldPosition = entranceWorldPosition;
    });
    Instantiate(hero.teleportParticleSystem, hero.Object())->SetLocalPosition({});
    TutorialUI::SetFollowed(TutorialUI::Hint::FastTravel);
}

void WorldMap::CancelFastTravel() {
    const Hero hero = ControllingHero();
    EventSystem::LetBothSteer();
    ClearFastTravelButtons();
    Object().Parent()->FindChild("Tutorial_FastTravel")->SetActive(false);
    RefreshFastTravel(hero);
    loadedLevel = fastTravel = false;
    Prompts().DeactivateAllButtons();
    ActivateArrows();
    if (IsSteeredByPad(hero) || !IsShown()) return; // a pad goes back to the plain map
    HideMap();
    ViewingMapMessage::Send(false);
}

void WorldMap::LetGo(const Hero& hero) {
    if (ControllingHero() != hero) return;
    if (fastTravel) CancelFastTravel();
    activePlayerIdx = 0;
}

void FastTravelMessage::Process() {
    const std::shared_ptr<Level> target =
        World::FindInstance()->GetLevelFromGridPosition({float(targetLevelX), float(targetLevelY)});
    if (!target) return LogWarning("The other device travels to a room that isn't here");
    if (World::FindInstance()->goingToNextWorld) return LogWarning("The other device travels between two pages");
    if (TorvexMultiplayer::IsClient()) {
        World::FindInstance()->StartRoutine(FollowTraveller(enteredEntrancePosition, target));
    } else if (target->wasSetup && WorldMap::MayTravel()) {
        WorldMap::TravelTo(enteredEntrancePosition, target);
    } else {
        LogWarning("The client can't travel now");
    }
}
