#pragma once
#include "engine/ui/selectable.h"

class Slider : public Selectable, public DragHandler {
public:
    float min = 0, max = 1;
    bool wholeSteps = false;
    bool isVertical = false;
    Ref<UiRect> fill, handle; // stretched and moved along their parents
    std::vector<Binding> whenChanged;
    FIELDS(min, max, wholeSteps, isVertical, fill, handle, whenChanged)
    AUTHORED(value)
    Event<float> changed; // also when code sets a new value

    float Value() const { return value; }
    void SetValue(float newValue); // into the range, to whole steps if asked
    float Part() const;            // 0 to 1
    void SetPart(float part);
    OPERATIONS(SetValue)

    void Update() override;
    bool Moved(Direction4 direction) override;
    void PointerDown(const Pointer& pointer) override;
    void Dragged(const Pointer& pointer) override;

protected:
    void GoLive() override;

private:
    void ShowValue();
    void Follow(const Pointer& pointer);
    float value = 0;
};

// The handle covers the part of the track that is seen.
class Scrollbar : public Selectable, public DragHandler {
public:
    Ref<UiRect> handle;
    bool isVertical = true;
    float size = 0.2f; // of the handle, as a part of the track
    std::vector<Binding> whenChanged;
    FIELDS(handle, isVertical, size, whenChanged)
    AUTHORED(value)
    Event<float> changed;

    float Value() const { return value; } // 0 to 1; 1 is the top
    void SetValue(float newValue);
    OPERATIONS(SetValue)

    void Update() override;
    bool Moved(Direction4 direction) override;
    void PointerDown(const Pointer& pointer) override;
    void Dragged(const Pointer& pointer) override;

private:
    void ShowValue();
    float value = 1, grip = 0;
};

// Shows a part of a larger content; put a RectMask on the same object. Wheel, dragging and scrollbars move it, and a
// widget that is selected by pad comes into view.
class ScrollView : public Component, public DragHandler, public ScrollHandler {
public:
    Ref<UiRect> content;
    bool horizontal = false, vertical = true;
    Ref<Scrollbar> horizontalBar, verticalBar;
    float wheelStep = 60;
    FIELDS(content, horizontal, vertical, horizontalBar, verticalBar, wheelStep)

    Vec2 Part() const; // 0 to 1 on each axis; (0, 1) is the upper left corner
    void SetPart(Vec2 part);
    void Reveal(const UiRect& widget);

    void Start() override;
    void LateUpdate() override;
    void Dragged(const Pointer& pointer) override;
    void Scrolled(float steps) override;

private:
    Vec2 HiddenSize() const;
    Rect ContentArea() const;
    void MoveTo(Vec2 lowerLeft);
    void RevealSelected();
    Ref<SceneObject> revealed_; // the widget that was selected last
};
