#include "coop/overlays/ui_online_session_notification.h"
COMPONENT(UIOnlineSessionNotification)
