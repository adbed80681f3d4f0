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

void Toughen(DamageableObjectBase& enemy, float factor) {
    enemy.initialHealth = enemy.Health = int(factor * float(enemy.Health));
    if (enemy.healthBar) enemy.healthBar->UpdateHealth(enemy.Health, enemy.initialHealth);
}

void RemindOfSuperPowers() {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session || !Hud()) return;
    for (const Ref<PlatformerCharacter2D>& hero : session->alivePlayers) {
        if (!hero || hero->superPowers.empty() || hero->playerIndex >= ssize(Hud()->superPowerAdd)) continue;
        if (!hero->superPowers[0] || hero->superPowers[0]->availableUsages < 1) continue;
        const Ref<SceneObject>& mark = Hud()->superPowerAdd[size_t(hero->playerIndex)];
        if (const Ref<Animator> look = mark ? mark->GetComponentInChildren<Animator>(kInactiveToo) : nullptr)
            look->SetTrigger("Full");
    }
}
}

void BossUI::Enabled() {
    Cutscene::OfferToContinue(*this, [this] { OnClickReturnToGameButton(); });
    HoldGame();
}

void BossUI::HoldGame() {
    GameplayTools::InGameUI(false);
    GetComponent<Animator>()->SetTrigger("Show");
    for (const Ref<Text>& title : windowTitle) title->text = LocalizedText("BossFight.Title");
    GameMaster::gm->Pause(Object());
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        hero->userControl->uiBlockJump = true;
}

void BossUI::DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string& name, int distance) {
    Introduce(boss, interfaceImage, distance);
    ShowComment(name);
    const HeroStats& record = GameData::FindInstance()->heroStats;
    playerWinStat->text = std::to_string(record.winCount.at(Index(boss.source)));
    playerLoseStat->text = std::to_string(record.lossCount.at(Index(boss.source)));
    if (!canChallengeBoss) return;
    UIButtons& prompts = *UIRoot::Get()->UIButtons();
    const Ref<SceneObject>& taunt = prompts.RightButtons.at(1);
    prompts.Offer(taunt, {"Taunt", kTauntImage, Input::Find(kTauntAction)->id}, *this, [this] { ChallengeBoss(true); });
}

void BossUI::Introduce(const DamageInfo& boss, Asset<Sprite> interfaceImage, int distance) {
    ShowPicture(interfaceImage,
                interfaceImage ? nullptr : Portrait::Find(boss.source, World::FindInstance()->worldIndex));
    bossName->text = LocalizedText(Join("BossFight.Name.", NameOf(boss.source)));
    canChallengeBoss =
        BuildVersion::runsInEditor && GameData::FindInstance()->heroStats.winCount.at(Index(boss.source)) > 0;
    cameraDistance = distance;
}

void BossUI::ShowPicture(Asset<Sprite> picture, const Ref<SceneObject>& figure) const {
    bossImage->overrideSprite = picture;
    bossImage->Object().SetActive(!figure);
    bossFigure->figures = {figure};
}

void BossUI::ShowComment(std::string_view name) const {
    const std::string key = Join("BossFight.ComicComment.", name);
    comicCommentText->text = Texts::Has(key) ? LocalizedText(key) : "";
    comicCommentText->Object().Parent()->SetActive(!comicCommentText->text.empty());
}

bool BossUI::IsTaunting() const {
    return canChallengeBoss && GameMaster::GetButtonDown(kTauntAction);
}

void BossUI::Update() {
    if (std::exchange(queuedReturnToGame, false))
        ReturnToGame();
    else if (IsTaunting())
        ChallengeBoss(true);
    else if (GameMaster::GetButtonDown("Submit") || DeveloperTools::automateLoading ||
             (GameMaster::GetButtonDown("Cancel") && !ReadingTime::IsRunning()))
        OnClickReturnToGameButton();
}

void BossUI::OnClickReturnToGameButton() {
    if (TorvexMultiplayer::IsHost())
        ReturnToGame();
    else
        BossFightClientClickedMessage::Send();
}

void BossUI::ChallengeBoss(bool returnToGame) {
    const Ref<BossStateMachine> boss = FindFirst<BossStateMachine>();
    if (boss && !std::exchange(boss->hasBeenChallenged, true)) {
        Toughen(*boss->Body(), challengeHealthModifier);
        for (const Ref<ShamansTotem>& totem : FindAllIn<ShamansTotem>(boss->Object().GetScene()))
            Toughen(*totem->GetComponent<DamageableObjectBase>(), challengeHealthModifier);
    }
    if (returnToGame) ReturnToGame();
}

void BossUI::ReturnToGame() {
    GameplayTools::InGameUI(true);
    Object().SetActive(false);
    if (cameraDistance > 0) GameMaster::mainCamera->SetCameraDistance(float(std::exchange(cameraDistance, 0)), 0, 1);
    for (const Ref<BossStateMachine>& boss : FindAll<BossStateMachine>()) boss->bossFightStarted = true;
    if (TorvexMultiplayer::IsHost()) BossFightStartedMessage::Send(true);
}

void BossUI::Disabled() {
    Cutscene::HidePrompts();
    RemindOfSuperPowers();
    if (const Ref<World> world = World::FindInstance()) world->cheatedChosenBoss = DamageSource::NotSet;
}
