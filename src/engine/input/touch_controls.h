#pragma once
#include "engine/objects/event.h"

struct Touch;

// A part of the screen that notices fingers. Of several on top of each other only the last one drawn gets the finger,
// and keeps it wherever it slides. Place it in an overlay canvas, where world units are pixels.
class TouchRegion : public Component {
public:
    Vec2 size{100, 100}; // around the object's position
    FIELDS(size)

    Event<> whenPressed, whenReleased;

    bool IsHeld() const { return isHeld_; }
    void Disabled() override { Release(); }

    static void ReadAll(); // for the engine: hands out the fingers of this frame

protected:
    virtual void Moved(Vec2 point) { (void)point; } // the finger, in screen pixels
    virtual void LetGo() {}
    // Returns true when the region accepts a finger that was already down when it was enabled.
    virtual bool TakesLateFingers() const { return false; }

private:
    static void Take(const Touch& touch);
    static void PassOn(const Touch& touch);
    void Release();
    bool Contains(Vec2 point) const;
    bool isHeld_ = false;
};

// Pushes one element of the touch controls while it is held.
class TouchButton : public TouchRegion {
public:
    std::string element = "A";
    FIELDS(element)

protected:
    void Moved(Vec2 point) override;
    void LetGo() override;
};

// Pushes two axes of the touch controls as far as the finger is from the middle.
class TouchStick : public TouchRegion {
public:
    std::string horizontal = "Horizontal", vertical = "Vertical";
    float reach = 100;     // how far from the middle a finger pushes it all the way
    Ref<SceneObject> knob; // follows the finger
    // With a ring, the stick's centre is where the finger comes down. A finger that slides further drags the ring
    // along, so that reversing is always a short move.
    Ref<SceneObject> ring;
    bool isForRunning = false; // a thumb that slides aside also rises or sinks a little, which doesn't count then
    FIELDS(horizontal, vertical, reach, knob, ring, isForRunning)

protected:
    void Moved(Vec2 point) override;
    void LetGo() override;
    // A thumb that stays down through a room change or a pause keeps the hero running.
    bool TakesLateFingers() const override { return true; }

private:
    void BringRingTo(Vec2 point);
    void RiseWithThumb(Vec2 slid);
    void PushToward(Vec2 point);
    Vec2 Middle() const { return ring ? ring->Position() : Position(); }
    std::optional<Vec3> ringHome_; // while a finger has the ring
    Vec2 last_;                    // where the finger was
};
