#pragma once
#include "engine/objects/component.h"

class Button;
class Label;

// A message in front of every screen, with up to two answers. While it holds the input, Submit and Cancel press these
// and reach nothing behind it.
class Popup : public Component {
public:
    Ref<Label> message;
    Ref<Button> acceptButton, cancelButton;
    FIELDS(message, acceptButton, cancelButton)

    static bool IsAnyHoldingInput() { return holders_ > 0; }

    virtual void close();
    OPERATIONS(close)

    void LateUpdate() override;
    void Disabled() override;

protected:
    // An empty key hides that answer.
    void ShowAnswers(std::string_view acceptKey, std::string_view cancelKey) const;
    void HoldInput();
    void PauseRun(); // until it is closed; a film that stands by itself also goes on by itself
    virtual void Cancel();

private:
    void ListenForAnswer();

    static inline int holders_ = 0;
    bool holdsInput_ = false, hasPausedRun_ = false;
};
