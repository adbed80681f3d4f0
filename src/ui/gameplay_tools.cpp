#include "ui/gameplay_tools.h"

#include "bosses/boss_state_machine.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/devices/peripheral_animations_handler.h"
#include "progression/text_cloud.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
constexpr float kLongestFade = 5;    // seconds, after which the player has control again whatever the fade does
constexpr int kHudOrder = 5;         // of canvases: below every screen
constexpr int kBeforeWindows = 21;   // below the panels that compare items
constexpr float kPuppetView = 2.74f; // half a height that shows one hero
constexpr Vec3 kBeside{-0.9f, 1};    // the cloud, from the mouth

// Adds the challenge's pay to a boss's drops.
void PayChallenge(const Ref<SceneObject>& killedBoss, SpawnCollectiblesOnDestroy& drops) {
    const Ref<BossStateMachine> boss = killedBoss->GetComponentInParent<BossStateMachine>(kInactiveToo);
    const Ref<BossUI> terms = boss && boss->bossUI ? boss->bossUI->GetComponent<BossUI>() : nullptr;
    if (!terms) return;
    drops.enemyBaseInk = Round(terms->challengeBonusInk * float(drops.enemyBaseInk));
    if (TorvexMultiplayer::IsClient()) return;
    const Inventory& items = *OrFirstHero(drops.killerPlatformerCharacter2D)->inventory;
    for (int i = 0; i < terms->challengeHealtBubblesCount; ++i)
        drops.InstantiateCollectible(drops.healthCollectible)->extraLifeTime += items[Modifier::HealerExtendedLifeTime];
}

// Covers the screen and blocks input while it exists. As a routine's local variable it is cleaned up however the
// routine ends.
class Cover {
public:
    explicit Cover(const Ref<SceneObject>& overlay) : overlay_(overlay), events_(EventSystem::Current()) { Set(true); }
    ~Cover() { Set(false); }
    Cover(const Cover&) = delete;

private:
    void Set(bool covered) {
        if (overlay_) overlay_->SetActive(covered);
        if (events_) events_->sendsNavigation = !covered;
        if (Ref<GameOptions> options = GameOptions::FindInstance()) options->blockInput = covered;
    }
    Ref<SceneObject> overlay_;
    Ref<EventSystem> events_;
};

Routine FadeWhenFree(std::function<void()> action) {
    while (UIRoot::Get()->GUIFade->Object().Parent()->IsActiveSelf()) co_await NextFrame();
    SessionData::FindInstance()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(action, {0, 0, 0, 1}));
}
}

void GameplayTools::InGameUI(bool general, bool health, bool ink) {
    Ref<::InGameUI> hud = Hud();
    if (!hud) return;
    hud->GetComponent<CanvasGroup>()->alpha = general;
    // A window leaves what its reader pays with, so neither its shade nor the frame in a hero's colour may cover that.
    hud->GetComponentInParent<Canvas>(kInactiveToo)->order = general ? kHudOrder : kBeforeWindows;
    for (const Ref<HealthBar>& bar : hud->healthBars) bar->GetComponent<CanvasGroup>()->alpha = health;
    if (hud->scoreText) hud->scoreText->Object().Parent()->Parent()->GetComponent<CanvasGroup>()->alpha = ink;
    hud->showSessionTime = general;
    if (hud->enemiesInRoomText) hud->enemiesInRoomText->Object().Parent()->SetActive(false);
}

Routine GameplayTools::FadeOutAndInvokeMethod(std::function<void()> action, Color fadeColor) {
    Ref<Animator> fade = UIRoot::Get()->GUIFade;
    Ref<SceneObject> overlay = fade->Object().Parent();
    if (overlay->IsActiveSelf()) co_return;
    Cover cover(overlay);
    fade->GetComponentInChildren<Image>(kInactiveToo)->color = fadeColor;
    const auto isOverdue = [end = Time::Now() + kLongestFade] { return Time::Now() > end; };
    co_await Until([=] { return fade->HasPassed("Fade_Idle", 0) || isOverdue(); });
    action();
    co_await EndOfFrame();
    co_await EndOfFrame();
    fade->SetTrigger("Next");
    co_await Until([=] { return (!fade->InTransition() && fade->HasPassed("Fade_Out")) || isOverdue(); });
}

