#include "ui/hud/boss_ui.h"

#include "bosses/boss_state_machine.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "enemies/shamans/shamans_totem.h"
#include "engine/data/texts.h"
#include "engine/scenes/scene.h"
#include "engine/ui/image.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/text.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/super_power.h"
#include "presentation/camera/camera_controller.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/portrait.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

COMPONENT(BossUI)

namespace {
constexpr const char* kTauntAction = "MenuAdditionalAction";
constexpr int kTauntImage = 3;

// Gives an enemy more health, and fills it up.
void Toughen(DamageableObjectBase& enemy, float factor) {
    enemy.Health = int(factor * float(enemy.Health));
    enemy.initialHealth = enemy.Health;
    if (enemy.healthBar) enemy.healthBar->UpdateHealth(enemy.Health, enemy.initialHealth);
}

bool CanUseSuperPower(const PlatformerCharacter2D& hero) {
    return !hero.superPowers.empty() && hero.superPowers[0] && hero.superPowers[0]->availableUsages > 0;
}

// Chooses the harder fight: the boss and his totems get more health. A fight becomes harder only once.
void ToughenFight(BossStateMachine& boss, float factor) {
    if (boss.hasBeenChallenged) return;
    boss.hasBeenChallenged = true;
    Toughen(*boss.Body(), factor);
    for (const Ref<ShamansTotem>& totem : FindAllIn<ShamansTotem>(boss.Object().GetScene()))
        Toughen(*totem->GetComponent<DamageableObjectBase>(), factor);
}

// Returns whether the player leaves the card in this frame, with either button. He can't before he has had time to read
// it, but a run that plays itself can.
bool WantsToLeaveCard() {
    if (DeveloperTools::automateLoading) return true;
    if (ReadingTime::IsRunning()) return false;
    return GameMaster::GetButtonDown("Cancel") || GameMaster::GetButtonDown("Submit");
}

// The marks of the super powers flash as the fight begins, if they can be used.
void RemindOfSuperPowers() {
    const Ref<SessionData> session = SessionData::FindInstance();
    const Ref<InGameUI> hud = Hud();
    if (!session || !hud) return;
    for (const Ref<PlatformerCharacter2D>& hero : session->alivePlayers) {
        const bool hasMark = hero && hero->playerIndex < ssize(hud->superPowerAdd);
        if (!hasMark || !CanUseSuperPower(*hero)) continue;
        const Ref<SceneObject>& mark = hud->superPowerAdd[size_t(hero->playerIndex)];
        const Ref<Animator> animator = mark ? mark->GetComponentInChildren<Animator>(kInactiveToo) : nullptr;
        if (animator) animator->SetTrigger("Full");
    }
}
}

void BossUI::Enabled() {
    Cutscene::OfferToContinue(*this, [this] { OnClickReturnToGameButton(); });
    OpenCard();
}

// Brings the card up in place of the HUD. The game stands while it is read.
void BossUI::OpenCard() {
    GameplayTools::InGameUI(/*active=*/false);
    GetComponent<Animator>()->SetTrigger("Show");
    for (const Ref<Text>& title : windowTitle) title->text = LocalizedText("BossFight.Title");
    GameMaster::gm->Pause(Object());
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        hero->userControl->uiBlockJump = true; // the press that closes the card is no jump
}

// Fills the card: who the boss is, what he says, and how the heroes have done against him so far. `name` is only the
// key of what he says, and `distance` how far away the camera will be in the fight.
void BossUI::DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string& name, int distance) {
    cameraDistance = distance;
    Introduce(boss, interfaceImage);
    ShowComment(name);
    const HeroStats& record = GameData::FindInstance()->heroStats;
    playerWinStat->text = std::to_string(record.WinsOver(boss.source));
    playerLoseStat->text = std::to_string(record.lossCount.at(Index(boss.source)));
    canChallengeBoss = MayBeChallenged(boss);
    if (canChallengeBoss) OfferHarderFight();
}

// Developers may choose a harder fight against a boss whom they have beaten before.
bool BossUI::MayBeChallenged(const DamageInfo& boss) {
    const bool isDeveloper = BuildVersion::runsInEditor;
    const bool wasBeaten = GameData::FindInstance()->heroStats.WinsOver(boss.source) > 0;
    return isDeveloper && wasBeaten;
}

