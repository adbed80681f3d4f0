#include "ui/popups/action_popups.h"

#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "common/button_glyphs.h"
#include "common/geometry.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "devtools/developer_tools.h"
#include "engine/data/texts.h"
#include "engine/input/input_player.h"
#include "engine/log.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "progression/tutorial_ui.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"
#include "world/world_generator.h"
#include "world/world_map.h"

namespace {
constexpr Vec3 kAboveMarker{0, 1.4f}; // two heroes have markers over their heads
constexpr float kTail = 0.4f;         // units, below a bubble
constexpr float kBeside = 0.2f;       // units, between two bubbles
constexpr float kBelowHud = 0.76f;    // of the way from the picture's middle to its upper edge
constexpr int kPractice = 49;         // melee kills after which nobody needs to hear of it
constexpr float kMeleePause = 10, kMeleePausePerKill = 3, kEnemyShown = 1; // seconds
constexpr float kReach = 6.5f;
constexpr float kHeldLong = 1;   // seconds in an opening, after which a player wonders why
constexpr float kForgets = 4;    // times as fast
constexpr float kSwapShown = 10; // seconds for each new gun
constexpr int kTravelled = 4;    // times after which the map is known
constexpr std::string_view kQuickMap = "#Quick View Map#";
constexpr std::string_view kSwapGuns = "ControlMapper.ChangeSlot"; // the text of that hint

// Shows the hint, and writes its text only when it is new. An empty one hides the bubble.
void ShowHint(const Ref<SceneObject>& bubble, const Ref<RichText>& label, const std::string& text, std::string& written,
              const Ref<PlatformerCharacter2D>& hero) {
    bubble->SetActive(!text.empty());
    if (text.empty() || text == written) return;
    written = text;
    CommonTools::ShowActionGlyphs(label, text, hero);
    Canvas::Arrange(*bubble);
}

// Returns how far a bubble has to move so that it doesn't lie on another one. It rises until it is above that. If this
// is farther than it may rise, it goes beside the other one instead, on the side of the picture's middle, where there
// is more room.
Vec2 WayAround(const Rect& other, const Rect& bubble, float mayRise, float middle) {
    const Vec2 fromOther = bubble.Center() - other.Center();
    const Vec2 halfOfBoth = Vec2(bubble.width + other.width, bubble.height + other.height) / 2;
    const Vec2 clearance = halfOfBoth + Vec2(kBeside, kTail); // so far their centres must be apart in x or in y
    const bool isClear = std::abs(fromOther.x) >= clearance.x || std::abs(fromOther.y) >= clearance.y;
    if (isClear) return {};
    const float wayUp = clearance.y - fromOther.y;
    if (wayUp <= mayRise) return {0, wayUp};
    const bool isMiddleToTheRight = other.Center().x < middle;
    const float besideOther = isMiddleToTheRight ? clearance.x : -clearance.x;
    return {besideOther - fromOther.x, 0};
}

// Dead enemies and lifeless things, such as crates, are no targets.
bool IsTarget(const Collider& body) {
    const Ref<DamageableObjectEnemy> owner = body.GetComponentInParent<DamageableObjectEnemy>();
    return !owner || (!owner->isDead && !IsLifeless(owner->damageInfo.source));
}

bool CanTravelNow() {
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    return map && map->canShowMap && WorldMap::CanAffordFastTravel();
}

// Where somebody is met, or much is going on, nobody needs to be told how to travel.
bool IsRoomForItself(const Level& room) {
    return room.hasNPC != NPCType::None || room.hasPackage || room.isExitLevel || room.isStoryLevel ||
           room.isSketchActive || room.isHalfSketchActive;
}
}

// Makes the bubble, which stays hidden until there is something to say.
void ActionPopUp::Start() {
    const Ref<SceneObject> bubble = PrefabReference::GetPrefab("ActionPopUp");
    if (!bubble) return;
    actionPopUp = Instantiate(bubble, Position(), Rotation(0));
    actionPopUp->SetParent(Object());
    actionText = actionPopUp->GetComponentInChildren<RichText>(kInactiveToo);
    actionPopUp->SetActive(false);
}

void ActionPopUp::EnablePopUp(const Ref<PlatformerCharacter2D>& hero, const std::string& text) {
    if (hero->isLocalPlayer) SetPopupText(hero, text);
}

