#include "engine/time.h"
#include "engine/ui/image.h"
#include "ui/ui_root.h"

// Shows once what the game is played with, while the player looks for the first button.
class MouseAndKeyboardInfo : public Component {
public:
    void Start() override { image = Object().FindChild("Image")->GetComponent<Image>(); }

    void Update() override {
        constexpr float kLength = 3, kFade = 1; // seconds
        timer += Time::Delta();
        image->color = {1, 1, 1, std::clamp(std::min(timer, kLength - timer) / kFade, 0.f, 1.f)};
        if (timer <= kLength) return;
        Object().SetActive(false);
        UIRoot::Get()->Object().SetActive(true); // which may have waited for it
    }

private:
    Ref<Image> image;
    float timer = 0;
};
COMPONENT(MouseAndKeyboardInfo)
