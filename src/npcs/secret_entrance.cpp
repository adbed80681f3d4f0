#include "npcs/secret_entrance.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "common/texts.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/random.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/level_entrance.h"
#include "world/reach/hero_measures.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr int kDeepestRock = 20;                             // units
constexpr float kBeforeWall = 0.2f;                          // units: nearer than that is at the wall
constexpr float kSignOnLeft = -0.06f, kSignOnRight = -0.04f; // units from the middle of the border
constexpr float kSpacingOpen = 14, kSpacingWithCombo = -12;  // of the bubble's lines, in hundredths of the font size
constexpr Vec3 kMirrored{-1, 1, 1};

bool IsInRange(const PlatformerCharacter2D& hero, const InteractableItem& item) {
    return std::ranges::any_of(item.playersInRange, [&](const auto& one) { return one == &hero; });
}

float WayTo(const InteractableItem& item, const PlatformerCharacter2D& hero) {
    return std::abs(item.Position().x - hero.Position().x);
}

// Called online. The friend may be in the secret room already, and answer its notice before this device shows it. No
// message is read until it does.
void HoldMessagesUntilNotice() {
    TorvexMultiplayer::Get()->ReadOnWhen([] { return UIRoot::Get()->guiEvent->IsActive(); });
}

// The heroes are back from the secret room, and can't enter it again.
void CloseEntranceBehindHeroes() {
    if (const Ref<SecretEntrance> entrance = CurrentRoom()->secretEntrance) entrance->Close();
}

// Returns how far apart the lines of the bubble are. The text that asks for a combo has more of them, which are set
// closer, but not in Chinese, whose letters are taller.
float BubbleLineSpacing(bool isOpen) {
    if (isOpen) return kSpacingOpen;
    const bool isChinese = Texts::Language().starts_with("zh-CHS");
    return isChinese ? 0 : kSpacingWithCombo;
}

// Returns where the room begins, seen from a place in its wall. It steps farther and farther into the room, and looks
// back at the wall from there, until it is out of the rock itself.
std::optional<Vec2> FindFaceOfWall(Vec2 inRock, Vec2 inward) {
    for (int steps = 0; steps < kDeepestRock; ++steps) {
        const Vec2 eye = inRock + inward * float(steps);
        const RayHit wall = Physics::Ray(eye, -inward, kDeepestRock, kWalls);
        const bool isEyeInRock = wall && wall.distance == 0; // a ray hits at once what it begins in
        if (wall && !isEyeInRock) return wall.point;
    }
    return {};
}

// Called when the heroes went through the secret entrance, in or out, while the screen is still white.
Routine ArriveThroughSecret() {
    const bool isInSecretRoom = CurrentRoom()->isSecretLevel;
    if (isInSecretRoom && IsPlayedOnline()) HoldMessagesUntilNotice();
    // The room that they have entered starts in its first whole frame, which is the next one.
    co_await EndOfFrame();
    co_await EndOfFrame();

    if (isInSecretRoom)
        SetShown(UIRoot::Get()->guiEvent, true); // a notice says what they have to do there
    else
        CloseEntranceBehindHeroes();
    if (const Ref<WorldMap> map = World::FindInstance()->worldMap) map->UpdateObjectMarkers();
}
}

// The room remembers what has become of its entrance, in a stored run, too.
void SecretEntrance::Enabled() {
    InteractableItem::Enabled();
    if (CurrentRoom()->secretVisited) wasVisited = true;
    if (CurrentRoom()->secretOpened) couldPlayerEnter = true;
}

void SecretEntrance::Start() {
    InteractableItem::Start();
    SetShown(canvasPopUp, false);
}

// Called in each frame, in place of the update that other items have. The entrance shows itself to a hero who is there,
// opens when his combo is high enough, and then waits for him to press the button.
void SecretEntrance::Update() {
    if (!positionAdjusted) TakePlaceInRoom();
    if (wasVisited) { // it works only once
        showGUI = false;
        SetShown(canvasPopUp, false);
        return;
    }
    animator->SetBool("Enabled", IsOpen());
    const bool isSomeoneThere = showGUI;
    if (!isSomeoneThere) return;

    DiscoverSecretEntrance();
    ShowBubble();
    if (!IsOpen()) return;
    KeepOpen();
    if (bubbleAsksForCombo_) RefreshLocalizedText(); // once: from then on it says how to enter
    EnterWhenAsked();
}

// In a stored run the heroes may have been in the secret room already.
void SecretEntrance::TakePlaceInRoom() {
    positionAdjusted = true;
    SettleOnWall();
    MarkBorder();
    if (wasVisited) Close();
}

// A hero who stands nearer to something else that he can use sees only the bubble of that.
void SecretEntrance::ShowBubble() const {
    const bool hasReader =
        std::ranges::any_of(playersInRange, [this](const Hero& hero) { return HasAttentionOf(*hero); });
    SetShown(canvasPopUp, hasReader && !UIButtons::IsHiddenForDevelopers());
}

// Called in each frame while the entrance is open. It stays so when the combo ends, and in a stored run.
void SecretEntrance::KeepOpen() {
    couldPlayerEnter = true;
    CurrentRoom()->secretOpened = true;
}

// Takes the heroes into the secret room when one of them presses the button for it. The host decides that, and its
// message opens the entrance on the client.
void SecretEntrance::EnterWhenAsked() {
    const bool isAskedFor = CanOpenInteractableItem(); // by `player`
    if (!isAskedFor || !IsMeantBy(*player) || TorvexMultiplayer::IsClient()) return;
    OpenPackage();
    InteractableItemUsedMessage::Send(player->playerIndex, *this);
}

bool SecretEntrance::IsMeantBy(const PlatformerCharacter2D& hero) const {
    return IsOpen() && HasAttentionOf(hero);
}

