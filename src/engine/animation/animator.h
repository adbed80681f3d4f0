#pragma once
#include "engine/objects/component.h"

class AnimatorController;

// The name of a state, parameter or tag. Every call makes one from a text at little cost; a constant costs nothing:
//     constexpr AnimatorName kShoot = "Shoot";
struct AnimatorName {
    std::string_view text; // not owned: valid only during the call
    uint32_t hash = 0;     // of the text; 0 as a state's name means the current state

    constexpr AnimatorName() = default;
    constexpr AnimatorName(std::string_view name) : text(name), hash(2166136261u) {
        for (char c : name) hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
    }
    constexpr AnimatorName(const char* name) : AnimatorName(std::string_view(name)) {}
    AnimatorName(const std::string& name) : AnimatorName(std::string_view(name)) {}
    static constexpr AnimatorName FromHash(uint32_t hash) {
        AnimatorName name;
        name.hash = hash;
        return name;
    }
    constexpr bool operator==(AnimatorName other) const { return hash == other.hash; }
};

struct AnimatorParameter {
    CLASS_ENUM(Kind, Bool, Int, Float, Trigger)
    std::string name;
    Kind kind = Kind::Bool;
    float authored = 0; // the initial value
};

struct AnimatorState {
    std::string name; // "" when there is no state
    std::string tag;
    float length = 1; // seconds, at speed 1
    bool loop = false;
};

// For components on the animator's object: told of the events in its clips.
class AnimationEvents {
public:
    virtual ~AnimationEvents() = default;
    virtual void AnimationEvent(const std::string& text) = 0;
};

// Plays an object's animations. Game code waits for its states, so it runs the same without sprites and off the screen.
// States, clips and events are content; see "Animators" in content/README.md.
//
// Parameters set in Update change the state one frame later, and LateUpdate may overwrite a pose. Disabling the
// component freezes it. Deactivating its object resets it, unless `keepState` is on.
class Animator : public Component {
public:
    Asset<AnimatorController> controller;
    float speed = 1;
    bool unscaledTime = false; // goes on while the game is paused: everything in menus
    bool keepState = false;    // keeps the state while its object is inactive
    bool posesUnseen = true;   // false spares moving and colouring the parts while they are far off the screen
    FIELDS(controller, speed, unscaledTime, keepState, posesUnseen)
    // Internal: the values that the clips change, as they were before any clip ran. Copies of a live figure need them
    // too.
    std::vector<float> placed;
    Asset<AnimatorController> placedFor;
    AUTHORED(placed, placedFor)

    // Setting a parameter that the controller lacks logs an error, unless a NEEDS marks it as optional. A bool can be
    // fired like a trigger, a trigger set like a bool. A fired one stays so until a transition takes it or it is reset.
    void SetBool(AnimatorName parameter, bool value);
    void SetInt(AnimatorName parameter, int value);
    void SetFloat(AnimatorName parameter, float value);
    void SetTrigger(AnimatorName parameter);
    void ResetTrigger(AnimatorName parameter);
    void ResetTriggers();
    bool GetBool(AnimatorName parameter) const;
    int GetInt(AnimatorName parameter) const;
    float GetFloat(AnimatorName parameter) const;
    bool HasParameter(AnimatorName parameter) const;
    const std::vector<AnimatorParameter>& Parameters() const;

    // During a transition the state being left is the current one.
    const AnimatorState& State(int layer = 0) const;
    const AnimatorState& NextState(int layer = 0) const; // without a name when there is no transition
    // Returns the progress of the current state: 0.5 is its middle. The value goes on past 1, whether the state loops
    // or not.
    float StateTime(int layer = 0) const;
    bool IsIn(AnimatorName state, int layer = 0) const;
    bool InTransition(int layer = 0) const;
    bool HasState(AnimatorName state, int layer = 0) const;
    // Returns true when the state has played to `part` of its length, or does not exist, so it is safe to wait for. A
    // state that was left in this frame still counts.
    bool HasPassed(AnimatorName state, float part = 1, int layer = 0) const;
    bool IsLive() const; // exactly while its object is active
    int LayerCount() const;

    // These change the state at once. A missing state changes nothing.
    void Play(AnimatorName state, int layer = 0, float part = 0);
    void CrossFade(AnimatorName state, float seconds, int layer = 0, float part = 0);
    void Rebind();               // resets states and parameters
    void Advance(float seconds); // advances at once; 0 only applies the current pose

    Animator();
    ~Animator() override;

protected:
    void GoLive() override;
    void GoDark() override;

private:
    friend class Animators;
    struct Run; // the state machine and the parts it moves
    Run& RunOfController() const;
    mutable std::shared_ptr<Run> run_;
};
