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
constexpr float kTestShake = 4;
constexpr float kInkSpeed = 2, kGoldSpeed = 4; // parts of what is missing, a second
constexpr float kMultiKillTime = 1;            // seconds
constexpr float kSmooth = 59.5f;               // frames a second that need no mention
constexpr Vec2 kSafeArea{-45, -25};

void Shake(const Ref<SceneObject>& part, float intensity) {
    const Ref<CameraShake> shake = part ? part->GetComponent<CameraShake>() : nullptr;
    if (shake) shake->DoShake(intensity);
}

// Returns the widget of each hero to which one of these parts belongs.
std::vector<Ref<SceneObject>> WidgetsOf(const std::vector<Ref<SceneObject>>& parts) {
    std::vector<Ref<SceneObject>> widgets;
    for (const Ref<SceneObject>& part : parts) widgets.push_back(part->Parent());
    return widgets;
}

// Lets a notice go, even if it was just about to appear.
void Dismiss(const SceneObject& notice) {
    Animator& animator = *notice.GetComponent<Animator>();
    animator.ResetTrigger("Show");
    animator.SetTrigger("Hide");
}

// Lets a banner come or go with its animation.
void SetVisible(const Ref<SceneObject>& banner, bool visible) {
    const Ref<Animator> animator = banner ? banner->GetComponentInChildren<Animator>(kInactiveToo) : nullptr;
    if (animator) animator->SetBool("Visible", visible);
}

void SetOpacity(const Ref<SceneObject>& part, float opacity) {
    const Ref<CanvasGroup> group = part ? part->GetComponent<CanvasGroup>() : nullptr;
    if (group) group->alpha = opacity;
}

bool MayShowFrameRate() {
    const Ref<BuildVersion> build = GameData::FindInstance()->BuildVersion();
    return build && build->isDevBuild && !build->isTrailerBuild;
}

bool HasParticles() {
    return GameOptions::FindInstance()->graphicQualities.at(
               Index(GameOptions::GraphicQualityElementsNames::EnviroParticles)) == 1;
}

// Called in each frame, to bring a shown number closer to the real one. A gain counts up, unless the player has effects
// such as particles switched off. A loss shows at once.
void CountToward(float& shown, int real, float speed) {
    const float target = float(real);
    const bool isGain = shown <= target;
    const bool countsUp = isGain && HasParticles();
    if (!countsUp)
        shown = target;
    else
        shown = Lerp(shown, target, std::min(1.f, speed * Time::UnscaledDelta()));
}

// Writes the amount as a whole number, and only when that differs from the one that was written last.
void WriteIfNew(const Ref<Text>& text, float amount, int& written) {
    const int rounded = Round(amount);
    if (rounded == written) return;
    written = rounded;
    if (text) text->text = std::to_string(rounded);
}

// Tells which button throws a grenade or uses the power. On a touch screen the counter, and `mark` with it, has gone to
// the button itself, which needs no hint.
void ShowButtonHint(const Ref<RichText>& label, const Ref<SceneObject>& mark, const char* action,
                    const Ref<PlatformerCharacter2D>& hero, bool isWanted) {
    const Ref<SceneObject> hint = label->Object().Parent();
    const Ref<SceneObject> widget = hint->Parent();
    const bool isOnTouchButton = mark->Parent() != widget;
    const bool isShown = isWanted && !isOnTouchButton;
    SetShown(hint->FindChild("HintKey_Circle"), isShown);
    SetShown(widget->FindChild("Add"), isShown);
    if (!isShown) {
        label->text.clear();
    } else if (label->text.empty()) {
        CommonTools::ShowActionGlyphs(label, action, hero, /*isBrief=*/true);
    }
}

// Returns what is shown and hidden with the text of the time or the frame rate.
SceneObject& PanelOf(const Text& readout) {
    return *readout.Object().Parent()->Parent();
}

// Returns whether the HUD is only there for films and pictures, which show no buttons: in the build for trailers with a
// HUD, and while developers hide all buttons.
bool IsForPictures() {
    const Ref<BuildVersion> build = GameData::FindInstance()->BuildVersion();
    if (!build) return false;
    const bool areButtonsHidden = DeveloperTools::hidePlatformDependantUI && build->GetIsNotPublicBuild();
    return build->isTrailerWithUIBuild || areButtonsHidden;
}

// These rooms are drawn in pencil.
bool IsInPencilRoom() {
    return IsInSecretRoom() || IsInEpilogue();
}

