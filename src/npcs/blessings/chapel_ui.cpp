/*
 * Runs a short talk in a window, in which Submit leads from the question to the refusal and then
 * closes it. `activePanel` remembers how far the talk has come, and each enabling starts it
 * afresh.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/input/input.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"

class ItemIcon;
class ItemUI;

// A chapel that asks for a piece of the hero's soul, and whose gods always say no. Nothing in the game opens it.
class ChapelUI : public Component {
public:
    CLASS_ENUM(Panels, StartPanel, RewardPanel, ApologizePanel)

    Ref<SceneObject> rewardContentPanel;
    Ref<ItemUI> itemUI;
    Ref<ItemIcon> itemIcon;
    Ref<SceneObject> textPopUpObject;
    bool waitingForConfirm = false;
    Panels activePanel = Panels::StartPanel;
    FIELDS(rewardContentPanel, itemUI, itemIcon, textPopUpObject, waitingForConfirm, activePanel)

    void Enabled() override {
        Say("Witaj podróżniku czy chcesz spróbować szcześcia oddajac kawałek duszy za przedmiot?");
        activePanel = Panels::StartPanel;
    }

    void Update() override {
        // Leaving comes first, so it wins when Submit is pressed in the same frame.
        if (GameMaster::GetButtonDown("Cancel") || Input::WasPressed(Key::Escape)) return Object().SetActive(false);
        if (!GameMaster::GetButtonDown("Submit")) return;
        if (activePanel == Panels::StartPanel) {
            Say("Niestety podrózniku Bogowie nie byli dziś łaskawi.");
            activePanel = Panels::ApologizePanel;
            // Without this return the press that brings the refusal would also close the window.
            return;
        }
        // The press that closes the reward must not make the hero jump as well. His own update
        // keeps the block until Jump is let go.
        if (activePanel == Panels::RewardPanel) SessionData::FindInstance()->player->blockJumpInput = true;
        Object().SetActive(false);
    }

private:
    void Say(const char* text) const {
        rewardContentPanel->SetActive(false);
        textPopUpObject->SetActive(true);
        textPopUpObject->GetComponentInChildren<Label>()->text = text;
    }
};
COMPONENT(ChapelUI)
