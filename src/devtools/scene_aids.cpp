// Small components that a developer puts into a scene by hand.
#include "engine/input/input.h"
#include "engine/objects/component.h"
#include "engine/time.h"
#include "presentation/sound/sound_trigger.h"

// The key 1 starts two sounds at the same moment.
class AudioTest : public Component {
public:
    Ref<SoundTrigger> clip1, clip2;
    FIELDS(clip1, clip2)

    void Update() override {
        if (!Input::WasPressed(Key::Digit1)) return;
        clip1->Play(Object());
        clip2->Play(Object());
    }
};
COMPONENT(AudioTest)

// Moves its object to the right at an even speed, again and again.
class TestScript : public Component {
public:
    void Update() override {
        constexpr float kSpeed = 10, kEnd = 40; // units a second, units
        constexpr Vec3 kStart{0, 0, -10};
        const Vec3 next = Position() + Vec3{kSpeed * Time::Delta(), 0, 0};
        Object().SetPosition(next.x > kEnd ? kStart : next);
    }
};
COMPONENT(TestScript)

// Tells tools which terrain materials differ between the epilogue's settings. The game does not read it.
class EditorSetEpilogueVariantsInHierarchy : public Component {
public:
    std::vector<std::string> terrainMaterialToChangeNameFragment{"W04_Blockades", "W04_OneWay"};
    FIELDS(terrainMaterialToChangeNameFragment)
};
COMPONENT(EditorSetEpilogueVariantsInHierarchy)
