#pragma once
#include "engine/ui/selectable.h"
#include "npcs/interactable_item_ui.h"
#include "ui/widgets/ui_buttons.h"

// Shows the prompt at the lower right of a window that is open. `text` is a key under "MainMenu.SideButton.".
inline void ShowConfirmPrompt(InteractableItemUI& window, std::string_view text, std::function<void()> whenClicked) {
    const Ref<SceneObject> prompt = window.buttons->RightButtons.at(0);
    window.buttons->SetSideButton(prompt, Prompt::Confirm.Saying(text));
    prompt->GetComponent<Button>()->clicked.Add(window, std::move(whenClicked));
}
