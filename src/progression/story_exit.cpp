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

// Draws a room in ink that was in pencil, or the other way round, soon after the heroes have come there.
void SwitchLookOf(const std::shared_ptr<Level>& room) {
    World& world = *World::FindInstance(); // the exit's own room falls asleep, and its routines with it
    world.StartRoutine(GameplayTools::EnableSketchAfter(kUntilInked, room));
}
}

std::string StoryExit::GetPopupText() {
    return LocalizedText("Secret.PopUpText");
}

void StoryExit::Close() {
    animator->SetTrigger("Hide");
}

// The heroes come into the exit's room, perhaps back from the letter to which the exit has led them.
void StoryExit::Enabled() {
    InteractableItem::Enabled();
    const bool areBackFromLetter = AreHeroesAwayForLetter();
    if (!areBackFromLetter) return;
    SetAwayForLetter(false);
    wasVisited = true; // so they can't go there again, and the exit crumbles
}

// The heroes leave the exit's room. When they come back, they can use the exit again, except in the epilogue.
void StoryExit::Disabled() {
    InteractableItem::Disabled();
    wasVisited = false;
}

// The exit is there for the heroes until they have gone through. Then it may crumble.
void StoryExit::Update() {
    const bool isHeroNear = showGUI;
    if (isHeroNear && !WasUsed()) {
        ShowToHero();
        const bool isHeroAskingForIt = CanOpenInteractableItem();
        if (isHeroAskingForIt) Use();
    }
    const bool isCrumbling = isGoingToBeDestroyed;
    if (MustCrumble() && !isCrumbling) Crumble();
}

void StoryExit::ShowToHero() const {
    if (animator->HasParameter("Show")) animator->SetTrigger("Show");
    SetShown(canvasPopUp, true);
}

// Only the epilogue's exits close behind the heroes, once these are back from reading the letter. The one beside the
// letter stays, because it leads back.
bool StoryExit::MustCrumble() const {
    const World& world = *World::FindInstance();
    const bool isBesideLetter = world.currentLevel == world.storyLevel;
    return IsInEpilogue() && WasUsed() && !AreHeroesAwayForLetter() && !isBesideLetter;
}

// Called on both devices when a hero uses the exit. All heroes go through it: into the story room, or back out of it.
void StoryExit::OpenPackage() {
    if (WasUsed()) return; // the client has asked while the host went
    wasVisited = true;
    SetShown(canvasPopUp, false);
    const bool leadsToStory = CurrentRoom() != World::FindInstance()->storyLevel;
    if (leadsToStory)
        PrepareWayToStory();
    else
        PrepareWayBack();
    if (TorvexMultiplayer::IsHost()) SendHeroesThrough(leadsToStory); // a client follows its host there
}

void StoryExit::PrepareWayToStory() {
    World& world = *World::FindInstance();
    world.beforeStoryLevel = world.currentLevel; // where the way back leads
    world.currentLevel->hasNPC = NPCType::None;  // the way is found, and its room an ordinary one from now on
    ReleaseHeroesFrom(world.currentLevel);
    SetAwayForLetter(IsInEpilogue()); // elsewhere the story room holds no boss's letter
    SwitchLookOf(world.storyLevel);
}

void StoryExit::PrepareWayBack() {
    const std::shared_ptr<Level>& destination = World::FindInstance()->beforeStoryLevel;
    ReleaseHeroesFrom(destination);
    SwitchLookOf(destination);
}

void StoryExit::SendHeroesThrough(bool leadsToStory) {
    InteractableItemUsedMessage::Send(player->playerIndex, *this);
    const bool leadsToLetter = leadsToStory && IsInEpilogue();
    if (leadsToLetter) CountLettersAsRead();
    // This room falls asleep meanwhile, so the routine is the world's. ToggleStoryLevel sees by itself where the heroes
    // are, and leads them the other way.
    World::FindInstance()->StartRoutine(
        GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
}

// Nothing holds the heroes any longer in the room from which an exit leads to the story.
void StoryExit::ReleaseHeroesFrom(const std::shared_ptr<Level>& room) {
    const bool hasExitGates = IsInEpilogue(); // a boss has shut the room, and left his gates to the exit
    if (hasExitGates)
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
    StartRoutine(DestroyPackage(destroyDelay));
}
COMPONENT(StoryExit)