// Called once, as the HUD starts. Moves the ink into the corner, or a little inside where a TV may cut the edges off.
void PlaceInkPanel(const Text& ink) {
    UiRect& panel = *ink.Object().Parent()->GetComponent<UiRect>();
    const Vec2 corner{0, panel.AnchoredPosition().y};
    panel.SetAnchoredPosition(GameMaster::IsSafeArea90Required ? corner + kSafeArea : corner);
}
}

// Finds the parts of the HUD. That can't wait for Start: a stored run may bring a combo before, and touch controls may
// put marks of their own in place of these.
void InGameUI::Created() {
    if (GameMaster::gm) GameMaster::gm->inGameUi = *this;
    grenadeWidgets_ = WidgetsOf(grenadeAdd);
    powerWidgets_ = WidgetsOf(superPowerAdd);
    ReasignComboGui();
    RewriteMultipliers();
    Texts::WhenLanguageChanged().Add(*this, [this] { Translate(); });
}

// After a change of language. Both texts are otherwise left alone as long as they tell the same.
void InGameUI::Translate() {
    RewriteMultipliers();
    const bool isBannerOpen = displayedLastFrameChallengeToBeRewarded.has_value();
    if (isBannerOpen) WriteChallengeBanner(*displayedLastFrameChallengeToBeRewarded);
}

// Called once, before the HUD is first shown: hides all banners, and takes up the values of the run and the profile.
void InGameUI::Start() {
    for (const Ref<SceneObject>& banner : potionInterfaceObjects) SetVisible(banner, false);
    for (const Ref<SceneObject>& banner : npcChallengesInteraceObjects) SetVisible(banner, false);
    SetVisible(challengeCompleteGui, false);
    for (const Ref<SceneObject>& shield : armorShield)
        armorCountText.push_back(shield->GetComponentInChildren<Text>(kInactiveToo));
    ResetInGameUI();
    ResetHighestComboShown();
    TakeUpHealthBars();
    ListPencilStrokes();
    if (scoreText) PlaceInkPanel(*scoreText);
}

// The bars go on where the last HUD left them.
void InGameUI::TakeUpHealthBars() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        if (hero->playerIndex >= ssize(healthBars)) continue;
        GameMaster::gm->UpdatePlayerHealthBarValue(hero); // first, because a change begins the bar's time anew
        healthBars[size_t(hero->playerIndex)]->healthBarTimer = hero->playerData.healthBarTimer;
    }
}

// Finds the pencil strokes of all panels but the combos', which come and go with a combo.
void InGameUI::ListPencilStrokes() {
    if (const Ref<SceneObject> canvas = Object().Parent())
        sketchAdd1List = CommonTools::FindAllInHierarchy(canvas, "SketchAdd_01");
    for (const Ref<SceneObject>& strokes : comboSketchAdd1) std::erase(sketchAdd1List, strokes);
}

// Shows what may have changed since the last frame. Nothing does before somebody plays.
void InGameUI::Update() {
    if (!GameMaster::HasSetMainController()) return;
    ChangeUILayout(SessionData::FindInstance()->IsCoOp());
    ShowInk();
    ShowGold();
    ShowChaosEssence();
    ShowCombos();
    NoteHealthBars();
    HideMultiKillInTime();
    ShowGrenadesAndPowers();
    HideFromTrailers();
    if (shake) GuiShake(kTestShake); // a developer's switch
    ShowBadFrameRate();
    ShowTime();
    ShowPencilStrokes();
    AnnounceChallenges();
}

void InGameUI::ShowCombos() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (hero->playerIndex < ssize(comboGui)) DrawCombo(size_t(hero->playerIndex));
}

// The heroes keep how long ago their bars have changed, so that a new HUD can go on with that.
void InGameUI::NoteHealthBars() const {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (hero->playerIndex < ssize(healthBars))
            hero->playerData.healthBarTimer = healthBars[size_t(hero->playerIndex)]->healthBarTimer;
}

// The number counts up to the profile's ink. While a page pours that into levels, it shows what is left.
void InGameUI::ShowInk() {
    const int ink = pouringInk ? *pouringInk : GameData::FindInstance()->ink();
    CountToward(setInkAmount, ink, kInkSpeed);
    WriteIfNew(scoreText, setInkAmount, setInkAmountIntValue);
}

// The number counts up to the heroes' gold. It is only there while they have some, or could pay with it.
void InGameUI::ShowGold() {
    CountToward(setGoldenInkAmount, SessionData::FindInstance()->goldenInk, kGoldSpeed);
    WriteIfNew(goldenInkText, setGoldenInkAmount, setGoldenInkAmountIntValue);
    const bool hasGold = setGoldenInkAmountIntValue > 0;
    const bool seesPrices = pricesShown > 0;
    if (goldenInkText) goldenInkText->Object().Parent()->SetActive(hasGold || seesPrices);
}

