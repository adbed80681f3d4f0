#pragma once
#include "npcs/interactable_item_ui.h"
#include "ui/widgets/ui_buttons.h"

// Shows the prompt at the lower right of a window that is open. `text` is a key under "MainMenu.SideButton.".
inline void ShowConfirmPrompt(InteractableItemUI& window, std::string_view text, std::function<void()> whenClicked) {
    window.buttons->Offer(window.buttons->RightButtons.at(0), Prompt::Confirm.Saying(text), window,
                          std::move(whenClicked));
}
