/*
 * Holds just the component's COMPONENT line; its Update stands in the header.
 */
#include "coop/ui_online_session_notification.h"
COMPONENT(UIOnlineSessionNotification)
