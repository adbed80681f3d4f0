#pragma once
#include "engine/animation/controller.h"

// What an animator is doing: which states play, in animator_states.cpp, and what their clips move, in
// animator_parts.cpp. Only for this folder.
struct Animator::Run {
    using Controller = AnimatorController;
    using Property = Controller::Property;
    using PropertyKind = Property::Kind;

    struct Parameter {
        float value;
        bool fired = false; // until a transition takes it

        float Now() const { return fired && value == 0 ? 1 : value; }
    };
    struct Playing {
        const Controller::State* state = nullptr;
        double time = 0;     // how often it was played through
        bool entered = true; // events at this very time are still to come
    };
    struct Fade {
        float length = 0, passed = 0; // seconds

        float Part() const {
            float part = passed < length ? passed / length : 1;
            return part * part * (3 - 2 * part);
        }
    };
    struct LayerRun {
        Playing now, next;
        Fade fade;
        // Left before the fade was through: it is still seen a little, and otherwise over.
        Playing past;
        Fade pastFade;
        const Controller::State* left = nullptr; // in the last step
        double leftTime = 0;
    };
    // One property of one part.
    struct Moved {
        Ref<SceneObject> object;
        Ref<Component> component;
        const Field* field = nullptr;
        std::string placedText; // how the content has it, when it isn't a number
        float value = 0, sum = 0, weight = 0;
        int shown = -1; // of a property that isn't a number: the value that was set last
        bool on = false, wasOn = false;
    };
    struct Passed {
        Ref<Animator> animator;
        const Controller::Event* event;
    };

    Animator& owner;
    const Controller* controller;
    bool live = false, isNew = false;
    bool frozen = false; // the component is switched off, its object isn't

    Run(Animator& animator, const Controller* plan) : owner(animator), controller(plan) { ToStart(); }
    void ToStart();

    // States.
    std::vector<Parameter> parameters;
    std::vector<LayerRun> layers;
    // Events of the running step, of all animators: steps nest when an event moves another one on.
    static inline std::vector<Passed> passed;
    int FindParameter(AnimatorName name) const;
    template <class Change> void ChangeParameter(AnimatorName name, Change change) {
        int i = FindParameter(name);
        if (i >= 0)
            change(parameters[size_t(i)], controller->parameters[size_t(i)].kind);
        else if (controller && !name.text.empty())
            ReportMissingParameter(name);
    }
    float ParameterNow(AnimatorName name) const {
        int i = FindParameter(name);
        return i < 0 ? 0 : parameters[size_t(i)].Now();
    }
    const LayerRun* Layer(int layer) const {
        return layer < 0 || size_t(layer) >= layers.size() ? nullptr : &layers[size_t(layer)];
    }
    const Controller::State* FindState(AnimatorName name, int layer) const;
    const Controller::State* Expect(AnimatorName name, int layer) const; // for questions that want it to be there
    void Step(LayerRun& layer, const Controller::Layer& plan, float seconds);
    void Enter(LayerRun& layer, const Controller::State& state, float fade, double time);
    void Tell(const Controller::Event& event) const;

    // Parts.
    std::vector<Moved> moved; // as the controller's properties
    void FindParts();
    void SeekMissing(); // parts that have come since
    void Pose();
    void RestoreAll();

private:
    mutable std::vector<uint32_t> missing_; // states that were asked for in vain
    void ReportMissingParameter(AnimatorName name) const;
    float Rate(const Playing& playing) const;
    void Move(Playing& playing, double to);
    const Controller::Way* FindWay(const Playing& now, double end, const Controller::Layer& plan) const;
    static void Arrive(LayerRun& layer);

    static Ref<SceneObject> FindPart(SceneObject& top, std::string_view path);
    void Seek(size_t index, bool known = false);
    static float ReadPlaced(const Property& property, Moved& part);
    void Write(size_t index, float value);
    void Restore(size_t index);
    void Add(const Playing& playing, float weight);
    void Settle(const Playing& playing);
    bool IsNearPicture() const;
    static bool IsLook(const Property& property);
};
