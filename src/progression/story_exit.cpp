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

namespace {
constexpr float kUntilInked = 1; // seconds

// The run is stored on the way to a letter, and whoever stops while he reads doesn't find it again. So the letter
// counts as read before.
void CountLettersAsRead() {
    const Scene& room = *World::FindInstance()->storyLevel->loadedScene;
    for (const Ref<StoryTablet>& letter : FindAllIn<StoryTablet>(room, Inactive::Include)) letter->AdvanceStory();
}
}

std::string StoryExit::GetPopupText() {
    return LocalizedText("Secret.PopUpText");
}

void StoryExit::Close() {
    animator->SetTrigger("Hide");
}

void StoryExit::Enabled() {
    InteractableItem::Enabled();
    const bool areHeroesBack = epilogueBossPortalAlreadyOpened;
    if (areHeroesBack) wasVisited = true;
    epilogueBossPortalAlreadyOpened = false;
}

void StoryExit::Disabled() {
    InteractableItem::Disabled();
    wasVisited = false;
}

void StoryExit::Update() {
    const bool isOffered = showGUI && !wasVisited;
    if (isOffered) {
        ShowToHero();
        if (CanOpenInteractableItem()) Use();
    }
    if (HasServed() && !isGoingToBeDestroyed) Crumble();
}

void StoryExit::ShowToHero() const {
    if (animator->HasParameter("Show")) animator->SetTrigger("Show");
    SetShown(canvasPopUp, true);
}

// Only the epilogue's exits close behind the heroes, when these are back from reading the letter.
bool StoryExit::HasServed() const {
    const World& world = *World::FindInstance();
    const bool areHeroesAtLetter = epilogueBossPortalAlreadyOpened || world.currentLevel == world.storyLevel;
    return IsInEpilogue() && wasVisited && !areHeroesAtLetter;
}

// Takes the heroes into the story room, or back out of it. A client prepares that, and goes when the host says so.
void StoryExit::OpenPackage() {
    if (wasVisited) return; // the client has asked while the host went
    World& world = *World::FindInstance();
    const bool leadsIn = world.currentLevel != world.storyLevel;
    SetShown(canvasPopUp, false);
    if (leadsIn) {
        world.beforeStoryLevel = world.currentLevel;
        world.currentLevel->hasNPC = NPCType::None; // MrScrivo's way is found, and his room an ordinary one from now on
    }
    ReleaseRoom();
    if (IsInEpilogue()) epilogueBossPortalAlreadyOpened = leadsIn;
    wasVisited = true;

    // This room falls asleep, so the routines are the world's.
    const std::shared_ptr<Level> nextRoom = leadsIn ? world.storyLevel : world.beforeStoryLevel;
    world.StartRoutine(GameplayTools::EnableSketchAfter(kUntilInked, nextRoom));
    if (TorvexMultiplayer::IsClient()) return;

    InteractableItemUsedMessage::Send(player->playerIndex, *this);
    if (leadsIn && IsInEpilogue()) CountLettersAsRead();
    world.StartRoutine(GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
}

// The room from which the heroes go to the story no longer holds them.
void StoryExit::ReleaseRoom() {
    const std::shared_ptr<Level>& room = World::FindInstance()->beforeStoryLevel;
    if (IsInEpilogue())
        OpenRoom();
    else if (room)
        room->hasBlockedEnterances = false;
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
