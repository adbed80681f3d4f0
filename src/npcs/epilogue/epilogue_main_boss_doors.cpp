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

void EpilogueMainBossDoors::Enabled() {
    InteractableItem::Enabled();
    opened = false;
}

std::string EpilogueMainBossDoors::GetPopupText() {
    return LocalizedText("NPC.Doors.PopUpText");
}

void EpilogueMainBossDoors::Update() {
    const bool isEarly =
        GameData::FindInstance()->GetCurrentStoryVariantIdx() < GameData::StoryVariant::EpilogueMainBossFightLost;
    bool areAllBeaten = true;
    const auto showLamp = [&](DamageSource boss, const Ref<SceneObject>& killed, const Ref<SceneObject>& alive) {
        const bool isBeaten = SessionData::FindInstance()->heroStats.winCount.at(Index(boss)) > 0;
        areAllBeaten &= isBeaten;
        killed->SetActive(isBeaten || isEarly);
        alive->SetActive(!isBeaten && !isEarly);
    };
    showLamp(DamageSource::W04VampireBoss, vampireKilledLights, vampireDoorLights);
    showLamp(DamageSource::W04DemonBoss, demonKilledLights, demonDoorLights);
    showLamp(DamageSource::W04VikingBoss, vikingKilledLights, vikingDoorLights);

    if (areAllBeaten || (isEarly && !IsHardOrHarder()) || DeveloperTools::unlockContent) Open(isEarly);
    if (!opened) return SetShown(canvasPopUp, false);
    if (showGUI && !wasVisited && CanOpenInteractableItem()) Use();
}

void EpilogueMainBossDoors::OpenPackage() {
    const bool isHost = TorvexMultiplayer::IsHost();
    // A client may ask too early, and again while the heroes leave: its hero's press has reached the host on its own.
    const bool areLeaving = UIRoot::Get()->GUIFade->Object().Parent()->IsActiveSelf();
    if (isHost && (!opened || areLeaving)) return;
    AndroidInput::OfferUseButton(false);
    World::FindInstance()->StartRoutine(
        GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleMrScrivoLevel(); }));
    if (isHost) InteractableItemUsedMessage::Send(player->playerIndex, *this);
}

void EpilogueMainBossDoors::Open(bool isEarly) {
    if (std::exchange(opened, true)) return;
    activeAnimator->SetBool("Open", true);
    if (isEarly && !GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
}
COMPONENT(EpilogueMainBossDoors)
