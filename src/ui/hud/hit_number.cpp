#include "ui/hud/hit_number.h"

#include "engine/log.h"
#include "engine/random.h"
#include "engine/time.h"
#include "engine/ui/text.h"

namespace {
constexpr float kFade = 0.4f; // seconds before the end
constexpr int kMostSteps = 10000;
constexpr float kWidth = 0.4f / 0.6f, kHeight = 0.7f; // of a number, the first for each unit of its size

void Fade(Label& label) {
    label.color.a = std::max(0.f, label.color.a - Time::Delta());
}
void SetSize(Label& label, float size) {
    label.Object().SetLocalScale({size, size, size});
}
}

// Shows the number as it was set up: its text, colour and size.
void HitNumber::UpdateTxt() {
    text->text = txt;
    text->color = color;
    SetSize(*text, size);
}

// Called each time the pool hands the number out.
void HitNumber::Enabled() {
    UpdateTxt();
    actualTime = lifeTime;
    beside = nullptr; // a second number of the same hit; it had one when it was used before
    randX = Random(-0.5f, 0.5f);
    randSpeed = Random(3.f, 5.f);
    const bool hasNeighbours = bool(Object().Parent());
    if (hasNeighbours) MoveAsideOfOthers();
}

// Adds a further hit in quick succession to the whole number that is shown, which is negative for a loss.
void HitNumber::Raise(int more) {
    const int shown = std::stoi(txt);
    const bool isLoss = shown < 0;
    txt = Join(isLoss ? shown - more : shown + more);
    text->text = txt;
}

// Moves the number step by step to one side, which `randX` has chosen, until it covers no other, or gives up. The steps
// grow up to three times as wide. After ten of them they also lead upwards.
void HitNumber::MoveAsideOfOthers() {
    for (int step = 0; step <= kMostSteps; ++step) {
        const int width = std::min(1 + step / 5, 3);
        const int height = step / 10;
        const float across = randX * float(width);
        const float up = Random(0.f, 1.f) * float(height);
        SetPosition(Position() + Vec3(across, up));
        if (!IsCovering()) return;
    }
}

// Returns whether another number is so close that neither could be read.
bool HitNumber::IsCovering() const {
    bool isCovering = false;
    Object().Parent()->EachChild([&](const SceneObject& other) {
        if (&other == &Object() || !other.IsActive()) return;
        const Vec3 apart = other.Position() - Position();
        if (std::abs(apart.x) < size * kWidth && std::abs(apart.y) < kHeight) isCovering = true;
    });
    return isCovering;
}

// The number rises, and fades before its time is over.
void HitNumber::Update() {
    actualTime -= Time::Delta();
    SetPosition(Position() + Vec3(0, randSpeed * Time::Delta()));
    if (actualTime < kFade) Fade(*text);
    if (actualTime <= 0) Object().SetActive(false);
}

// A number in three layers that stands still, and is gone for good after its time.
class ExpNumber : public Component {
public:
    Color color;
    std::string txt;
    float size = 1, lifeTime = 1;
    FIELDS(color, txt, size, lifeTime)
    NEEDS("children: Canvas/Text Canvas/Text2 Canvas/Text3")

    void UpdateTxt() {
        for (const Ref<Label>& layer : {text, text2, text3}) {
            layer->text = txt;
            SetSize(*layer, size);
        }
        text->color = color;
    }

    void Created() override {
        const Ref<SceneObject> canvas = Object().FindChild("Canvas");
        text = canvas->FindChild("Text")->GetComponent<Label>();
        text2 = canvas->FindChild("Text2")->GetComponent<Label>();
        text3 = canvas->FindChild("Text3")->GetComponent<Label>();
        UpdateTxt();
        actualTime = lifeTime;
    }
    void Update() override {
        actualTime -= Time::Delta();
        if (actualTime < kFade)
            for (const Ref<Label>& layer : {text, text2, text3}) Fade(*layer);
        if (actualTime <= 0) Destroy(Object());
    }

private:
    Ref<Label> text, text2, text3;
    float actualTime = 0;
};

COMPONENT(HitNumber)
COMPONENT(ExpNumber)
