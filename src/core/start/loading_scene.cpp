#include "engine/log.h"
#include "engine/objects/component.h"
#include "engine/scenes/scene.h"

// All that the first scene does: it goes on to the menu.
class LoadingScene : public Component {
public:
    void Created() override { KeepAcrossScenes(Object()); }

    void Start() override {
        Log("LoadingScene-LoadNewSceneStart");
        Scenes::Load(1);
        Scenes::SetActive("MainMenu");
    }
};
COMPONENT(LoadingScene)
