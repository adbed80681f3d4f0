#include "devtools/developer_tools.h"

COMPONENT(DeveloperTools)

void DeveloperTools::AnalyticsCustomEvent(AnalyticsEventType, const std::vector<std::string>&) {}

void DeveloperTools::registerKey(Key keyCode, const std::string& name) {
    registeredKeys.emplace(keyCode, name);
}

void DeveloperTools::Created() {
    KeepAcrossScenes(Object());
    instance = *this;
}

void DeveloperTools::Destroyed() {
    instance = nullptr;
}
