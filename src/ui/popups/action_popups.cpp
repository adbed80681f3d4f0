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

// Shows the hint, and writes its text only when it is new.
void Show(const Ref<SceneObject>& bubble, const Ref<RichText>& label, const std::string& text, std::string& written,
          const Ref<PlatformerCharacter2D>& hero) {
    bubble->SetActive(!text.empty());
    if (text.empty() || text == written) return;
    written = text;
    CommonTools::ShowActionGlyphs(label, text, hero);
    Canvas::Arrange(*bubble);
}

// Returns the way on which a bubble gives way to another one: upward, or toward `middle` where it may not rise so far.
Vec2 WayAround(const Rect& other, const Rect& bubble, float mayRise, float middle) {
    const Vec2 fromOther = bubble.Center() - other.Center();
    const Vec2 apart = Vec2(bubble.width + other.width, bubble.height + other.height) / 2 + Vec2(kBeside, kTail);
    if (std::abs(fromOther.x) >= apart.x || std::abs(fromOther.y) >= apart.y) return {};
    if (const float up = apart.y - fromOther.y; up <= mayRise) return {0, up};
    return {(other.Center().x < middle ? apart.x : -apart.x) - fromOther.x, 0};
}
}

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

void ActionPopUp::SetPopupText(Ref<PlatformerCharacter2D> hero, const std::string& text) {
    if (!actionPopUp) return;
    if (!hero) hero = TorvexMultiplayer::GetLocalPlayer();
    Show(actionPopUp, actionText, text, textToShowSet, hero);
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
    Show(canvasObject, popupText, text, textToShowSet, player);
}

// The hero may have gone into another room in this frame, where other hints hold.
void PlayerActionPopup::LateUpdate() {
    if (DeveloperTools::hidePlatformDependantUI) Object().SetActive(false);
    Object().SetLocalPosition(PlaceOfBubble());

    if (CommonElementsLoader::isMainMenu) return SetPopupText("");
    const World& world = *World::FindInstance();
    const bool isLeftToOthers = world.isTutorial || GameData::FindInstance()->BuildVersion()->isTrailerBuild;
    if (isLeftToOthers || !world.currentLevel) return;
    if (!player->isLocalPlayer || world.currentLevel->isSecretLevel) return SetPopupText("");
    // A hint stays for seconds, so its text is not made anew in each frame.
    const Hint hint = ChooseHint();
    if (hint != shownHint || hintLanguage != Texts::Language()) {
        shownHint = hint;
        hintLanguage = Texts::Language();
        hintText = hint == Hint() ? "" : Join(hint.action, hint.between, LocalizedText(hint.key));
    }
    if (player->isDead) return SetPopupText("");
    SetPopupText(hintText);
}

// At the picture's edge a bubble gives way to the middle. The second hero's bubble stands above the first one's where
// it would cover that, or beside it where the HUD begins.
Vec3 PlayerActionPopup::PlaceOfBubble() const {
    const SessionData& session = *SessionData::FindInstance();
    const Rect bubble = canvasObject->GetComponent<UiRect>()->Bounds();
    const Vec3 origin = Object().Parent()->Position();
    Vec3 place = session.IsCoOp() ? kAboveMarker : Vec3();
    const Ref<Camera> camera = Camera::Main();
    if (!camera) return place;
    const float farthest = std::max(0.f, camera->HalfView(Position().z).x - bubble.width / 2);
    const float fromMiddle = player->Position().x - camera->Position().x;
    place.x = std::clamp(fromMiddle, -farthest, farthest) - fromMiddle;
    const float top = bubble.Max().y - Position().y;
    const float highest = camera->Position().y + kBelowHud * camera->HalfView(Position().z).y - top - origin.y;
    place.y = std::min(place.y, highest);
    if (!session.isLocalCoOp() || player->playerIndex != 1) return place;

    const Ref<PlayerActionPopup> first = session.player->GetComponentInChildren<PlayerActionPopup>(kInactiveToo);
    if (!first || !first->canvasObject->IsActive()) return place;
    const Rect other = first->canvasObject->GetComponent<UiRect>()->Bounds();
    const Vec2 corner = bubble.Min() + Vec2(origin + place - Position());
    return place + Vec3(WayAround(other, {corner.x, corner.y, bubble.width, bubble.height}, highest - place.y,
                                  camera->Position().x));
}

