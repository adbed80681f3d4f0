#pragma once
#include <string>

// Shows a page in the system's browser. Anything but an https address is ignored.
void OpenWebPage(const std::string& address);
