#include "presentation/sound/ambient_player.h"

#include "common/current.h"
#include "core/game_master.h"
#include "core/start/common_elements_loader.h"
#include "engine/audio/sound_event_emitter.h"
#include "presentation/camera/camera_controller.h"
#include "world/world.h"

// Returns the noise of the book's surroundings. The menu and trailers have none.
Ref<SoundEventEmitter> AmbientPlayer::Wanted() const {
    const Ref<World> world = World::FindInstance();
    if (CommonElementsLoader::isMainMenu || IsForTrailers() || !world) return {};
    if (size_t(world->worldIndex) >= ambientEmitters.size()) return {};
    const auto& list = ambientEmitters[size_t(world->worldIndex)].list;
    return list.at(size_t(ambientIndex) % list.size());
}

// Each book has a noise of its own, and the menu has none.
void AmbientPlayer::Update() {
    if (GameMaster::mainCamera) SetPosition(GameMaster::mainCamera->Position()); // from all sides alike
    const Ref<SoundEventEmitter> wanted = Wanted();
    if (wanted == currentlyPlayedEmitter) return;
    if (currentlyPlayedEmitter) currentlyPlayedEmitter->Stop();
    if (wanted) wanted->Play();
    currentlyPlayedEmitter = wanted;
}

void AmbientPlayer::PauseAmbient(bool pauseStatus) {
    if (currentlyPlayedEmitter && currentlyPlayedEmitter->EventInstance())
        currentlyPlayedEmitter->EventInstance()->paused = pauseStatus;
}
COMPONENT(AmbientPlayer)
