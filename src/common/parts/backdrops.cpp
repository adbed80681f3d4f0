/*
 * Controls background pictures in three ways. Backdrops enter a list in GameMaster when they are
 * created, and SetAllDark gives all on it their dark or light colour. A proxy shows a shared
 * picture, found through PrefabReference, and keeps it at its own place. The last component
 * switches the sprites below it by the angle of a turning part.
 */
#include "common/parts/backdrops.h"

#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/render/sprite_renderer.h"

void AdditionalScrivoBackground::Created() {
    GameMaster::gm->additionalScrivoBackground.push_back(*this);
}
void AdditionalScrivoBackground::SetColorDark() {
    GetComponent<SpriteRenderer>()->color = darkColor;
}
void AdditionalScrivoBackground::SetColorLight() {
    GetComponent<SpriteRenderer>()->color = lightColor;
}
void AdditionalScrivoBackground::SetAllDark(bool areDark) {
    for (const Ref<AdditionalScrivoBackground>& backdrop : GameMaster::gm->additionalScrivoBackground) {
        // Nothing here takes a backdrop off the list, so an entry may be empty by now.
        if (!backdrop) continue;
        if (areDark)
            backdrop->SetColorDark();
        else
            backdrop->SetColorLight();
    }
}

// Proxies with the same templateIndex move the same picture, so the last one to update sets its
// place.
class TiledSpriteRendererProxy : public Component {
public:
    // The number of a value is the index of its picture in the container's objects, so the order
    // here must match that list.
    CLASS_ENUM(TemplateIndex, W01_Sketch_Bgr_01, Tablet_01, SpiderWeb_01, W01_Background_BossArena_LQ,
               AdditionalW01S01Tiled, AdditionalW01S02Tiled, AdditionalW01S03Tiled, Scrivo, W01_Background_01_Low_01,
               W01_Background_01_Low_02, W01_Background_01_Low_03, W01_Background_01_Sketch_Low,
               W02_Background_01_Low_01, W02_Background_01_Low_02, W02_Background_01_Low_03,
               W02_Background_01_Sketch_Low, W03_Background_01_Low_01, W03_Background_01_Low_02,
               W03_Background_01_Low_03, W03_Background_01_Sketch_Low, W04_Background_01_Low_01,
               W04_Background_01_Low_02, W04_Background_01_Low_03, W04_Scrivo, W04_Scrivos)
    TemplateIndex templateIndex = TemplateIndex::W01_Sketch_Bgr_01;
    FIELDS(templateIndex)

    void Start() override { Show(true); }
    // Does nothing while the picture can't be found; Start makes a second attempt.
    void Enabled() override { Show(true); }
    // Follows the position only. Rotation and scale are taken over in Show, so a later change of
    // them waits for the next call of it.
    void Update() override {
        if (Ref<SceneObject> picture = Shared()) picture->SetPosition(Position());
    }
    void Disabled() override { Show(false); }

private:
    // Returns none until there is such a picture.
    Ref<SceneObject> Shared() const {
        Ref<PrefabReference> registry = PrefabReference::GetInstance();
        if (!registry || !registry->tiledSRContainer) return {};
        const auto& pictures = registry->tiledSRContainer->objects;
        return Index(templateIndex) < pictures.size() ? pictures[Index(templateIndex)] : nullptr;
    }
    void Show(bool isShown) const {
        Ref<SceneObject> picture = Shared();
        if (!picture) return;
        picture->SetActive(isShown);
        picture->SetPosition(Position());
        picture->SetWorldRotation(Object().WorldRotation());
        picture->SetLocalScale(Object().WorldScale());
    }
};

// Shows the pictures below a turning part between two angles, or everywhere else.
class EnableChildSpritesDependingOnAngle : public Component {
public:
    bool disableChilds = false; // hides them between the two
    Ref<SceneObject> rotatingTransform;
    float minAngle = 0, maxAngle = 0; // degrees, -180 to 180
    FIELDS(disableChilds, rotatingTransform, minAngle, maxAngle)

    void Created() override { childSpriteRenderers = GetComponentsInChildren<SpriteRenderer>(); }
    void Update() override {
        // The comparison below reads the first sprite, so there must be one.
        if (childSpriteRenderers.empty()) return;
        float angle = rotatingTransform->LocalRotation().Signed();
        // Both limits are excluded. No angle lies between 170 and -170, so a range across 180
        // needs the reverse: with -170 to 170 and disableChilds, an angle of 175 gives false here
        // and the sprites are shown.
        bool isBetween = angle > minAngle && angle < maxAngle;
        // The first sprite stands for all, since they are switched together.
        if (childSpriteRenderers[0]->IsEnabled() == (isBetween != disableChilds)) return;
        for (const Ref<SpriteRenderer>& sprite : childSpriteRenderers) sprite->SetEnabled(isBetween != disableChilds);
    }

private:
    // Collected once in Created, so sprites added later are not switched.
    std::vector<Ref<SpriteRenderer>> childSpriteRenderers;
};

COMPONENT(TiledSRContainer)
COMPONENT(AdditionalScrivoBackground)
COMPONENT(TiledSpriteRendererProxy)
COMPONENT(EnableChildSpritesDependingOnAngle)
