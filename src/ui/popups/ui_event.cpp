#include "ui/popups/ui_event.h"

#include "common/current.h"
#include "coop/messages/item_messages.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

COMPONENT(UIEvent)

void UIEvent::Enabled() {
    GameplayTools::InGameUI(false);
    GameMaster::gm->Pause(Object());
    const int number = CurrentRoom()->secretLevelIndex;
    const bool hasEnemies = GameData::GetSecretType(number) == GameData::SecretType::Enemies;
    const auto& pictures = hasEnemies ? withEnemiesSecretSprites : withoutEnemiesSecretSprites;
    image->sprite = pictures.at(size_t(World::FindInstance()->worldIndex));
    headerText->text = LocalizedText(hasEnemies ? "UIEvent.Header.Enemies" : "UIEvent.Header.Traps");
    taskBottomText->text = LocalizedText("UIEvent.Header.Traps.Task"); // the box is open in an ambush, too
    Cutscene::OfferToContinue(*this, [this] { OnClickSubmit(); });
    submitted = false;
}

void UIEvent::Update() {
    if (GameMaster::GetButtonDown("Submit")) OnClickSubmit();
}

void UIEvent::OnClickSubmit() {
    if (std::exchange(submitted, true)) return;
    GameplayTools::InGameUI(true);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->blockJumpInput = true; // the press that goes on is no jump
    Object().SetActive(false);
    Cutscene::HidePrompts();
    EventUISubmitMessage::Send();
}