// Returns whether a hero here looks at the entrance. Whoever stands nearer to a box or a person than to the wall looks
// at that, unless he touches the wall and it is open.
bool SecretEntrance::HasAttentionOf(const PlatformerCharacter2D& hero) const {
    if (wasVisited || !IsInRange(hero, *this)) return false;
    const float toWall = WayTo(*this, hero);
    const bool touchesWall = toWall < hero_measures::kWidth / 2 + kBeforeWall;
    if (touchesWall && IsOpen()) return true;
    for (const Ref<InteractableItem>& other : FindAllIn<InteractableItem>(Scenes::Active())) {
        const bool isNearer = other != this && IsInRange(hero, *other) && WayTo(*other, hero) < toWall;
        if (isNearer) return false;
    }
    return true;
}

// It opens to the combo of a hero who is there. While nobody is, it looks open from afar if the hero who was there last
// could get in by now.
bool SecretEntrance::IsOpen() const {
    if (couldPlayerEnter) return true; // it stays open
    const auto hasCombo = [this](const Hero& hero) { return hero->comboSystem->actualCombo >= requiredCombo; };
    const Hero lastVisitor = player;
    if (playersInRange.empty()) return hasCombo(lastVisitor);
    return std::ranges::any_of(playersInRange, hasCombo);
}

// The entrance is made in the middle of the rock, and drawn for a wall on the right.
void SecretEntrance::SettleOnWall() {
    const bool isLeft = entrance->direction == Direction::Left;
    const Vec2 inward{isLeft ? 1.f : -1.f, 0};
    const std::optional<Vec2> face = FindFaceOfWall(Vec2(Position()), inward);
    if (face) SetPosition(*face);
    if (!isLeft) return;
    Object().SetLocalScale(kMirrored);
    Object().FindChild("PopUp")->SetLocalScale(kMirrored); // so that it can still be read
}

// Draws a small sign on the panel's border beside the entrance, which gives it away to whoever looks closely.
void SecretEntrance::MarkBorder() {
    const std::vector<Ref<SceneObject>>& signs = PrefabReference::GetInstance()->secretBorderAddons;
    if (signs.empty() || !entrance->entranceAdd) return;
    const bool isLeft = entrance->direction == Direction::Left;
    const float outward = LevelEntrance::DirectionToVector(entrance->direction).x;
    const float borderShift = outward * CurrentRoom()->entranceAddOffset; // the border was moved by so much
    const float signOffset = isLeft ? kSignOnLeft : kSignOnRight;
    const Vec3 openingInBorder = entrance->entranceAdd->Position();
    const Vec3 place = openingInBorder + Vec3(borderShift + signOffset, 0);
    secretBorderAddon = Instantiate(RandomOf(signs), place, Rotation(0), Object().Parent());
    if (isLeft) secretBorderAddon->SetLocalScale(kMirrored);
}

// Called in each frame in which a hero is there, and when one enters. From now on it is seen, also on the map.
void SecretEntrance::DiscoverSecretEntrance() {
    ComboSystem::RefreshCombos(); // the hero needs his to get in, so none runs out here
    const World& world = *World::FindInstance();
    Level& room = *world.currentLevel;
    room.secretDiscovered = true;
    if (world.worldMap)
        world.worldMap->MoveSecretEnterenceOnCanvas(*this, int(room.gridPosition.x), int(room.gridPosition.y));
    animator->SetTrigger("Show");
}

// Writes the bubble, with its lines spaced for what it says now.
void SecretEntrance::RefreshLocalizedText() {
    InteractableItem::RefreshLocalizedText(); // first, because it also finds a `player`, by whom IsOpen may decide
    if (!canvasPopUp) return;
    canvasPopUp->GetComponentInChildren<RichText>(kInactiveToo)->lineSpacing = BubbleLineSpacing(IsOpen());
    bubbleAsksForCombo_ = !IsOpen(); // if so, Update has it written anew once it is open
}

// The bubble asks for the combo until the entrance is open, and then says how to enter.
std::string SecretEntrance::GetPopupText() {
    std::string text = LocalizedText(IsOpen() ? "Secret.PopUpText" : "Secret.PopUpTextCombo");
    CommonTools::ReplaceAll(text, "[#V]", std::to_string(requiredCombo));
    return text;
}

// Called on both devices when a hero goes through the entrance. It takes all heroes into the secret room, once.
void SecretEntrance::OpenPackage() {
    DiscoverSecretEntrance(); // on this device nobody may have seen it yet
    HeroStats::IncrementStat(StatsNames::SecretsEntered, 1);
    World::FindInstance()->StartRoutine(FadeOutAndToggleSecret());
    wasVisited = true;
    SetEnabled(false);
    // Until he lets go of the button. It would open a chest beside the entrance, whose window would outlast the chest.
    player->blockUseInput = true;
}

// The heroes change rooms while the screen is white.
Routine SecretEntrance::FadeOutAndToggleSecret() {
    const auto switchRooms = [self = Ref(*this)] {
        if (self) self->SwitchRooms();
    };
    return GameplayTools::FadeIntoOtherRoom(switchRooms);
}

// Called while the screen is white. Both heroes go, also one who was set aside.
void SecretEntrance::SwitchRooms() {
    animator->SetTrigger("Hide");
    SetShown(canvasPopUp, false);
    SessionData::FindInstance()->BringBackWhoIsSetAside();
    World& world = *World::FindInstance();
    world.ToggleSecretLevel();
    world.StartRoutine(ArriveThroughSecret());
}

void SecretEntrance::Close() {
    animator->SetTrigger("Hide");
    SetShown(secretBorderAddon, false);
}
COMPONENT(SecretEntrance)
