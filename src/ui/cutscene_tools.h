#pragma once
#include "engine/objects/component.h"

// What the screens between two pages have in common.
namespace Cutscene {
// Shows "Continue" as the only prompt, unless it is there already for this screen.
void OfferToContinue(Component& screen, std::function<void()> whenClicked);
void HidePrompts();

// Makes still puppets of the heroes and shows them in the screen's "PlayerRender". The caller destroys them.
std::vector<Ref<SceneObject>> ShowHeroes(const SceneObject& screen);
void SetApart(const std::vector<Ref<SceneObject>>& puppets); // call each frame: two heroes then stand side by side

bool LacksHostsPage(); // this device is a client, and the host's page is still on its way
// Returns the same, and while it is true, also says so on the screen.
bool WaitForHostsPage();
}
