#include "ui/popups/ui_event.h"

#include "coop/messages/item_messages.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/scenes/scene.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

COMPONENT(UIEvent)

// Opens the notice when the heroes have come into a secret room. Play waits while they read what the room asks of them.
void UIEvent::Enabled() {
    GameplayTools::InGameUI(false);
    GameMaster::gm->Pause(Object());
    const bool isFight = bool(FindFirstIn<SketchLevelTrap>(Scenes::Active())); // which sends enemies
    ShowTask(isFight);
    Cutscene::OfferToContinue(*this, [this] { OnClickSubmit(); });
    submitted = false;
}

// The heroes have to fight, or else to get past traps.
void UIEvent::ShowTask(bool hasEnemies) const {
    const auto& pictures = hasEnemies ? withEnemiesSecretSprites : withoutEnemiesSecretSprites;
    image->sprite = pictures.at(size_t(World::FindInstance()->worldIndex));
    const std::string key = hasEnemies ? "UIEvent.Header.Enemies" : "UIEvent.Header.Traps";
    headerText->text = LocalizedText(key);
    taskBottomText->text = LocalizedText(key + ".Task");
}

void UIEvent::Update() {
    if (GameMaster::GetButtonDown("Submit")) OnClickSubmit();
}

// Called when one of the players has read the notice, here or on the other device. It closes for both, and the game
// goes on by itself once it is hidden. Each device tells the other one, so the second call does nothing.
void UIEvent::OnClickSubmit() {
    if (submitted) return;
    submitted = true;
    GameplayTools::InGameUI(/*active=*/true); // the HUD, which the notice has hidden
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->blockJumpInput = true; // the press that goes on is no jump
    Object().SetActive(false);
    Cutscene::HidePrompts();
    EventUISubmitMessage::Send();
}
