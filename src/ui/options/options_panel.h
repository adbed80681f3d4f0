#pragma once
#include "engine/objects/component.h"

// The page with the player's settings.
class OptionsPanel : public Component {
public:
    static inline std::string chosenLanguagePath; // of a table of texts that the player brought along

    // Chooses the fonts that have the letters of the language, for the texts below an object or for all.
    static void ChangeFontsByLanguage(const Ref<SceneObject>&) {}
};