// Shows the essence while its time lasts.
void InGameUI::ShowChaosEssence() {
    WriteIfNew(chaosEssenceText, setChaosEssenceAmount, setChaosEssenceAmountIntValue);
    chaosEssenceTimeVisible -= Time::Delta();
    if (chaosEssence) chaosEssence->GetComponent<CanvasGroup>()->alpha = chaosEssenceTimeVisible > 0 ? 1 : 0;
}

// Called in each frame: the number of enemies that died at once goes when its time is over.
void InGameUI::HideMultiKillInTime() {
    if (multiKillUiActive) multiKillUiActiveTime -= Time::Delta();
    if (multiKillUiActiveTime > 0) return;
    multiKillUiActive = false;
    SetVisible(multiKillUi, false);
}

// Shows each hero's grenades and power, and with which buttons he uses them.
void InGameUI::ShowGrenadesAndPowers() const {
    const bool isForPictures = IsForPictures();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const size_t i = size_t(hero->playerIndex);
        if (i >= grenadeHintText.size()) continue;
        // A friend on another device looks after his own.
        const float opacity = hero->isLocalPlayer ? 1 : 0;
        SetOpacity(grenadeWidgets_.at(i), opacity);
        SetOpacity(powerWidgets_.at(i), opacity);
        const bool needsHints = hero->isLocalPlayer && !isForPictures;
        ShowButtonHint(grenadeHintText[i], grenadeAdd.at(i), "#Grenade#", hero, needsHints);
        ShowButtonHint(superPowerHintText.at(i), superPowerAdd.at(i), "#Use Superpower#", hero, needsHints);
    }
}

// A trailer shows no boss's name and no badge for a record.
void InGameUI::HideFromTrailers() const {
    if (!IsForPictures() && !IsTrailerBuild()) return;
    if (bossHealthBar) SetShown(CommonTools::FindInHierarchy(bossHealthBar, "Name"), false);
    for (const Ref<SceneObject>& badge : comboBest) badge->SetActive(false);
}

// Shows developers the frame rate, but only while the game doesn't run smoothly.
void InGameUI::ShowBadFrameRate() const {
    const float fps = QualityAdjuster::CurrentFPS;
    const bool isShown = showFPS && MayShowFrameRate() && fps < kSmooth;
    DeveloperTools::displayedFPS = isShown ? Round(fps) : 0;
    if (!fpsText) return;
    if (isShown) fpsText->text = std::to_string(DeveloperTools::displayedFPS);
    PanelOf(*fpsText).SetActive(isShown);
}

// Shows how long the run has taken, if the player wants to know.
void InGameUI::ShowTime() const {
    if (!timeText) return;
    const Ref<World> world = World::FindInstance();
    const bool isInLesson = world && world->isTutorial; // the lesson's title stands in the same place
    const bool isShown = showSessionTime && !isInLesson && GameOptions::FindInstance()->showRuntimeCounter;
    PanelOf(*timeText).SetActive(isShown);
    if (isShown) timeText->text = CalculateTime();
}

// In rooms that are drawn in pencil the HUD has pencil strokes, too. They count as particles: a player who switches
// these off there keeps the strokes that he sees until the heroes leave such rooms, and gets no new ones.
void InGameUI::ShowPencilStrokes() const {
    const bool areWanted = IsInPencilRoom();
    const bool stayAsTheyAre = areWanted && !HasParticles();
    if (!stayAsTheyAre)
        for (const Ref<SceneObject>& strokes : sketchAdd1List) strokes->SetActive(areWanted);

    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (hero->playerIndex < ssize(comboSketchAdd1)) ShowPencilStrokesOfCombo(*hero);
}

// During a combo its counter has pencil strokes, too: one drawing of them in every such room, and two more in a secret
// room. Without particles they stay as they are until the combo is over.
void InGameUI::ShowPencilStrokesOfCombo(const PlatformerCharacter2D& hero) const {
    const bool hasCombo = hero.comboSystem->actualCombo > 0;
    const bool stayAsTheyAre = hasCombo && !HasParticles();
    if (stayAsTheyAre) return;
    const size_t i = size_t(hero.playerIndex);
    SetShown(comboSketchAdd1[i], hasCombo && IsInPencilRoom());
    SetShown(comboSketchAdd2[i], hasCombo && IsInSecretRoom());
    SetShown(comboSketchAdd3[i], hasCombo && IsInSecretRoom());
}

void InGameUI::SuperPowerGui(Powers, const Asset<Sprite>& icon, int playerIndex) {
    if (playerIndex < ssize(superPowerTypeIcon)) superPowerTypeIcon.at(size_t(playerIndex))->sprite = icon;
}

