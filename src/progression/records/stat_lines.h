#pragma once
#include "engine/objects/component.h"

// A table of named values, such as "Deaths: 12". It makes a child for each line.
class StatLines : public Component {
public:
    struct Line {
        std::string_view key; // under "HeroStats."
        std::string value;
    };
    Ref<SceneObject> linePrefab;
    FIELDS(linePrefab)
    NEEDS("linePrefab children: Name Value")

    void Show(std::initializer_list<Line> lines) const;
};

std::string PlayTimeText(double seconds); // "25:03:04"
