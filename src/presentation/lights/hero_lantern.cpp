#include "core/run/session_data.h"
#include "engine/render/light2d.h"
#include "hero/platformer_character_2d.h"

// The circle of light around one of the heroes in a dark room.
class HeroLantern : public Component {
public:
    int playerIndex = 0;
    FIELDS(playerIndex)

    void LateUpdate() override {
        const Ref<PlatformerCharacter2D>& hero = SessionData::FindInstance()->players.at(size_t(playerIndex));
        GetComponent<Light2D>()->SetEnabled(hero->Object().IsActive());
        SetPosition(hero->playerCenter->Position());
    }
};
COMPONENT(HeroLantern)
