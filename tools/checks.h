#pragma once
#include "objects.h"

// What code silently assumes of the objects in a template, scene or room. A new rule is a new function in checks.cpp.
// `scene` is the name of the scene or room, and empty for a template.
void CheckObjects(const std::vector<const Object*>& objects, const std::string& scene, const Classes& classes,
                  Faults& faults);
// The `projectUniquePrefabID` of the template with this name.
int PrefabId(const std::string& templateName);
// Refuses templates with the same id, a catalogue with gaps, and what hurts without a portrait. All templates are given
// by name, as the game gets them.
void CheckTemplates(Library& library, const std::map<std::string, Json>& templates, Faults& faults);
