#pragma once
#include "engine/objects/component.h"
#include "engine/scenes/scene.h"

class Animator;
class BuildVersion;
class Image;
class Text;

// Stands in the menu and in every room. Sees to it that the managers and the world's own scenes are loaded, and tells
// everybody concerned when a room or the menu begins. In the menu it shows the loading screen meanwhile.
class CommonElementsLoader : public Component {
public:
    static inline bool wasPersistentElementsLoadingStarted = false, wasPersistentElementsLoadingFinished = false;
    static inline int previouslyLoadedWorld = -1;
    static inline bool isMainMenu = false; // the latest loader stands in the menu
    static inline Ref<SceneObject> audioBankLoader;

    void StartAll(); // Restart, unless it has been done for this scene
    void Restart();  // tells everybody that a room or the menu begins
    void Init();
    static void LoadWorldAdditive(int worldIndex, int worldSubIndex);
    void LoadPersistentElements();
    static void ResetToInitialValues();
};
