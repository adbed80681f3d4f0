#include "core/profile/looks.h"

#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/game_data.h"
#include "hero/platformer_character_2d.h"
#include "ui/looks/custom_head_btn.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"

namespace {
// Each look has a button on the screen where it is chosen, and that button knows how it is earned.
bool IsLookEarned(int look) {
    const Ref<UIRoot> screens = UIRoot::Get();
    if (!screens) return true; // nobody can say, and a hero must not lose his look by mistake
    for (const Ref<CustomHeadBtn>& button : screens->GetComponentsInChildren<CustomHeadBtn>(kInactiveToo))
        if (button->headNumber == look) return button->IsEarned();
    return false;
}

// The profile forgets the look, too, because a new figure begins with a copy of the profile's choices.
void PutOnUsualLook(PlatformerCharacter2D& hero, ProfileLooks& profile, ProfileLooks::PlayerCustomizableType part) {
    constexpr int kUsualLook = 0;
    hero.playerCustomizables[Index(part)].value = kUsualLook;
    profile.playerCustomizables[Index(part)].value = kUsualLook;
}
}

// Returns whether the hero may wear his head, or his body if `part` says so. A body has the number of its head.
bool ProfileLooks::CheckChosenHeadAvailability(const Ref<PlatformerCharacter2D>& player, PlayerCustomizableType part) {
    const int look = player->playerCustomizables[Index(part)].value;
    const bool isPlayerMade = look >= GameData::FindInstance()->standardHeadCount;
    // These come with a game mode, and aren't earned. They are taken off when the mode changes.
    const bool belongsToMode = look == CustomizeHeroUI::kTimeShiftLook || look == CustomizeHeroUI::kRhythmLook;
    return isPlayerMade || belongsToMode || IsLookEarned(look);
}

// A hero whose head or body isn't earned gets the usual one.
void ProfileLooks::TakeOffWhatIsNotEarned() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        for (const auto part : {PlayerCustomizableType::Head, PlayerCustomizableType::Body}) {
            const bool mayKeepIt = CheckChosenHeadAvailability(hero, part);
            if (!mayKeepIt) PutOnUsualLook(*hero, *this, part);
        }
        hero->ApplyCustomization();
    }
}

// Lists the heads that the player has made himself, and notes whether there are any.
void ProfileLooks::FillYourOwnHeads() {
    const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find();
    if (looks) looks->FillYourOwnHeads();
    hasYourOwnHeads = looks && looks->yourOwnHeadsCount > 0;
}

// A client's own hero is the second one, which wears a copy of the first one's choices.
bool ProfileLooks::Choice::IsOwn(int playerIndex) {
    return !IsPlayedOnline() || (TorvexMultiplayer::IsHost() && playerIndex == 0);
}