// Shakes the HUD as a whole, and besides that its bars and the ink.
void InGameUI::GuiShake(float intensity) {
    Shake(Object(), intensity);
    for (const Ref<HealthBar>& bar : healthBars) Shake(bar->Object(), intensity);
    if (scoreText && scoreText->Object().Parent()) Shake(scoreText->Object().Parent()->Parent(), intensity);
}

// Shows the profile's ink at once, without counting up to it.
void InGameUI::CopyInkAmount() {
    setInkAmount = float(GameData::FindInstance()->ink());
}

// Called for a new run: takes away what the HUD still says about the last one's fights.
void InGameUI::ResetInGameUI() {
    ForgetCombos();
    multiKillUiActiveTime = 0; // which hides the number in the next frame
    SetShown(bossHealthBar, false);
    SetShown(doubleBossHealthBar, false);
}

// The last run may still have a combo, because its grenades can kill after the hero's death. That gets no summary.
void InGameUI::ForgetCombos() {
    comboBreakActive.fill(true); // counts as summed up
    for (const Ref<SceneObject>& summary : comboBreak) Dismiss(*summary);
}

// Tells that several enemies died at once.
void InGameUI::ActiveMultiKillUi(int killedEnemies) {
    multiKillUiActive = true;
    SetVisible(multiKillUi, true);
    ShowMultiKills(killedEnemies);
}

// Tells that still more died while the number was on the screen.
void InGameUI::RefreshMultiKillUi(int killedEnemies) {
    if (multiKillUi) multiKillUi->GetComponentInChildren<Animator>(kInactiveToo)->SetTrigger("Update");
    ShowMultiKills(killedEnemies);
}

// Shows the number, whose time begins anew.
void InGameUI::ShowMultiKills(int killedEnemies) {
    multiKillUiActiveTime = kMultiKillTime;
    if (!multiKillUi) return;
    const Ref<SceneObject> number = CommonTools::FindInHierarchy(multiKillUi, "MultiKillCount");
    number->GetComponent<Text>()->text = std::to_string(killedEnemies);
}

// Called at the moment when a main boss dies. What he drops is raised at once, because he drops it now. The banner that
// tells the heroes of their victory comes after `delay` seconds, if they are still on his page.
Routine InGameUI::DelayedVictoryUI(float delay, Ref<SceneObject> boss) {
    const Ref<BossStateMachine> fight = boss->GetComponentInParent<BossStateMachine>(kInactiveToo);
    const bool isFlawless = fight->flawlessVictory;
    GameplayTools::RaiseBossDrops(boss, isFlawless, fight->hasBeenChallenged);

    const std::weak_ptr<Level> room = CurrentRoom();
    co_await Seconds(delay); // the boss may be gone by then
    const bool isPageOver = room.expired();
    if (!isPageOver) GameplayTools::ShowVictoryBanner(isFlawless);
}

// Hides or shows all that stands where the people of a dialogue do.
void InGameUI::ShowCenter(bool visible) const {
    const float opacity = visible ? 1 : 0;
    for (const Ref<SceneObject>& part : {challengeCompleteGui, bossVictoryGui, bossHealthBar, doubleBossHealthBar})
        SetOpacity(part, opacity);

    // All banners of a kind have one parent.
    if (!potionInterfaceObjects.empty()) SetOpacity(potionInterfaceObjects.front()->Parent(), opacity);
    if (!npcChallengesInteraceObjects.empty()) SetOpacity(npcChallengesInteraceObjects.front()->Parent(), opacity);

    for (const Ref<SceneObject>& counter : comboGui) SetOpacity(counter, opacity);
    for (const Ref<SceneObject>& badge : comboBest) SetOpacity(badge, opacity);
    for (const Ref<SceneObject>& summary : comboBreak) SetOpacity(summary, opacity);
}

// Plays a cutscene, with the game paused and the HUD hidden. The pause ends when the cutscene is gone, and whoever
// closes it shows the HUD again.
void InGameUI::EnableObjectWithUIAnimation(const Ref<SceneObject>& cutscene) {
    if (!cutscene) return;
    cutscene->SetActive(true);
    GameMaster::gm->Pause(cutscene);
    GameplayTools::InGameUI(/*active=*/false);
}

// Returns how long the run has taken, as "01:02:03".
std::string InGameUI::CalculateTime() {
    const int seconds = int(SessionData::FindInstance()->sessionRuntime);
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", seconds / 3600 % 24, seconds / 60 % 60, seconds % 60);
    return text;
}

COMPONENT(InGameUI)
