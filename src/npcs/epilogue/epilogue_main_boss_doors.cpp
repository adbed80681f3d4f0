#include "npcs/epilogue/epilogue_main_boss_doors.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"
#include "ui/gameplay_tools.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
bool IsBeaten(DamageSource boss) {
    return SessionData::FindInstance()->heroStats.WinsOver(boss) > 0;
}

bool AreGuardsBeaten() {
    return IsBeaten(DamageSource::W04VampireBoss) && IsBeaten(DamageSource::W04DemonBoss) &&
           IsBeaten(DamageSource::W04VikingBoss);
}

void ShowLamp(bool isBossBeaten, SceneObject& killedLight, SceneObject& aliveLight) {
    killedLight.SetActive(isBossBeaten);
    aliveLight.SetActive(!isBossBeaten);
}
}

void EpilogueMainBossDoors::Enabled() {
    InteractableItem::Enabled();
    opened = false;
}

std::string EpilogueMainBossDoors::GetPopupText() {
    return LocalizedText("NPC.Doors.PopUpText");
}

// Called in each frame. Once the doors are open, a hero can use them.
void EpilogueMainBossDoors::Update() {
    OpenWhenUnguarded();
    if (!opened) return SetShown(canvasPopUp, false);
    const bool isOffered = showGUI && !wasVisited;
    if (isOffered && CanOpenInteractableItem()) Use();
}

// The doors open when the three bosses who guard them are beaten. Before the heroes have ever fought the author, nobody
// has to be, except in the hard modes.
void EpilogueMainBossDoors::OpenWhenUnguarded() {
    const bool isBeforeFirstFight =
        GameData::FindInstance()->GetCurrentStoryVariantIdx() < GameData::StoryVariant::EpilogueMainBossFightLost;
    const bool areUnguarded = isBeforeFirstFight && !IsHardOrHarder();
    ShowLamps(isBeforeFirstFight);
    if (areUnguarded || AreGuardsBeaten() || DeveloperTools::unlockContent) Open(isBeforeFirstFight);
}

// A lamp for each of the three bosses tells whether he is beaten. Before the first fight all count as that.
void EpilogueMainBossDoors::ShowLamps(bool isBeforeFirstFight) const {
    ShowLamp(isBeforeFirstFight || IsBeaten(DamageSource::W04VampireBoss), *vampireKilledLights, *vampireDoorLights);
    ShowLamp(isBeforeFirstFight || IsBeaten(DamageSource::W04DemonBoss), *demonKilledLights, *demonDoorLights);
    ShowLamp(isBeforeFirstFight || IsBeaten(DamageSource::W04VikingBoss), *vikingKilledLights, *vikingDoorLights);
}

// Called on both devices when a hero goes through the doors. The host decides whether that is possible: a client may
// ask before the doors are open, and again while the heroes are leaving.
void EpilogueMainBossDoors::OpenPackage() {
    if (TorvexMultiplayer::IsClient()) return GoToLastBoss(); // the host has said so
    const bool areHeroesLeaving = GameplayTools::IsFadeRunning();
    if (!opened || areHeroesLeaving) return;
    GoToLastBoss();
    InteractableItemUsedMessage::Send(player->playerIndex, *this);
}

// Takes all heroes into the last boss's room.
void EpilogueMainBossDoors::GoToLastBoss() {
    AndroidInput::OfferUseButton(false);
    const auto changeRooms = [] { World::FindInstance()->ToggleMrScrivoLevel(); };
    World::FindInstance()->StartRoutine(GameplayTools::FadeIntoOtherRoom(changeRooms));
}

// Opens the doors, once. Before the first fight they are the only way out of the room: all others are shut.
void EpilogueMainBossDoors::Open(bool isBeforeFirstFight) {
    if (opened) return;
    opened = true;
    activeAnimator->SetBool("Open", true);
    const bool shutsOtherWays = isBeforeFirstFight && !GetComponent<RoomClosing>();
    if (shutsOtherWays) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
}
COMPONENT(EpilogueMainBossDoors)
