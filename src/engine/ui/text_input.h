#pragma once
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

// A line that the player types, such as a name. Typing begins with a click or a submit and ends with Return or by
// selecting something else.
class TextInput : public Selectable, public SubmitHandler, public ClickHandler {
public:
    Ref<Label> label;
    Ref<Label> hint; // seen while nothing is typed
    int limit = 0;   // characters; 0 is no limit
    FIELDS(label, hint, limit)
    AUTHORED(text)
    Event<const std::string&> changed;   // also when code sets a new text
    Event<const std::string&> completed; // the player has finished

    const std::string& Text() const { return text; }
    void SetText(const std::string& newText);
    bool IsTyping() const override { return isTyping_; }
    void BeginTyping();
    void EndTyping();
    OPERATIONS(BeginTyping)

    void Submitted() override;
    void Clicked(const Pointer& pointer) override;
    void Deselected() override;
    void Update() override;

protected:
    void GoLive() override;
    void GoDark() override;

private:
    void ShowText();
    std::string text;
    bool isTyping_ = false;
    int beganIn_ = 0;
};
