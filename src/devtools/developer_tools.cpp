/*
 * Keeps one component alive across scenes, reachable through `instance`, which takes a step of the
 * automated run in each frame while `automateLoading` is on. Switching the sketch look needs no
 * such component: it works on the world's current room and the active heroes. Analytics events end
 * in an empty body.
 */
#include "devtools/developer_tools.h"

#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "hero/platformer_character_2d.h"
#include "presentation/camera/camera_controller.h"
#include "world/room_closing.h"
#include "world/world.h"

COMPONENT(DeveloperTools)

void DeveloperTools::AnalyticsCustomEvent(AnalyticsEventType, const std::vector<std::string>&) {}

void DeveloperTools::registerKey(Key keyCode, const std::string& name) {
    registeredKeys.emplace(keyCode, name);
}

// Changes the heroes' room from ink to pencil, or back. With `forceActive` it is in pencil after that in any case, and
// with `withEnemies` its enemies change, too.
void DeveloperTools::EnableSketchSetting(bool withEnemies, bool forceActive) {
    World& world = *World::FindInstance();
    // Without a room, or in one that doesn't allow the sketch look, nothing happens, not even the
    // flash, and `forceActive` doesn't change that.
    if (!world.currentLevel || !world.currentLevel->isSketchPossible) return;
    Level& room = *world.currentLevel;
    FlashWhite(GameMaster::mainCamera->Position());
    room.isSketchActive = forceActive || !room.isSketchActive;
    world.CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
    if (withEnemies) room.ReplaceSketchEnemies();
    room.RemoveAmmo();
    room.SketchbookObjectEnable();
    room.UpdateLevelColor();
    World::ReplaceSpritesDefaultInCurrentLevel();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        hero->RefreshPlayerSketchDebris();
}

void DeveloperTools::Created() {
    KeepAcrossScenes(Object());
    instance = *this;
}

void DeveloperTools::Update() {
    if (automateLoading) AutomatedLoading();
}

void DeveloperTools::Destroyed() {
    // Only the reference goes: the switches are static and keep their values.
    instance = nullptr;
}
