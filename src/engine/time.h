#pragma once

// The game's clocks, in seconds. They do not change within a frame.
namespace Time {
float Delta();         // length of this frame in game time: exactly 0 while the game is paused
bool IsPaused();       // true while Delta() is 0
float UnscaledDelta(); // length of this frame, pause or not
double Now();          // since the start, pause or not
double GameNow();      // game time since the start
float FixedDelta();    // length of a fixed step: it changes from frame to frame, so never assume one
int Frame();

float Scale();
void SetScale(float scale); // acts from the next frame on
void SetFixedDelta(float seconds);

constexpr float kLongestFrame = 0.35f; // a longer hitch slows the game down instead of making it jump

// For the frame loop: begins a frame of this length and says how many fixed steps fall into it.
int BeginFrame(float seconds);
void Reset();
}
