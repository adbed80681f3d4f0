#include "ui/hud/in_game_ui.h"

#include "bosses/boss_state_machine.h"
#include "combat/combo_system.h"
#include "common/button_glyphs.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/search.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_shake.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/health_bar.h"
#include "ui/options/quality_adjuster.h"
#include "world/world.h"

namespace {
constexpr float kShakeTime = 0.32f, kTestShake = 4;
constexpr float kInkSpeed = 2, kGoldSpeed = 4; // parts of what is missing, a second
constexpr float kMultiKillTime = 1;            // seconds
constexpr float kSmooth = 59.5f;               // frames a second that need no mention
constexpr Vec2 kSafeArea{-45, -25};

void Shake(const Ref<SceneObject>& part, float intensity) {
    if (Ref<CameraShake> shake = part ? part->GetComponent<CameraShake>() : nullptr)
        shake->DoShake(intensity, kShakeTime);
}

void SetVisible(const Ref<SceneObject>& banner, bool visible) {
    if (Ref<Animator> animator = banner ? banner->GetComponentInChildren<Animator>(kInactiveToo) : nullptr)
        animator->SetBool("Visible", visible);
}

bool HasEffects() {
    return GameOptions::FindInstance()->graphicQualities.at(
               Index(GameOptions::GraphicQualityElementsNames::EnviroParticles)) == 1;
}

// Brings a shown number closer to the real one: a loss shows at once, a gain counts up.
void Follow(float& shown, int real, float speed) {
    const float target = float(real);
    shown =
        shown > target || !HasEffects() ? target : Lerp(shown, target, std::min(1.f, speed * Time::UnscaledDelta()));
}

void Write(const Ref<Text>& text, float amount, int& written) {
    if (Round(amount) == written) return;
    written = Round(amount);
    if (text) text->text = std::to_string(written);
}

// On a touch screen the mark has gone to the button itself, which needs no hint.
void ShowButton(const Ref<RichText>& label, const Ref<SceneObject>& mark, const char* action,
                const Ref<PlatformerCharacter2D>& hero, bool isTold) {
    const Ref<SceneObject> hint = label->Object().Parent();
    const bool isShown = isTold && mark->Parent() == hint->Parent();
    SetShown(hint->FindChild("HintKey_Circle"), isShown);
    SetShown(hint->Parent()->FindChild("Add"), isShown);
    if (!isShown)
        label->text.clear();
    else if (label->text.empty())
        CommonTools::ShowActionGlyphs(label, action, hero, true);
}

SceneObject& Group(const Text& readout) {
    return *readout.Object().Parent()->Parent();
}
}

void InGameUI::Created() {
    if (GameMaster::gm) GameMaster::gm->inGameUi = *this;
    for (const Ref<SceneObject>& mark : grenadeAdd) grenadeWidgets_.push_back(mark->Parent());
    for (const Ref<SceneObject>& mark : superPowerAdd) powerWidgets_.push_back(mark->Parent());
    ReasignComboGui(); // a stored run may bring a combo before the first frame
    Texts::WhenLanguageChanged().Add(*this, [this] {
        std::ranges::fill(comboMultiplayerTextValueSet, -1.f);
        if (displayedLastFrameChallengeToBeRewarded) WriteChallengeBanner();
    });
}

void InGameUI::Start() {
    for (const auto* banners : {&potionInterfaceObjects, &npcChallengesInteraceObjects})
        for (const Ref<SceneObject>& banner : *banners) SetVisible(banner, false);
    SetVisible(challengeCompleteGui, false);
    for (const Ref<SceneObject>& shield : armorShield)
        armorCountText.push_back(shield->GetComponentInChildren<Text>(kInactiveToo));
    ResetInGameUI();
    ResetHighestComboShown();

    // Bars go on where the last room left them.
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        if (hero->playerIndex >= ssize(healthBars)) continue;
        GameMaster::gm->UpdatePlayerHealthBarValue(hero);
        healthBars[size_t(hero->playerIndex)]->healthBarTimer = hero->playerData.healthBarTimer;
    }

    if (Ref<SceneObject> canvas = Object().Parent())
        sketchAdd1List = CommonTools::FindAllInHierarchy(canvas, "SketchAdd_01");
    for (const Ref<SceneObject>& strokes : comboSketchAdd1) std::erase(sketchAdd1List, strokes);
    if (!scoreText) return;
    UiRect& panel = *scoreText->Object().Parent()->GetComponent<UiRect>();
    const Vec2 inset = GameMaster::IsSafeArea90Required ? kSafeArea : Vec2();
    panel.SetAnchoredPosition(Vec2{0, panel.AnchoredPosition().y} + inset);
}

