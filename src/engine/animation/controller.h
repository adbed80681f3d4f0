#pragma once
#include "engine/animation/animator.h"

// For the content builder, which hands over the document of an animator as JSON, one to one.
namespace animator_content {
// The document with everything that its `extends` brings in. `find` gives another document by its name, or null.
// This is what goes into the bundle, as kind "animator". Throws GameError.
Json Complete(const Json& document, const std::function<const Json*(const std::string&)>& find);
// What is wrong with a complete document, each fault as "states/Attack/next: there is no state 'Idel'".
std::vector<std::string> Faults(const Json& document);
}
