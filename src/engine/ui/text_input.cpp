/*
 * Edits a UTF-8 text from the characters typed in each frame and shows it in a label. A click or
 * submit starts typing, and Update then passes the edited text to SetText, which cuts it to the
 * limit and reports a change. Return, deselection or going dark ends typing and calls completed.
 */
#include "engine/ui/text_input.h"

#include "engine/input/input.h"
#include "engine/time.h"

#include <SDL.h>

COMPONENT(TextInput)

namespace {
size_t CountCharacters(std::string_view text) {
    // Bytes of the form 10xxxxxx continue a character, so only the others count: "é" has two bytes
    // but counts once.
    return size_t(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xc0) != 0x80; }));
}
void DropLast(std::string& text) {
    while (!text.empty() && (text.back() & 0xc0) == 0x80) text.pop_back();
    if (!text.empty()) text.pop_back();
}
}

void TextInput::SetText(const std::string& newText) {
    std::string fitting = newText;
    while (limit > 0 && CountCharacters(fitting) > size_t(limit)) DropLast(fitting);
    if (fitting == text) return;
    text = std::move(fitting);
    ShowText();
    changed.Call(text);
}

void TextInput::GoLive() {
    Selectable::GoLive();
    ShowText();
}

void TextInput::GoDark() {
    EndTyping();
    Selectable::GoDark();
}

void TextInput::ShowText() {
    if (label) label->text = EscapeTags(text) + (isTyping_ ? "_" : "");
    if (hint) hint->SetFade(text.empty() && !isTyping_ ? 1.f : 0.f);
}

void TextInput::BeginTyping() {
    if (isTyping_ || !IsInteractable()) return;
    isTyping_ = true;
    beganIn_ = Time::Frame();
    SDL_StartTextInput(); // brings up the keyboard of a touch screen
    ShowText();
}

void TextInput::EndTyping() {
    // Clears the flag before completed is called, so ending twice reports once.
    if (!std::exchange(isTyping_, false)) return;
    SDL_StopTextInput();
    ShowText();
    completed.Call(text);
}

void TextInput::Submitted() {
    BeginTyping();
}
void TextInput::Clicked(const Pointer&) {
    BeginTyping();
}
void TextInput::Deselected() {
    Selectable::Deselected();
    EndTyping();
}

void TextInput::Update() {
    Selectable::Update();
    if (!isTyping_ || Time::Frame() == beganIn_) return; // the key that began it is no letter
    std::string typed = text;
    bool isDone = false;
    for (char c : Input::TypedText()) {
        if (c == '\b')
            DropLast(typed);
        else if (c == '\n')
            isDone = true;
        else
            typed += c;
    }
    // Must come before EndTyping, so that completed receives what was typed in this frame too.
    SetText(typed);
    if (isDone) EndTyping();
}