// Returns the first hint that has something to say.
PlayerActionPopup::Hint PlayerActionPopup::ChooseHint() {
    if (ExplainWait()) return {"", "", "Coop.WaitForFriend"};
    if (GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map))
        return {MapButton(), " ", MapButton() == kQuickMap ? "Tutorial.HoldForMap" : "Tutorial.MapTitle"};
    timeSinceLastMeleeAttack += Time::Delta();
    timeSinceHadEnemyInRange += Time::Delta();
    if (player->isNearPackage) return {}; // the sign there says what its button does
    if (OfferMelee()) return {"#Melee Attack#", " ", "Tutorial.MeleeTextTitle"};
    if (OfferSwap()) return {"", "", "ControlMapper.ChangeSlot"};
    return IsFastTravelDue() ? Hint{MapButton(), "\n", "WorldMap.FastTravelTitle"} : Hint();
}

// On a pad the map has a quicker button, which shows it only while it is held.
std::string_view PlayerActionPopup::MapButton() const {
    const Ref<Controller> device = player->controller ? player->controller->LastActive() : nullptr;
    const bool isQuick =
        device && device->type == ControllerType::Joystick && GameOptions::FindInstance()->leftStickMapEnabled;
    return isQuick ? kQuickMap : "#Show Map#";
}

// Two leave a room together, so an opening holds back whoever comes first. In one above him he may jump again and
// again.
bool PlayerActionPopup::ExplainWait() {
    const bool isHeld = (player->wantsToLeaveLevel || player->wantedToLeaveLevel) &&
                        SessionData::FindInstance()->GetOtherAlivePlayer(player);
    timeHeld = std::clamp(timeHeld + Time::Delta() * (isHeld ? 1 : -kForgets), 0.f, 2 * kHeldLong);
    return timeHeld > kHeldLong;
}

bool PlayerActionPopup::OfferMelee() {
    const int kills = GameData::FindInstance()->heroStats[StatsNames::MeleeKills];
    if (!player->meleeWeapon || kills > kPractice) return false;
    if (timeSinceLastMeleeAttack <= kMeleePausePerKill * float(kills) + kMeleePause) return false;
    if (World::FindInstance()->currentLevel->HasBoss()) return false;
    LookForEnemies();
    return timeSinceHadEnemyInRange < kEnemyShown;
}

void PlayerActionPopup::LookForEnemies() {
    const Vec2 center = player->FindPlayerCenterPoint()->Position();
    const int count = Physics::InCircle(center, kReach, {"Enemy"}, overlapResults);
    for (const Ref<Collider>& body : std::span(overlapResults).first(size_t(count))) {
        const Ref<DamageableObjectEnemy> owner = body->GetComponentInParent<DamageableObjectEnemy>();
        if (owner && (owner->isDead || IsLifeless(owner->damageInfo.source)))
            continue; // a crate may go off at a strike
        if (!CommonTools::RaycastFromTo(center, body->Center(), kWalls)) timeSinceHadEnemyInRange = 0;
    }
}

bool PlayerActionPopup::OfferSwap() {
    const World& world = *World::FindInstance();
    if (!world.worldMap || !world.worldMap->canShowMap || world.currentLevel->HasBoss() ||
        player->playerWeaponController->firearmsInBackpack.empty() ||
        TutorialUI::WasFollowed(TutorialUI::Hint::WeaponChanged) || showingChangeWeaponTipTimer >= kSwapShown)
        return false;
    showingChangeWeaponTipTimer += Time::UnscaledDelta();
    return true;
}

bool PlayerActionPopup::IsFastTravelDue() const {
    const World& world = *World::FindInstance();
    const SessionData& session = *SessionData::FindInstance();
    const Level& room = *world.currentLevel;
    if (GameData::FindInstance()->heroStats[StatsNames::TeleportsUsed] > kTravelled ||
        session.heroStats[StatsNames::EnemiesInRoom] != 0 || session.player->teleportUsagesCounter < 1)
        return false;
    if (!world.worldMap || !world.worldMap->canShowMap || !WorldMap::CanFastTravel()) return false;
    if (room.hasNPC != NPCType::None || room.hasPackage || room.isExitLevel || room.isStoryLevel ||
        room.isSketchActive || room.isHalfSketchActive)
        return false;
    return TorvexMultiplayer::IsHost() && world.worldGenerator && world.worldGenerator->IsPlayerInADeadEnd();
}

COMPONENT(ActionPopUp)
COMPONENT(PlayerActionPopup)