Routine GameplayTools::FadeIntoOtherRoom(std::function<void()> changeRooms) {
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->ReadOnInNextRoom();
    const std::shared_ptr<Level> room = CurrentRoom();
    const Ref<SceneObject> overlay = UIRoot::Get()->GUIFade->Object().Parent();
    while (overlay->IsActiveSelf()) co_await NextFrame();
    const auto changeUnlessOver = [changeRooms = std::move(changeRooms)] {
        if (!SessionData::FindInstance()->IsNobodyLeft()) changeRooms();
    };
    if (CurrentRoom() == room) World::FindInstance()->StartRoutine(FadeOutAndInvokeMethod(changeUnlessOver, Color()));
}

void GameplayTools::FadeOutSoonAndInvoke(std::function<void()> action) {
    SessionData::FindInstance()->StartRoutine(FadeWhenFree(std::move(action)));
}

void GameplayTools::HighlightFirstButton(const Ref<SceneObject>& parent) {
    Ref<EventSystem> events = EventSystem::Current();
    if (!events) return;
    for (const Ref<Button>& button : parent->GetComponentsInChildren<Button>()) {
        if (!button->IsInteractable()) continue;
        events->Select(button->Object());
        if (Ref<Animator> animator = button->GetComponent<Animator>()) animator->SetTrigger("Highlighted");
        return;
    }
}

Routine GameplayTools::HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent) {
    co_await EndOfFrame();
    while (!EventSystem::Current()) co_await NextFrame(); // a notice in front of the screen waits for its answer
    HighlightFirstButton(buttonToHighlightParent);
}

std::vector<Ref<SceneObject>> GameplayTools::CreatePuppets(bool motionless, float puppetRenderSideShift, bool faceing,
                                                           float scale, bool flipSecondPlayer,
                                                           float coopOrthographicSize) {
    const Ref<SessionData> session = SessionData::FindInstance();
    std::vector<Ref<SceneObject>> puppets;
    for (const Ref<PlatformerCharacter2D>& hero : session->activePlayers) {
        const Ref<SceneObject> puppet = hero->CreatePuppet();
        if (flipSecondPlayer && puppets.size() == 1) faceing = !faceing;
        if (motionless) session->StartRoutine(hero->MotionlessPuppet(puppet, faceing, scale));
        if (Ref<Camera> camera = puppet->GetComponentInChildren<Camera>(kInactiveToo))
            camera->halfHeight = session->IsCoOp() ? coopOrthographicSize : kPuppetView;
        puppets.push_back(puppet);
    }
    if (Ref<Camera> camera = session->IsCoOp() ? puppets[0]->GetComponentInChildren<Camera>(kInactiveToo) : nullptr) {
        const Vec3 place = camera->Object().LocalPosition();
        camera->Object().SetLocalPosition({puppetRenderSideShift, place.y, place.z});
    }
    return puppets;
}

Ref<SceneObject> GameplayTools::DisplayComicCloud(const std::string& text, const Ref<SceneObject>& where,
                                                  bool autoDestroy) {
    const Ref<SceneObject> original = PrefabReference::GetPrefab("TextCloud");
    if (!original) return {};
    const Ref<SceneObject> cloud = Instantiate(original, where->Position());
    if (where->Parent()) cloud->SetParent(where->Parent());
    cloud->SetPosition(where->Position() + kBeside);
    const Ref<TextCloud> speech = cloud->GetComponent<TextCloud>();
    speech->DisplayText(text);
    speech->autoDestroy = autoDestroy;
    return cloud;
}

void GameplayTools::PayBossVictory(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged) {
    const Ref<SpawnCollectiblesOnDestroy> drops = killedBoss->GetComponent<SpawnCollectiblesOnDestroy>();
    if (!drops) return;
    if (flawless) drops->enemyBaseInk *= 2;
    if (hasBeenChallenged) PayChallenge(killedBoss, *drops);
}

void GameplayTools::DisplayBossVictoryUI(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged) {
    const Ref<SceneObject>& banner = GameMaster::gm->inGameUi->bossVictoryGui;
    banner->SetActive(true);
    banner->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText(flawless ? "FlawlessVictory" : "Victory");
    banner->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Show");
    if (killedBoss) PayBossVictory(killedBoss, flawless, hasBeenChallenged);
    PeripheralAnimationsHandler::PlayAnimation("ChromaVictory", 1, PeripheralAnimationsHandler::AnimType::Blinking);
}

int GameplayTools::GetCustomHeadCustomizableIdx() {
    return GameData::FindInstance()->standardHeadCount;
}
