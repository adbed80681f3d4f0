#pragma once
#include "common/current.h"
#include "core/session_data.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/packages/package.h"
#include "world/level.h"

// Every window of a box or a person. Each is pressed at random by a test, and drawn on the gallery's sheet "windows".
struct NpcWindow {
    const char* name;
    const char* owner;                            // the template that opens it
    void (*prepare)(InteractableItem&) = nullptr; // before it starts
    int mostItems = 1, mostInk = 150;             // that one visit can give
};

inline const NpcWindow kNpcWindows[] = {
    {"Package", "Package"},
    {"GoldenPackage", "Package",
     [](InteractableItem& box) { box.isGolden = box.GetComponent<Package>()->flawlessVictory = true; }},
    {"SecretReward", "Package", [](InteractableItem&) { CurrentRoom()->isSecretLevel = true; }, 0, 0},
};

// Puts it where the first hero stands, and waits until it has noticed him.
inline Ref<InteractableItem> PutBesideHero(GameBench& game, const NpcWindow& window) {
    const Ref<InteractableItem> owner =
        game.Put<InteractableItem>(window.owner, Vec2(SessionData::FindInstance()->player->playerBottom->Position()));
    if (window.prepare) window.prepare(*owner);
    game.Until([&] { return owner->showGUI; }, 1);
    game.Frames(2);
    return owner;
}

inline Ref<InteractableItemUI> PressUse(GameBench& game, int player = 0) {
    game.Press("Use2", player);
    game.Frames(3);
    return InteractableItemUI::Shown();
}