// Shows the text with the buttons of this hero's device, or of the local hero's if `hero` is empty. An empty text hides
// the bubble. Called in each frame, so it writes nothing while the text stays the same as `textToShowSet`.
void ActionPopUp::SetPopupText(Ref<PlatformerCharacter2D> hero, const std::string& text) {
    if (!actionPopUp) return;
    if (!hero) hero = TorvexMultiplayer::GetLocalPlayer();
    ShowHint(actionPopUp, actionText, text, textToShowSet, hero);
    if (DeveloperTools::hidePlatformDependantUI) actionText->Object().SetActive(false);
}

void ActionPopUp::MoveToTargetPosition(Vec3 position) {
    if (actionPopUp) actionPopUp->SetPosition(position);
}

void ActionPopUp::DisablePopUp() {
    if (actionPopUp) actionPopUp->SetActive(false);
}

void PlayerActionPopup::SetPopupText(const std::string& text) {
    if (fontAsset) popupText->font = fontAsset;
    ShowHint(canvasObject, popupText, text, textToShowSet, player);
}

// Moves the bubble with its hero, and shows what is useful right now, unless a lesson of the tutorial writes into it.
// That is decided late in the frame, because the hero may have gone into another room in it.
void PlayerActionPopup::LateUpdate() {
    if (DeveloperTools::hidePlatformDependantUI) Object().SetActive(false); // and this isn't called again
    Object().SetLocalPosition(PlaceOfBubble());
    if (CommonElementsLoader::isMainMenu)
        SetPopupText("");
    else if (!IsWrittenByOthers())
        ShowWhatIsUseful();
}

// The lessons of the tutorial write into the bubble themselves.
bool PlayerActionPopup::IsWrittenByOthers() const {
    const World& world = *World::FindInstance();
    return world.isTutorial || !world.currentLevel || GameData::FindInstance()->BuildVersion()->isTrailerBuild;
}

// Shows the hint that is due, if any. Secret rooms have none, and the friend's hero gets his on his own device.
void PlayerActionPopup::ShowWhatIsUseful() {
    const bool needsHints = player->isLocalPlayer && !World::FindInstance()->currentLevel->isSecretLevel;
    if (!needsHints) return SetPopupText("");
    const Hint hint = ChooseHint();
    if (hint.key == kSwapGuns) showingChangeWeaponTipTimer += Time::UnscaledDelta(); // until it was read
    SetPopupText(TextOf(player->isDead ? Hint() : hint));
}

// Returns the most important hint that is due now, or an empty one. Called once a frame, because it also counts the
// seconds by which it decides.
PlayerActionPopup::Hint PlayerActionPopup::ChooseHint() {
    CountTimeInOpening();
    const Hint toGoOn = FindHintToGoOn();
    if (toGoOn != Hint()) return toGoOn;
    CountForMeleeHint();
    return FindReminder();
}

// A hint stays for seconds, so its text is kept instead of being put together anew in each frame.
const std::string& PlayerActionPopup::TextOf(const Hint& hint) {
    const bool isKept = hint == shownHint && hintLanguage == Texts::Language();
    if (isKept) return hintText;
    shownHint = hint;
    hintLanguage = Texts::Language();
    const bool isNone = hint == Hint();
    hintText = isNone ? "" : Join(hint.action, hint.between, LocalizedText(hint.key));
    return hintText;
}

// Returns where the bubble belongs, as seen from its hero.
Vec3 PlayerActionPopup::PlaceOfBubble() const {
    const bool areTwoPlaying = SessionData::FindInstance()->IsCoOp(); // then each hero has a marker over his head
    const Vec3 usualPlace = areTwoPlaying ? kAboveMarker : Vec3();
    const Ref<Camera> camera = Camera::Main();
    return camera ? FreePlaceNear(usualPlace, *camera) : usualPlace;
}

// Returns the nearest place at which the bubble is neither cut off by the picture's side, nor behind the HUD, nor on
// the other hero's bubble. Both places are as seen from its hero.
Vec3 PlayerActionPopup::FreePlaceNear(Vec3 usualPlace, const Camera& camera) const {
    const Rect bubble = canvasObject->GetComponent<UiRect>()->Bounds(); // in the world, where the last frame left it
    const float highest = HighestPlace(bubble, camera);
    const Vec3 placeInView(WayIntoView(bubble, camera), std::min(usualPlace.y, highest));
    const float mayRise = highest - placeInView.y;
    return placeInView + WayAroundFirstBubble(AreaAt(placeInView, bubble), mayRise, camera.Position().x);
}

