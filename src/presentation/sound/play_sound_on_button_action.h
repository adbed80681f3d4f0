#pragma once
#include "engine/ui/ui_events.h"

class Animator;
class SoundTrigger;

// The sounds of a menu button. The menu puts one on every button that has none.
class PlaySoundOnButtonAction : public Component, public SubmitHandler, public ClickHandler {
public:
    Ref<SoundTrigger> soundOnSelect, soundOnSubmit; // the usual ones if none are given
    bool dontPlaySubmit = false;
    FIELDS(soundOnSelect, soundOnSubmit, dontPlaySubmit)

    void PlaySubmitSound();

    void Start() override;
    void Enabled() override { wasActive = false; }
    void Update() override;
    void Submitted() override { PlaySubmitSound(); }
    void Clicked(const Pointer&) override { PlaySubmitSound(); }

private:
    bool BeginsToLookSelected() const;
    void PlaySelectSound();

    Ref<Animator> anim;
    bool wasInTransition = false, wasActive = false, wasUsable = false; // in the last frame
};
