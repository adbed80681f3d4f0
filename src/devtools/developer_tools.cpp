#include "devtools/developer_tools.h"

#include "core/game_options.h"
#include "world/world.h"

COMPONENT(DeveloperTools)

void DeveloperTools::AnalyticsCustomEvent(AnalyticsEventType, const std::vector<std::string>&) {}

void DeveloperTools::registerKey(Key keyCode, const std::string& name) {
    registeredKeys.emplace(keyCode, name);
}

void DeveloperTools::EnableSketchSetting(bool, bool forceActive) {
    World& world = *World::FindInstance();
    if (!world.currentLevel) return;
    world.currentLevel->isSketchActive = forceActive || !world.currentLevel->isSketchActive;
    world.CheckIsSketchbook();
    GameOptions::UpdateDynamicLightsQualityValue();
    world.currentLevel->UpdateLevelColor();
}

void DeveloperTools::Created() {
    KeepAcrossScenes(Object());
    instance = *this;
}

void DeveloperTools::Destroyed() {
    instance = nullptr;
}