// Returns which part of the world the bubble would cover there, as seen from its hero. `bubble` is what it covers now.
Rect PlayerActionPopup::AreaAt(Vec3 placeFromHero, const Rect& bubble) const {
    const Vec3 placeInWorld = Object().Parent()->Position() + placeFromHero;
    const Vec2 corner = bubble.Min() + Vec2(placeInWorld - Position());
    return {corner.x, corner.y, bubble.width, bubble.height};
}

// Returns how far a bubble has to move so that it doesn't lie on that of the first hero. `middle` is the picture's.
Vec3 PlayerActionPopup::WayAroundFirstBubble(const Rect& bubble, float mayRise, float middle) const {
    const Ref<PlayerActionPopup> first = FindFirstHerosBubble();
    if (!first) return {};
    const Rect firstBubble = first->canvasObject->GetComponent<UiRect>()->Bounds();
    return Vec3(WayAround(firstBubble, bubble, mayRise, middle));
}

// Returns how far the bubble stands beside its hero. That is only near the picture's sides, which would cut it off.
float PlayerActionPopup::WayIntoView(const Rect& bubble, const Camera& camera) const {
    const float farthest = std::max(0.f, camera.HalfView(Position().z).x - bubble.width / 2);
    const float herosPlace = player->Position().x - camera.Position().x; // from the picture's middle
    const float bubblesPlace = std::clamp(herosPlace, -farthest, farthest);
    return bubblesPlace - herosPlace;
}

// Returns how high above its hero the bubble may stand. There its upper edge touches the HUD.
float PlayerActionPopup::HighestPlace(const Rect& bubble, const Camera& camera) const {
    const float edgeOfHud = camera.Position().y + kBelowHud * camera.HalfView(Position().z).y;
    const float heightOfBubble = bubble.Max().y - Position().y; // above the place where it stands
    const float highestInWorld = edgeOfHud - heightOfBubble;
    return highestInWorld - Object().Parent()->Position().y;
}

// With two heroes on this device the second one's bubble gives way to the first one's. Returns none if it needn't.
Ref<PlayerActionPopup> PlayerActionPopup::FindFirstHerosBubble() const {
    const SessionData& session = *SessionData::FindInstance();
    const bool isSecondHero = player->playerIndex == 1;
    if (!session.isLocalCoOp() || !isSecondHero) return nullptr;
    const Ref<PlayerActionPopup> first = session.player->GetComponentInChildren<PlayerActionPopup>(kInactiveToo);
    const bool isShown = first && first->canvasObject->IsActive();
    return isShown ? first : nullptr;
}

// Returns what the player has to know to go on: that an opening waits for his friend, or how to open the map when that
// is new to him. Returns an empty hint if there is no such thing.
PlayerActionPopup::Hint PlayerActionPopup::FindHintToGoOn() const {
    if (timeHeld > kHeldLong) return {"", "", "Coop.WaitForFriend"};
    const bool isMapNew = GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map);
    if (!isMapNew) return {};
    const bool isOnlyWhileHeld = MapButton() == kQuickMap;
    return {MapButton(), " ", isOnlyWhileHeld ? "Tutorial.HoldForMap" : "Tutorial.MapTitle"};
}

// Returns a hint on something that the player seems to have forgotten, or an empty one.
PlayerActionPopup::Hint PlayerActionPopup::FindReminder() const {
    if (player->isNearPackage) return {};                            // the sign there says what its button does
    const bool isEnemyNear = timeSinceHadEnemyInRange < kEnemyShown; // or was a moment ago
    if (isEnemyNear && MayNeedMelee()) return {"#Melee Attack#", " ", "Tutorial.MeleeTextTitle"};
    if (IsSwapDue()) return {"", "", kSwapGuns};
    if (IsFastTravelDue()) return {MapButton(), "\n", "WorldMap.FastTravelTitle"};
    return {};
}

