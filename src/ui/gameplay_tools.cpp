#include "ui/gameplay_tools.h"

#include "bosses/boss_state_machine.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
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
constexpr float kLongestFade = 5; // seconds, after which the player has control again whatever the fade does
constexpr int kBelowScreens = 5;  // orders of canvases
constexpr int kAboveShade = 21;   // of a window; below the panels that compare items
constexpr Vec3 kBeside{-0.9f, 1}; // the cloud, from the mouth

// The heroes may die while the screen fades. Then the action is left out.
std::function<void()> UnlessRunIsLost(std::function<void()> action) {
    return [action = std::move(action)] {
        if (!SessionData::FindInstance()->IsNobodyLeft()) action();
    };
}

// Returns the card that introduced the boss. It has the terms of the harder fight.
Ref<BossUI> CardOf(const SceneObject& bossBody) {
    const Ref<BossStateMachine> boss = bossBody.GetComponentInParent<BossStateMachine>(kInactiveToo);
    return boss && boss->bossUI ? boss->bossUI->GetComponent<BossUI>() : nullptr;
}

void DropHealthBubbles(SpawnCollectiblesOnDestroy& drops, int count) {
    const Inventory& itemsOfKiller = *OrFirstHero(drops.killerPlatformerCharacter2D)->inventory;
    for (int i = 0; i < count; ++i) {
        const auto bubble = drops.InstantiateCollectible(drops.healthCollectible);
        bubble->extraLifeTime += itemsOfKiller[Modifier::HealerExtendedLifeTime];
    }
}

// A boss who was beaten in the harder fight drops more ink, and at once some health. His card says how much.
void RewardHarderFight(const SceneObject& killedBoss, SpawnCollectiblesOnDestroy& drops) {
    const Ref<BossUI> card = CardOf(killedBoss);
    if (!card) return;
    const float inkFactor = card->challengeBonusInk;
    drops.enemyBaseInk = Round(inkFactor * float(drops.enemyBaseInk));
    const bool makesDrops = TorvexMultiplayer::IsHost(); // a client gets its host's
    if (makesDrops) DropHealthBubbles(drops, card->challengeHealtBubblesCount);
}

// Covers the screen and blocks input while it exists. A routine's local variable goes however the routine ends.
class CoverWhileAlive {
public:
    explicit CoverWhileAlive(const Ref<SceneObject>& overlay) : overlay_(overlay), events_(EventSystem::Current()) {
        Set(true);
    }
    ~CoverWhileAlive() { Set(false); }
    CoverWhileAlive(const CoverWhileAlive&) = delete;

private:
    void Set(bool covered) {
        if (overlay_) overlay_->SetActive(covered);
        if (events_) events_->sendsNavigation = !covered;
        if (Ref<GameOptions> options = GameOptions::FindInstance()) options->blockInput = covered;
    }
    Ref<SceneObject> overlay_;
    Ref<EventSystem> events_;
};

// Returns what covers the screen during a fade, and is only active then.
Ref<SceneObject> FadeOverlay() {
    return UIRoot::Get()->GUIFade->Object().Parent();
}

// The animation that covers the screen, and uncovers it when it is told to. One that hangs counts as done after
// kLongestFade, so that the player gets his game back.
class FadeAnimation {
public:
    explicit FadeAnimation(Color color) { animator_->GetComponentInChildren<Image>(kInactiveToo)->color = color; }
    bool HasCovered() const { return animator_->HasPassed("Fade_Idle", 0) || IsOverdue(); }
    void Uncover() const { animator_->SetTrigger("Next"); }
    bool HasUncovered() const {
        const bool hasFadedOut = !animator_->InTransition() && animator_->HasPassed("Fade_Out");
        return hasFadedOut || IsOverdue();
    }

private:
    bool IsOverdue() const { return Time::Now() > latestEnd_; }

    Ref<Animator> animator_ = UIRoot::Get()->GUIFade;
    double latestEnd_ = Time::Now() + kLongestFade;
};

// Waits for the end of another fade, then begins this one.
Routine FadeWhenFree(std::function<void()> action) {
    constexpr Color kBlack{0, 0, 0, 1};
    while (GameplayTools::IsFadeRunning()) co_await NextFrame();
    SessionData::FindInstance()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(action, kBlack));
}

// Hides a part of the HUD by making it transparent. It goes on working meanwhile.
void SetVisible(const SceneObject& part, bool isVisible) {
    part.GetComponent<CanvasGroup>()->alpha = isVisible ? 1 : 0;
}
}

// Shows or hides three parts of the HUD: the health bars, the ink, and with `general` everything else. Where heroes pay
// with health and ink in a window, only these are shown, and above the window's shade.
void GameplayTools::InGameUI(bool general, bool health, bool ink) {
    const Ref<::InGameUI> hud = Hud();
    if (!hud) return;
    SetVisible(hud->Object(), general);
    hud->showSessionTime = general;
    for (const Ref<HealthBar>& bar : hud->healthBars) SetVisible(bar->Object(), health);
    if (hud->scoreText) SetVisible(*hud->scoreText->Object().Parent()->Parent(), ink); // with the panel around it
    hud->GetComponentInParent<Canvas>(kInactiveToo)->order = general ? kBelowScreens : kAboveShade;
}

