/*
 * Looks up the game's live objects anew on each call and stores nothing, so an answer holds only
 * for the moment it is given. Questions about the room go through World, those about the mode and
 * the build through GameData, and those about heroes through SessionData's alivePlayers.
 */
#include "common/current.h"

#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

Ref<InGameUI> Hud() {
    return GameMaster::gm ? GameMaster::gm->inGameUi : nullptr;
}

// The caller shares ownership, so a room he holds on to outlives a change of level.
std::shared_ptr<Level> CurrentRoom() {
    const Ref<World> world = World::FindInstance();
    return world ? world->currentLevel : nullptr;
}

bool IsInSecretRoom() {
    const std::shared_ptr<Level> room = CurrentRoom();
    return room && room->isSecretLevel;
}

bool IsInEpilogue() {
    return World::FindInstance()->worldIndex == kEpilogue;
}

bool IsOnFirstPageOfJungle() {
    const Ref<World> world = World::FindInstance();
    return world && world->worldIndex == kJungle && world->worldSubIndex == 0;
}

bool IsSketchRoom() {
    const Ref<World> world = World::FindInstance();
    return world && world->isSketchbook;
}

bool IsHardOrHarder() {
    const GameData::GameMode mode = GameData::FindInstance()->gameMode;
    return mode == GameData::GameMode::Hard || mode == GameData::GameMode::Harder;
}

bool IsRhythmGame() {
    const Ref<GameData> data = GameData::FindInstance();
    return data && data->gameMode == GameData::GameMode::RhythmBased;
}

// The build is reached through GameData, so until that exists the questions about the build are
// answered with false.
static Ref<BuildVersion> Build() {
    const Ref<GameData> data = GameData::FindInstance();
    return data ? data->BuildVersion() : nullptr;
}

bool IsDevBuild() {
    const Ref<BuildVersion> build = Build();
    return build && build->isDevBuild;
}

bool IsForTrailers() {
    const Ref<BuildVersion> build = Build();
    return build && build->IsForTrailers();
}

bool IsTrailerBuild() {
    const Ref<BuildVersion> build = Build();
    return build && build->isTrailerBuild;
}

bool IsPlayedOnline() {
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    return hub && hub->TemporarilyBlockInOnlineCoOp();
}

bool IsContinuing() {
    const Ref<GameData> data = GameData::FindInstance();
    return data && data->continuingLastGame;
}

bool IsInPlay(const Ref<PlatformerCharacter2D>& hero) {
    const Ref<SessionData> session = SessionData::FindInstance();
    // A hero who isn't marked dead but is missing from alivePlayers is not in play.
    return hero && !hero->isDead && session && std::ranges::count(session->alivePlayers, hero);
}

bool IsHeroWithin(float distance, Vec2 place) {
    return std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [&](const Ref<PlatformerCharacter2D>& hero) {
        // The limit itself is outside: a hero whose centre is 3 across and 4 up from the place is
        // 5 away, and not within 5.
        return Vec2(hero->playerCenter->Position() - place).Length() < distance;
    });
}

// Returns the hero himself or, where none is meant, the first one who is in play.
Ref<PlatformerCharacter2D> OrFirstHero(const Ref<PlatformerCharacter2D>& hero) {
    if (hero) return hero;
    const Ref<SessionData> session = SessionData::FindInstance();
    if (!session) return nullptr;
    const Ref<PlatformerCharacter2D>& first = session->player;
    const auto& inPlay = session->alivePlayers;
    // With only hero 2 in play this is true and he is returned; with nobody in play it is false,
    // and the answer stays hero 1.
    const bool isFirstAway = !inPlay.empty() && !std::ranges::count(inPlay, first);
    return isFirstAway ? inPlay.front() : first;
}
