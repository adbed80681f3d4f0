#pragma once
#include "engine/ui/selectable.h"

class Image;
class LocalizedTextLabel;
class Text;
struct Option;

// A row of the options screen. It shows and changes the option that has its object's name. Pads and keys use left and
// right; mouse and touch press an arrow, the bar or the row. Without such an option it is a plain button.
class OptionsRow : public Button, public DragHandler {
public:
    Ref<LocalizedTextLabel> label;
    Ref<Text> value;
    Ref<SceneObject> less, more; // the arrows
    Ref<Image> bar;              // of a slider
    Ref<SceneObject> box, mark;  // of a switch
    FIELDS(label, value, less, more, bar, box, mark)

    void Refresh();
    void Step(int steps);

    void Created() override;
    void Enabled() override { Refresh(); }
    void Update() override;
    bool Moved(Direction4 direction) override;
    void Submitted() override;
    void Clicked(const Pointer& pointer) override;
    void PointerDown(const Pointer& pointer) override;
    void Dragged(const Pointer& pointer) override;

private:
    void Change(int newValue);
    void StepByClick(float x);
    void Follow(const Pointer& pointer);

    const Option* option_ = nullptr;
    bool isSliding_ = false; // the pointer took hold of the bar
};
