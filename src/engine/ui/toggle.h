#pragma once
#include "engine/ui/selectable.h"

class ToggleGroup;

class Toggle : public Selectable, public SubmitHandler, public ClickHandler {
public:
    Ref<ToggleGroup> group; // of these only one is on
    Ref<Graphic> mark;      // seen while it is on
    std::vector<Binding> whenChanged;
    FIELDS(group, mark, whenChanged)
    AUTHORED(isOn)
    Event<bool> changed; // also when code sets a new value

    bool IsOn() const { return isOn; }
    void SetOn(bool on);
    OPERATIONS(SetOn)

    void Submitted() override;
    void Clicked(const Pointer& pointer) override;

protected:
    void GoLive() override;
    void GoDark() override;

private:
    void ShowMark();
    void SwitchOthersOff();
    bool isOn = false;
};

class ToggleGroup : public Component {
public:
    bool allowNone = false; // the one that is on can be switched off
    FIELDS(allowNone)

    void AllOff();

private:
    friend class Toggle;
    bool HasAnotherOn(const Toggle& toggle) const;
    std::vector<Ref<Toggle>> members_;
};
