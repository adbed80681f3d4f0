#pragma once
#include "engine/animation/controller.h"

// What an animator is doing: which states play, in animator_states.cpp, and what their clips move, in
// animator_parts.cpp. Only for this folder.
struct Animator::Run : std::enable_shared_from_this<Animator::Run> {
    using Controller = AnimatorController;
    using Property = Controller::Property;
    using PropertyKind = Property::Kind;
    using Events = std::vector<const Controller::Event*>;

    struct Parameter {
        float value;
        bool fired = false; // until a transition takes it

        float Now() const { return fired && value == 0 ? 1 : value; }
    };
    struct Playing {
        const Controller::State* state = nullptr;
        double time = 0;   // how often it was played through
        bool isNew = true; // events at this very time are still to come
    };
    struct Fade {
        float length = 0, passed = 0; // seconds

        // Returns how far it is, from 0 to 1, slower at both ends.
        float Part() const {
            float part = passed < length ? passed / length : 1;
            return part * part * (3 - 2 * part);
        }
    };
    struct LayerRun {
        Playing current;
        // During a transition: the state to which it leads.
        Playing next;
        Fade transition;
        // After a transition that was cut short: the state that it left is still seen until the time of the fade is up.
        Playing lingering;
        Fade lingeringFade;
        const Controller::State* leftState = nullptr; // in the last step
        double leftTime = 0;
    };
    // One property of one part.
    struct Moved {
        Ref<SceneObject> object;
        Ref<Component> component;
        const Field* field = nullptr;
        std::string placedText;                // how the content has it, when it isn't a number
        float layerValue = 0, layerWeight = 0; // of the states of one layer, while they are blended
        std::optional<float> wanted;           // by all layers together, if a clip moves it in this pose
        bool isChanged = false;                // a clip has moved it, so it must be given back
        std::optional<int> shownValue;         // which of the controller's `values` it has, when it isn't a number

        void MixIntoLayer(float number, float share) {
            layerValue += share * number;
            layerWeight += share;
        }
        // Pictures and texts can't be mixed, so that of the state with the greater share is shown alone.
        void ChooseInLayer(float value, float share) {
            if (share < 0.5f) return;
            layerValue = value;
            layerWeight = 1;
        }
        bool IsLayerDone() const { return layerWeight == 0; }
        // Returns what the layer's states want together. Where they have less than the whole share, what is `below`
        // them shows through.
        float FinishLayer(float below) {
            const float mixed = layerValue + (1 - layerWeight) * below;
            layerValue = layerWeight = 0; // for the next layer
            return mixed;
        }
    };

    Animator& owner;
    const Controller* controller;
    enum class Activity { Off, Frozen, Live } activity = Activity::Off; // frozen: only the component is switched off
    bool awaitsPose = false; // it has gone live, and nothing has been moved yet

    Run(Animator& animator, const Controller* plan) : owner(animator), controller(plan) { ToStart(); }
    static void Replace(Animator& animator);
    bool IsLive() const { return activity == Activity::Live; }
    void Begin();
    void End();
    void ToStart();

    // States.
    std::vector<Parameter> parameters;
    std::vector<LayerRun> layers;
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
    void Step(LayerRun& layer, const Controller::Layer& plan, float seconds, Events& passedEvents);
    void Enter(LayerRun& layer, const Controller::State& state, float fade, double startTime);
    void Tell(const Controller::Event& event) const;

    // Parts.
    std::vector<Moved> moved; // as the controller's properties; empty until the animator first goes live
    void FindParts();
    void FindMissingParts();
    void Pose();
    void RestoreAll();

private:
    mutable std::vector<uint32_t> missingStates_; // that were asked for in vain
    void ReportMissingParameter(AnimatorName name) const;
    float Rate(const Playing& playing) const;
    double TimeAfter(const Playing& playing, float seconds) const;
    void FadeOutLingering(LayerRun& layer, float seconds) const;
    void ContinueTransition(LayerRun& layer, const Controller::Layer& plan, float seconds, Events& passedEvents);
    void ContinueState(LayerRun& layer, const Controller::Layer& plan, float seconds, Events& passedEvents);
    void TakeWay(const Controller::Way& way, LayerRun& layer, const Controller::Layer& plan, float seconds,
                 Events& passedEvents);
    static void PlayTo(Playing& playing, double time, Events& passedEvents);
    static void AddPassedEvents(const Playing& playing, double to, Events& passedEvents);
    bool IsOpen(const Controller::Way& way, double end) const;
    const Controller::Way* FindWay(const Playing& playing, double end, const Controller::Layer& plan) const;
    static void MakeNextCurrent(LayerRun& layer);
    void TellListeners(const std::string& text) const;
    void CallOperation(const Controller::Event& event) const;

    static Ref<SceneObject> FindPart(SceneObject& top, std::string_view path);
    Moved Locate(const Property& property) const;
    void RememberPlaced(size_t index, float now);
    std::optional<float> Connect(size_t index);
    void ReportUnreadable(const Property& property, const char* reason) const;
    void FindIfMissing(size_t index);
    static float Read(const Property& property, const Moved& part);
    void ShowValue(Moved& part, int value) const;
    void Write(size_t index, float value);
    static void WriteInObject(PropertyKind kind, SceneObject& object, float value);
    void WriteInComponent(const Property& property, Moved& part, float value) const;
    void Restore(size_t index);
    void Apply(size_t index, bool skipsLooks);
    void BlendLayer(const LayerRun& layer);
    void AddToLayer(const Playing& playing, float share);
    void LayOverLowerLayers(size_t index);
    bool IsNearPicture() const;
    static bool IsOnlySeen(const Property& property);
};
