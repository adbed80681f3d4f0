#include "combat/combo_system.h"
#include "common/current.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "hazards/blockade_wall.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/windows/confirm_prompt.h"
#include "ui/gameplay_tools.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
constexpr float kUntilPencil = 0.3f; // seconds

// The room may be in pencil already, when the heroes come back or a client has heard of it before.
Routine DrawRoomInPencil() {
    co_await Seconds(kUntilPencil);
    DeveloperTools::EnableSketchSetting(false, true);
}
}

// The author of the books. He turns his room into a sketch and keeps it shut until the heroes have heard him.
class PackageMrScrivo : public InteractableItem {
public:
    void Enabled() override {
        InteractableItem::Enabled();
        if (!GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
        StartRoutine(DrawRoomInPencil());
    }

    void Update() override {
        InteractableItem::Update();
        ComboSystem::Hold(ComboHold::Person); // until the heroes are in the story room
    }

    void ChooseUI() override { UseWindow("MrScrivoUI"); }

    void OpenPackage() override {
        if (TorvexMultiplayer::IsHost() && !World::FindInstance()->isSketchbook) return;
        InteractableItem::OpenPackage();
        RestoreUIControl(); // either player may go on
        StartRoutine(DestroyPackage(0));
        OpenRoom();
        Destroy(Object()); // game time stands still behind his window
    }

    void Destroyed() override {
        if (!isGoingToBeDestroyed) return; // his room is only being unloaded
        for (const Ref<BlockadeWall>& wall : FindAllIn<BlockadeWall>(Scenes::Active(), Inactive::Include))
            wall->DestroyBlockade();
    }
};
COMPONENT(PackageMrScrivo)

// Tells the next piece of the story, and leads into the story room.
class MrScrivoUI : public InteractableItemUI {
public:
    std::vector<Ref<SceneObject>> storyFragmentsGroups; // by story variant
    FIELDS(storyFragmentsGroups)
    OPERATIONS(ContinueToStoryLvl)
    NEEDS("states: ItemPanel_Idle")

    void Enabled() override {
        InteractableItemUI::Enabled();
        ShowConfirmPrompt(*this, "Continue", [this] { ContinueToStoryLvl(); });
        GameplayTools::InGameUI(false);
        const size_t step = StepOfRoom();
        if (step < GameData::FindInstance()->storyFragmentsList.size())
            GameData::FindInstance()->ReachStory(GameData::StoryVariant(step));
        for (size_t i = 0; i < storyFragmentsGroups.size(); ++i) storyFragmentsGroups[i]->SetActive(i == step);
    }

    void Update() override {
        if (GetComponent<Animator>()->IsIn("ItemPanel_Idle") && GameMaster::GetButtonDown("Submit"))
            ContinueToStoryLvl();
        DoDefaultTestActionIfNeeded();
    }

    void ContinueToStoryLvl() {
        if (IsClosing()) return;
        if (TorvexMultiplayer::IsHost())
            World::FindInstance()->StartRoutine(
                GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
        else
            InteractableItemUIActionMessage::Send(kStoryRoomAction, "");
        ExitUI();
    }

    void ExitUI() override {
        if (IsClosing()) return;
        if (CurrentRoom()->hasNPC == NPCType::MrScrivo) CurrentRoom()->hasNPC = NPCType::None;
        InteractableItemUI::ExitUI();
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex == kStoryRoomAction && TorvexMultiplayer::IsHost()) ContinueToStoryLvl();
    }

    void DoDefaultTestAction() override { ContinueToStoryLvl(); }

private:
    // Returns the step that this room tells. A page may have two such rooms: one where it begins, one at its end.
    static size_t StepOfRoom() {
        const World& page = *World::FindInstance();
        const bool isAtEnd = page.currentLevel->gridPosition.x > 1;
        const auto& steps = GameData::FindInstance()->storyFragmentsList;
        const auto own = std::ranges::find_if(steps, [&](const GameData::StoryFragmentPlacement& step) {
            return step.worldIndex == page.worldIndex + 1 && step.worldSubIndex == page.worldSubIndex + 1 &&
                   (step.placeOnPage == GameData::PlaceOnPage::End) == isAtEnd;
        });
        return size_t(own - steps.begin());
    }
};
COMPONENT(MrScrivoUI)
