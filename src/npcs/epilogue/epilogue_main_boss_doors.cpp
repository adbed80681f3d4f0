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
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
bool IsBeaten(DamageSource boss) {
    return SessionData::FindInstance()->heroStats.winCount.at(Index(boss)) > 0;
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

// The doors open when all three bosses are beaten. Early in the story they stand open, as if they were, but the hard
// modes have no such beginning.
void EpilogueMainBossDoors::Update() {
    const bool isEarly =
        GameData::FindInstance()->GetCurrentStoryVariantIdx() < GameData::StoryVariant::EpilogueMainBossFightLost;
    const bool isVampireBeaten = IsBeaten(DamageSource::W04VampireBoss);
    const bool isDemonBeaten = IsBeaten(DamageSource::W04DemonBoss);
    const bool isVikingBeaten = IsBeaten(DamageSource::W04VikingBoss);
    ShowLamp(isVampireBeaten || isEarly, *vampireKilledLights, *vampireDoorLights);
    ShowLamp(isDemonBeaten || isEarly, *demonKilledLights, *demonDoorLights);
    ShowLamp(isVikingBeaten || isEarly, *vikingKilledLights, *vikingDoorLights);

    const bool areAllBeaten = isVampireBeaten && isDemonBeaten && isVikingBeaten;
    const bool needsNoVictory = isEarly && !IsHardOrHarder();
    if (areAllBeaten || needsNoVictory || DeveloperTools::unlockContent) Open(isEarly);

    if (!opened) return SetShown(canvasPopUp, false);
    if (showGUI && !wasVisited && CanOpenInteractableItem()) Use();
}

// Leads the heroes to the last boss.
void EpilogueMainBossDoors::OpenPackage() {
    if (TorvexMultiplayer::IsHost()) {
        // A client may ask too early, and again while the heroes leave: its hero's press has reached the host on its
        // own.
        const bool areLeaving = UIRoot::Get()->GUIFade->Object().Parent()->IsActiveSelf();
        if (!opened || areLeaving) return;
    }
    AndroidInput::OfferUseButton(false);
    World::FindInstance()->StartRoutine(
        GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleMrScrivoLevel(); }));
    if (TorvexMultiplayer::IsHost()) InteractableItemUsedMessage::Send(player->playerIndex, *this);
}

void EpilogueMainBossDoors::Open(bool isEarly) {
    if (opened) return;
    opened = true;
    activeAnimator->SetBool("Open", true);
    if (isEarly && !GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
}
COMPONENT(EpilogueMainBossDoors)