void InGameUI::Update() {
    if (!GameMaster::HasSetMainController()) return;
    const SessionData& session = *SessionData::FindInstance();
    if (wasLocalCoop != session.IsCoOp()) ChangeUILayout(session.IsCoOp());
    CountInk();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) {
        const size_t i = size_t(hero->playerIndex);
        if (i < comboGui.size()) DrawCombo(i);
        if (i < healthBars.size()) hero->playerData.healthBarTimer = healthBars[i]->healthBarTimer;
    }

    if (multiKillUiActive) multiKillUiActiveTime -= Time::Delta();
    if (multiKillUiActiveTime <= 0) {
        multiKillUiActive = false;
        SetVisible(multiKillUi, false);
    }
    ShowButtons();
    if (shake) GuiShake(kTestShake);
    ShowFrameRate();
    if (timeText) {
        const Ref<World> world = World::FindInstance();
        const bool isInLesson = world && world->isTutorial; // its title stands there
        const bool isShown = showSessionTime && !isInLesson && GameOptions::FindInstance()->showRuntimeCounter;
        Group(*timeText).SetActive(isShown);
        if (isShown) timeText->text = CalculateTime();
    }
    if (enemiesInRoomText) enemiesInRoomText->Object().Parent()->SetActive(false);
    ShowPencilStrokes();
    AnnounceChallenges();
}

void InGameUI::CountInk() {
    Follow(setInkAmount, pouringInk.value_or(GameData::FindInstance()->ink()), kInkSpeed);
    Follow(setGoldenInkAmount, SessionData::FindInstance()->goldenInk, kGoldSpeed);
    Write(scoreText, setInkAmount, setInkAmountIntValue);
    Write(goldenInkText, setGoldenInkAmount, setGoldenInkAmountIntValue);
    if (goldenInkText) goldenInkText->Object().Parent()->SetActive(setGoldenInkAmountIntValue > 0 || pricesShown > 0);
    Write(chaosEssenceText, setChaosEssenceAmount, setChaosEssenceAmountIntValue);
    chaosEssenceTimeVisible -= Time::Delta();
    if (chaosEssence) chaosEssence->GetComponent<CanvasGroup>()->alpha = chaosEssenceTimeVisible > 0;
}

// A friend on another device looks after his own grenades and power. Hints are also hidden while a trailer is recorded.
void InGameUI::ShowButtons() const {
    const Ref<BuildVersion> build = GameData::FindInstance()->BuildVersion();
    const bool isFilmed = build && (build->isTrailerWithUIBuild ||
                                    (DeveloperTools::hidePlatformDependantUI && build->GetIsNotPublicBuild()));
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const size_t i = size_t(hero->playerIndex);
        if (i >= grenadeHintText.size()) continue;
        for (const Ref<SceneObject>& widget : {grenadeWidgets_.at(i), powerWidgets_.at(i)})
            widget->GetComponent<CanvasGroup>()->alpha = hero->isLocalPlayer;
        const bool isTold = hero->isLocalPlayer && !isFilmed;
        ShowButton(grenadeHintText[i], grenadeAdd.at(i), "#Grenade#", hero, isTold);
        ShowButton(superPowerHintText.at(i), superPowerAdd.at(i), "#Use Superpower#", hero, isTold);
    }
    if (bossHealthBar && (isFilmed || (build && build->isTrailerBuild)))
        SetShown(CommonTools::FindInHierarchy(bossHealthBar, "Name"), false);
    if (isFilmed)
        for (const Ref<SceneObject>& badge : comboBest) badge->SetActive(false);
}

void InGameUI::ShowFrameRate() {
    fps = QualityAdjuster::CurrentFPS;
    const Ref<BuildVersion> build = showFPS ? GameData::FindInstance()->BuildVersion() : nullptr;
    const bool isShown = build && build->isDevBuild && !build->isTrailerBuild && fps < kSmooth;
    DeveloperTools::displayedFPS = isShown ? Round(fps) : 0;
    if (!fpsText) return;
    if (isShown) fpsText->text = std::to_string(DeveloperTools::displayedFPS);
    Group(*fpsText).SetActive(isShown);
}

