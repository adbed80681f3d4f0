#pragma once
#include "common/types/damage_source.h"
#include "engine/objects/component.h"

// The picture and name of something that can kill a hero. Each is a child of the template "Portraits", named like its
// DamageSource; only one that stands for further sources needs this component.
class Portrait : public Component {
public:
    std::vector<DamageSource> sources;
    int book = 0; // from 1, for a trap that looks different in that comic book; 0 is any
    FIELDS(sources, book)

    static Ref<SceneObject> Find(DamageSource source, int worldIndex); // none when nobody has entered one
    static std::string NameOf(const SceneObject& portrait);            // in the chosen language
};
