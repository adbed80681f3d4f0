#pragma once
#include "engine/objects/component.h"
#include "ui/looks/player_made_heads.h"

class CustomizeHeroUI;
class HeroPicture;
class Image;
class Slider;
class Text;

// The button for a head that the player made.
class YourOwnHeadBtn : public Component {
public:
    Ref<SceneObject> selected;
    Ref<Image> icon;
    FIELDS(selected, icon)
    OPERATIONS(OnClick)

    int id = 0; // its place among the buttons
    PlayerMadeHead head;

    void SetButtonData(int place, PlayerMadeHead data);
    void OnClick();
};

// The handbook's page on which a head is chosen without its body: one of the gallery, or one that the player made.
class WorkshopPanel : public Component {
public:
    static constexpr const char* HEAD_NAMES[] = {"Head_Blood.png", "Head_Hit.png", "Head_Light.png", "Head_Normal.png",
                                                 "Head_Shoot.png"};

    Ref<HeroPicture> playerRender;
    Ref<Slider> yourOwnHeadSlider; // the size of a player-made head
    Ref<Text> folderText;
    FIELDS(playerRender, yourOwnHeadSlider, folderText)
    OPERATIONS(BackToLook)

    void BackToLook();

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    Ref<CustomizeHeroUI> customizeUI;
    Ref<SceneObject> lastSelectedGameObject;
};
