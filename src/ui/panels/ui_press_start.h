#pragma once
#include "engine/objects/component.h"

class Image;

// Waits for somebody to press a button, and takes that device for the first player.
class UIPressStart : public Component {
public:
    Ref<SceneObject> pressStartObject, loadingProfileObject;
    FIELDS(pressStartObject, loadingProfileObject)

    void OnFinishLoadingProfile(bool success);

    void Enabled() override;
    void Update() override;

private:
    void ShowHowToStart();

    Ref<Image> backgroundImage;
    bool isLoading = false;
};