void InGameUI::ShowPencilStrokes() const {
    const World& world = *World::FindInstance();
    const bool isSecret = world.currentLevel && world.currentLevel->isSecretLevel;
    const bool isPencil = isSecret || world.worldIndex == kEpilogue;
    if (!isPencil || HasEffects())
        for (const Ref<SceneObject>& strokes : sketchAdd1List) strokes->SetActive(isPencil);

    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const size_t i = size_t(hero->playerIndex);
        const bool hasCombo = hero->comboSystem->actualCombo > 0;
        if (i >= comboSketchAdd1.size() || (hasCombo && !HasEffects())) continue;
        SetShown(comboSketchAdd1[i], hasCombo && isPencil);
        SetShown(comboSketchAdd2[i], hasCombo && isSecret);
        SetShown(comboSketchAdd3[i], hasCombo && isSecret);
    }
}

void InGameUI::SuperPowerGui(Powers, const Asset<Sprite>& icon, int playerIndex) {
    if (playerIndex < ssize(superPowerTypeIcon)) superPowerTypeIcon.at(size_t(playerIndex))->sprite = icon;
}

void InGameUI::GuiShake(float intensity) {
    Shake(Object(), intensity);
    for (const Ref<HealthBar>& bar : healthBars) Shake(bar->Object(), intensity);
    if (scoreText && scoreText->Object().Parent()) Shake(scoreText->Object().Parent()->Parent(), intensity);
}

void InGameUI::CopyInkAmount() {
    setInkAmount = float(GameData::FindInstance()->ink());
}

void InGameUI::ResetInGameUI() {
    comboBreakActive.fill(true);
    // Hides summaries left over from the last run, whose grenades may have killed after the hero's death.
    for (const Ref<SceneObject>& summary : comboBreak) {
        Animator& animator = *summary->GetComponent<Animator>();
        animator.ResetTrigger("Show");
        animator.SetTrigger("Hide");
    }
    multiKillUiActiveTime = 0;
    SetShown(bossHealthBar, false);
    SetShown(doubleBossHealthBar, false);
}

void InGameUI::ActiveMultiKillUi(int killedEnemies) {
    multiKillUiActive = true;
    SetVisible(multiKillUi, true);
    CountMultiKill(killedEnemies);
}

void InGameUI::RefreshMultiKillUi(int killedEnemies) {
    if (multiKillUi) multiKillUi->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Update");
    CountMultiKill(killedEnemies);
}

void InGameUI::CountMultiKill(int killedEnemies) {
    multiKillUiActiveTime = kMultiKillTime;
    if (!multiKillUi) return;
    CommonTools::FindInHierarchy(multiKillUi, "MultiKillCount")->GetComponent<Text>()->text =
        std::to_string(killedEnemies);
}

Routine InGameUI::DelayedVictoryUI(float delay, Ref<SceneObject> boss) {
    const Ref<BossStateMachine> fight = boss->GetComponentInParent<BossStateMachine>(kInactiveToo);
    const bool flawless = fight->flawlessVictory, challenged = fight->hasBeenChallenged; // he may be gone by then
    GameplayTools::PayBossVictory(boss, flawless, challenged);
    const std::weak_ptr<Level> room = CurrentRoom();
    co_await Seconds(delay);
    if (!room.expired()) GameplayTools::DisplayBossVictoryUI(flawless, challenged); // else his page is over
}

void InGameUI::ShowCenter(bool visible) const {
    std::vector<Ref<SceneObject>> groups{challengeCompleteGui, bossVictoryGui, bossHealthBar, doubleBossHealthBar};
    for (const auto* slots : {&potionInterfaceObjects, &npcChallengesInteraceObjects})
        if (!slots->empty()) groups.push_back(slots->front()->Parent());
    for (const auto* ofHeroes : {&comboGui, &comboBest, &comboBreak})
        groups.insert(groups.end(), ofHeroes->begin(), ofHeroes->end());
    for (const Ref<SceneObject>& group : groups)
        if (Ref<CanvasGroup> opacity = group ? group->GetComponent<CanvasGroup>() : nullptr) opacity->alpha = visible;
}

void InGameUI::EnableObjectWithUIAnimation(const Ref<SceneObject>& picture, bool pause) {
    if (!picture) return;
    picture->SetActive(true);
    if (pause) GameMaster::gm->Pause(picture);
    GameplayTools::InGameUI(false);
}

std::string InGameUI::CalculateTime() {
    const int seconds = int(SessionData::FindInstance()->sessionRuntime);
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", seconds / 3600 % 24, seconds / 60 % 60, seconds % 60);
    return text;
}

COMPONENT(InGameUI)