// Shows the prompt that chooses the harder fight by a click. Update listens for its button.
void BossUI::OfferHarderFight() {
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    const Prompt taunt{"Taunt", kTauntImage, Input::Find(kTauntAction)->id};
    prompts.Offer(prompts.RightButtons.at(1), taunt, *this, [this] { ChallengeBoss(kThenFight); });
}

// Shows who the boss is: his name, and the picture that he brings, or else his portrait.
void BossUI::Introduce(const DamageInfo& boss, Asset<Sprite> picture) const {
    bossName->text = LocalizedText(Join("BossFight.Name.", NameOf(boss.source)));
    Ref<SceneObject> portrait;
    if (!picture) portrait = Portrait::Find(boss.source, World::FindInstance()->worldIndex);
    ShowPicture(picture, portrait);
}

// Shows either a picture, or a figure of the world in place of one.
void BossUI::ShowPicture(Asset<Sprite> picture, const Ref<SceneObject>& figure) const {
    bossImage->overrideSprite = picture;
    bossImage->Object().SetActive(!figure);
    bossFigure->figures = {figure};
}

// Shows what the boss says. Those who have nothing to say have no bubble.
void BossUI::ShowComment(std::string_view name) const {
    const std::string key = Join("BossFight.ComicComment.", name);
    comicCommentText->text = Texts::Has(key) ? LocalizedText(key) : "";
    comicCommentText->Object().Parent()->SetActive(!comicCommentText->text.empty());
}

bool BossUI::IsHarderFightChosen() const {
    return canChallengeBoss && GameMaster::GetButtonDown(kTauntAction);
}

// Waits until a player goes on into the fight: the host, before this card opened, or whoever reads it here.
void BossUI::Update() {
    const bool hasHostGoneOn = queuedReturnToGame;
    queuedReturnToGame = false;
    if (hasHostGoneOn) return ReturnToGame();
    if (IsHarderFightChosen()) return ChallengeBoss(kThenFight);
    if (WantsToLeaveCard()) OnClickReturnToGameButton();
}

// Called when the player leaves the card, by a click or a button. The host, or who plays alone, begins the fight for
// both players. A client only asks him to.
void BossUI::OnClickReturnToGameButton() {
    if (TorvexMultiplayer::IsHost())
        ReturnToGame();
    else
        BossFightClientClickedMessage::Send();
}

// Called when the player chooses the harder fight: strengthens the boss, and with `returnToGame` begins the fight.
void BossUI::ChallengeBoss(bool returnToGame) {
    const Ref<BossStateMachine> boss = FindFirst<BossStateMachine>();
    if (boss) ToughenFight(*boss, challengeHealthModifier);
    if (returnToGame) ReturnToGame();
}

// Begins the fight, also on a client's device: closes the card, and lets camera and boss begin.
void BossUI::ReturnToGame() {
    GameplayTools::InGameUI(/*active=*/true);
    Object().SetActive(false); // which also ends the card's pause
    MoveCameraForFight();
    for (const Ref<BossStateMachine>& boss : FindAll<BossStateMachine>()) boss->bossFightStarted = true;
    if (TorvexMultiplayer::IsHost()) BossFightStartedMessage::Send(/*started=*/true);
}

// Moves the camera as far away as the boss has asked for, once. Some bosses leave it where it is.
void BossUI::MoveCameraForFight() {
    const bool hasBossAsked = cameraDistance > 0;
    if (!hasBossAsked) return;
    constexpr float kDelay = 0, kLength = 1; // seconds
    GameMaster::mainCamera->SetCameraDistance(float(cameraDistance), kDelay, kLength);
    cameraDistance = 0; // it is done
}

// The card is gone. Its prompts go, too, and a cheat that has chosen the boss was for this fight only.
void BossUI::Disabled() {
    Cutscene::HidePrompts();
    RemindOfSuperPowers();
    if (const Ref<World> world = World::FindInstance()) world->cheatedChosenBoss = DamageSource::NotSet;
}