bool GameplayTools::IsFadeRunning() {
    return FadeOverlay()->IsActiveSelf();
}

// Fades the screen to a colour, calls `action` while nothing else is seen, and fades back. While another fade runs,
// `action` is never called: FadeOutSoonAndInvoke is for what mustn't be lost.
Routine GameplayTools::FadeOutAndInvokeMethod(std::function<void()> action, Color fadeColor) {
    if (IsFadeRunning()) co_return;
    const CoverWhileAlive cover(FadeOverlay()); // also blocks the input, until this routine ends
    const FadeAnimation fade(fadeColor);
    co_await Until([fade] { return fade.HasCovered(); });
    action();
    co_await EndOfFrame(); // of this frame
    co_await EndOfFrame(); // and of the next one
    fade.Uncover();
    co_await Until([fade] { return fade.HasUncovered(); });
}

// Changes rooms behind a white screen, after any fade that is running now. If that one has changed the room already,
// nothing is left to do.
Routine GameplayTools::FadeIntoOtherRoom(std::function<void()> changeRooms) {
    // The host's next messages are about the next room, so a client leaves them unread until it is there.
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->ReadOnInNextRoom();

    const std::shared_ptr<Level> roomBefore = CurrentRoom();
    while (IsFadeRunning()) co_await NextFrame();
    const bool hasOtherFadeChangedRoom = CurrentRoom() != roomBefore;
    if (hasOtherFadeChangedRoom) co_return;

    constexpr Color kWhite{1, 1, 1, 1};
    World::FindInstance()->StartRoutine(FadeOutAndInvokeMethod(UnlessRunIsLost(std::move(changeRooms)), kWhite));
}

// Calls `action` behind a black screen, after any fade that is running now.
void GameplayTools::FadeOutSoonAndInvoke(std::function<void()> action) {
    SessionData::FindInstance()->StartRoutine(FadeWhenFree(std::move(action)));
}

// Selects the first button that can be used, so that keys and pads have somewhere to start.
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

// Selects the first button of a screen that is just opening. That waits until the screen can be used: in the next
// frame, or when the notice in front of it is answered.
Routine GameplayTools::HighlightButtonNextFrame(Ref<SceneObject> buttonToHighlightParent) {
    co_await EndOfFrame();
    while (!EventSystem::Current()) co_await NextFrame(); // there is none as long as a notice is shown
    HighlightFirstButton(buttonToHighlightParent);
}

// Makes a puppet of each hero who takes part, for a screen that shows them.
std::vector<Ref<SceneObject>> GameplayTools::CreatePuppets(bool motionless, bool faceing, float scale,
                                                           bool flipSecondPlayer) {
    const Ref<SessionData> session = SessionData::FindInstance();
    std::vector<Ref<SceneObject>> puppets;
    for (const Ref<PlatformerCharacter2D>& hero : session->activePlayers) {
        const Ref<SceneObject> puppet = hero->CreatePuppet();
        const bool isSecond = !puppets.empty();
        const bool looksOtherWay = isSecond && flipSecondPlayer;
        const bool looksLeft = looksOtherWay ? !faceing : faceing;
        if (motionless) session->StartRoutine(hero->MotionlessPuppet(puppet, looksLeft, scale));
        puppets.push_back(puppet);
    }
    return puppets;
}

// Lets somebody speak: shows a speech bubble beside `where`.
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

// Raises what a beaten boss drops when he is destroyed, so it is called before that.
void GameplayTools::RaiseBossDrops(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged) {
    const Ref<SpawnCollectiblesOnDestroy> drops = killedBoss->GetComponent<SpawnCollectiblesOnDestroy>();
    if (!drops) return;
    if (flawless) drops->enemyBaseInk *= 2;
    if (hasBeenChallenged) RewardHarderFight(*killedBoss, *drops);
}

// Called when a boss dies: the heroes see that they have won, and he drops what they have earned.
void GameplayTools::DisplayBossVictoryUI(const Ref<SceneObject>& killedBoss, bool flawless, bool hasBeenChallenged) {
    ShowVictoryBanner(flawless);
    RaiseBossDrops(killedBoss, flawless, hasBeenChallenged);
}

// Shows the victory, also with the lights of keyboards and mice that have some.
void GameplayTools::ShowVictoryBanner(bool flawless) {
    const Ref<SceneObject>& banner = GameMaster::gm->inGameUi->bossVictoryGui;
    banner->SetActive(true);
    banner->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText(flawless ? "FlawlessVictory" : "Victory");
    banner->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Show");
    PeripheralAnimationsHandler::PlayAnimation("ChromaVictory", 1, PeripheralAnimationsHandler::AnimType::Blinking);
}

// Returns the index of the head that players make themselves. It comes after the standard ones.
int GameplayTools::GetCustomHeadCustomizableIdx() {
    return GameData::FindInstance()->standardHeadCount;
}
