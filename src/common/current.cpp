#include "common/current.h"

#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

Ref<InGameUI> Hud() {
    return GameMaster::gm ? GameMaster::gm->inGameUi : nullptr;
}

std::shared_ptr<Level> CurrentRoom() {
    const Ref<World> world = World::FindInstance();
    return world ? world->currentLevel : nullptr;
}

bool IsSketchRoom() {
    const Ref<World> world = World::FindInstance();
    return world && world->isSketchbook;
}

bool IsTrailerBuild() {
    const Ref<GameData> data = GameData::FindInstance();
    const Ref<BuildVersion> build = data ? data->BuildVersion() : nullptr;
    return build && build->isTrailerBuild;
}

bool IsInPlay(const Ref<PlatformerCharacter2D>& hero) {
    const Ref<SessionData> session = SessionData::FindInstance();
    return hero && !hero->isDead && session && std::ranges::count(session->alivePlayers, hero);
}

bool IsHeroWithin(float distance, Vec2 place) {
    return std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [&](const Ref<PlatformerCharacter2D>& hero) {
        return Vec2(hero->playerCenter->Position() - place).Length() < distance;
    });
}

Ref<PlatformerCharacter2D> OrFirstHero(const Ref<PlatformerCharacter2D>& hero) {
    if (hero) return hero;
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session) return nullptr;
    const auto& alive = session->alivePlayers;
    return alive.empty() || std::ranges::count(alive, session->player) ? session->player : alive.front();
}
