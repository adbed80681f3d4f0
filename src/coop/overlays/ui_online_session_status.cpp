#include "coop/overlays/ui_online_session_status.h"

void UIOnlineSessionStatus::EnableAndSetMessage(const std::string& tag) {
    lastTagSet = tag;
    Object().SetActive(true);
}
COMPONENT(UIOnlineSessionStatus)