// Counts how long ago the hero has struck, and how long ago an enemy was last seen in reach. It takes time to look for
// enemies, so that is only done where the hint on melee could be shown.
void PlayerActionPopup::CountForMeleeHint() {
    timeSinceLastMeleeAttack += Time::Delta();
    timeSinceHadEnemyInRange += Time::Delta();
    const bool couldBeShown = !player->isNearPackage && MayNeedMelee();
    if (couldBeShown && IsEnemyInReach()) timeSinceHadEnemyInRange = 0;
}

// On a pad the map has a quicker button, which shows it only while it is held.
std::string_view PlayerActionPopup::MapButton() const {
    const Ref<Controller> device = player->controller ? player->controller->LastActive() : nullptr;
    const bool isQuick =
        device && device->type == ControllerType::Joystick && GameOptions::FindInstance()->leftStickMapEnabled;
    return isQuick ? kQuickMap : "#Show Map#";
}

// Counts how long an opening has held the hero back: two leave a room together, and he has come first. At an opening
// above him he jumps again and again, so between his jumps `timeHeld` runs down instead of beginning anew.
void PlayerActionPopup::CountTimeInOpening() {
    const bool isInOpening = player->wantsToLeaveLevel || player->wantedToLeaveLevel; // in this frame or the last
    const bool isHeld = isInOpening && SessionData::FindInstance()->GetOtherAlivePlayer(player);
    const float change = isHeld ? Time::Delta() : -kForgets * Time::Delta();
    timeHeld = std::clamp(timeHeld + change, 0.f, 2 * kHeldLong);
}

// Returns whether the player seems to have forgotten his melee weapon, because he hasn't struck for long. The more he
// has killed with it, the longer he may do without. In a boss's room nobody is reminded.
bool PlayerActionPopup::MayNeedMelee() const {
    const int kills = GameData::FindInstance()->heroStats[StatsNames::MeleeKills];
    const bool isPractised = kills > kPractice;
    if (!player->meleeWeapon || isPractised) return false;
    const float usualPause = kMeleePausePerKill * float(kills) + kMeleePause;
    const bool hasPausedLong = timeSinceLastMeleeAttack > usualPause;
    return hasPausedLong && !World::FindInstance()->currentLevel->HasBoss();
}

// Returns whether a strike could hit an enemy somewhere near.
bool PlayerActionPopup::IsEnemyInReach() {
    const Vec2 center = player->FindPlayerCenterPoint()->Position();
    const int count = Physics::InCircle(center, kReach, {"Enemy"}, overlapResults);
    for (const Ref<Collider>& body : std::span(overlapResults).first(size_t(count))) {
        if (!IsTarget(*body)) continue;
        const bool isBehindWall = bool(CommonTools::RaycastFromTo(center, body->Center(), kWalls));
        if (!isBehindWall) return true;
    }
    return false;
}

// Returns whether the player is still to be told how to swap his guns. That waits for a quiet moment, in which he could
// also open the map, and ends after some seconds.
bool PlayerActionPopup::IsSwapDue() const {
    const World& world = *World::FindInstance();
    const bool isQuiet = world.worldMap && world.worldMap->canShowMap && !world.currentLevel->HasBoss();
    if (!isQuiet) return false;
    const bool hasSecondGun = !player->playerWeaponController->firearmsInBackpack.empty();
    const bool wasShownLong = showingChangeWeaponTipTimer >= kSwapShown;
    return hasSecondGun && !wasShownLong && !TutorialUI::WasFollowed(TutorialUI::Hint::WeaponChanged);
}

// In a dead end with nothing left to do, the map leads on faster than the way back. Players who have travelled by it a
// few times know that.
bool PlayerActionPopup::IsFastTravelDue() const {
    const World& world = *World::FindInstance();
    const bool isKnown = GameData::FindInstance()->heroStats[StatsNames::TeleportsUsed] > kTravelled;
    const bool hasEnemies = SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom] != 0;
    const bool leadsTheWay = TorvexMultiplayer::IsHost();
    if (isKnown || hasEnemies || !leadsTheWay) return false;
    if (!CanTravelNow() || IsRoomForItself(*world.currentLevel)) return false;
    return world.worldGenerator && world.worldGenerator->IsPlayerInADeadEnd();
}

COMPONENT(ActionPopUp)
COMPONENT(PlayerActionPopup)
