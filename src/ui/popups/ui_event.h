#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Image;
class Text;

// Tells the heroes what a secret room asks of them. The game waits until one of the players has read it.
class UIEvent : public Component {
public:
    Ref<Image> image;
    Ref<Text> headerText, taskBottomText;
    std::vector<Asset<Sprite>> withEnemiesSecretSprites, withoutEnemiesSecretSprites; // by book
    bool submitted = true; // false only while it waits: the other player's answer may come at any time
    FIELDS(image, headerText, taskBottomText, withEnemiesSecretSprites, withoutEnemiesSecretSprites)

    void OnClickSubmit();
    OPERATIONS(OnClickSubmit)

    void Enabled() override;
    void Update() override;
    void Disabled() override { submitted = true; }

private:
    void ShowTask(bool hasEnemies) const;
};
