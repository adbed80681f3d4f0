#include "progression/story_exit.h"

#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"
#include "progression/story_tablet.h"
#include "ui/gameplay_tools.h"
#include "ui/widgets/localized_text_label.h"
#include "world/gameplay_tools.h"
#include "world/world.h"

std::string StoryExit::GetPopupText() {
    return LocalizedText("Secret.PopUpText");
}

void StoryExit::Close() {
    animator->SetTrigger("Hide");
}

void StoryExit::Enabled() {
    InteractableItem::Enabled();
    if (std::exchange(epilogueBossPortalAlreadyOpened, false)) wasVisited = true;
}

void StoryExit::Disabled() {
    InteractableItem::Disabled();
    wasVisited = false;
}

void StoryExit::Update() {
    if (showGUI && !wasVisited) {
        if (animator->HasParameter("Show")) animator->SetTrigger("Show");
        SetShown(canvasPopUp, true);
        if (CanOpenInteractableItem()) Use();
    }
    const World& world = *World::FindInstance();
    const bool hasServed = wasVisited && !epilogueBossPortalAlreadyOpened && world.currentLevel != world.storyLevel;
    if (world.worldIndex == kEpilogue && hasServed && !isGoingToBeDestroyed) Crumble();
}

void StoryExit::OpenPackage() {
    constexpr float kUntilInked = 1; // seconds
    if (wasVisited) return;          // the client has asked while the host went
    World& world = *World::FindInstance();
    const bool leadsIn = world.currentLevel != world.storyLevel;
    SetShown(canvasPopUp, false);
    if (leadsIn) {
        world.beforeStoryLevel = world.currentLevel;
        world.currentLevel->hasNPC = NPCType::None;
    }
    if (world.worldIndex == kEpilogue) {
        OpenRoom();
        epilogueBossPortalAlreadyOpened = leadsIn;
    } else if (world.beforeStoryLevel) {
        world.beforeStoryLevel->hasBlockedEnterances = false;
    }
    wasVisited = true;
    // It outlasts this room.
    world.StartRoutine(
        GameplayTools::EnableSketchAfter(kUntilInked, leadsIn ? world.storyLevel : world.beforeStoryLevel));
    if (TorvexMultiplayer::IsClient()) return; // the host says when it goes
    InteractableItemUsedMessage::Send(player->playerIndex, *this);
    // The run is stored on the way to a letter, and whoever stops while he reads doesn't find it again.
    if (leadsIn && world.worldIndex == kEpilogue)
        for (const Ref<StoryTablet>& letter : FindAllIn<StoryTablet>(*world.storyLevel->loadedScene, Inactive::Include))
            letter->TellOn();
    world.StartRoutine(GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
}

void StoryExit::Crumble() {
    Close();
    if (rocksAnimator) {
        rocksAnimator->CrossFade("ActionIdle", 0);
        rocksAnimator->SetBool("Visible", false);
    }
    StartRoutine(DestroyPackage(Object(), destroyDelay, false));
}
COMPONENT(StoryExit)
