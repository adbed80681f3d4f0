/*
 * Stores an animator's parameters and the state and time of its layers before the object is
 * hidden, and puts them back when it is enabled again. Disable has to run while the animator still
 * holds them, and Enabled replays what it stored. Both look for the animator through Init if they
 * have none yet.
 */
#include "engine/animation/animator.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"

// Brings a button that was hidden back as it was. Content binds Disable to whatever is about to hide it.
class AnimatorKeeper : public Component {
public:
    void Disable() {
        if (!m_Animator) Init();
        if (!m_Animator) return;
        for (Parameter& parameter : m_Parameters) parameter.value = m_Animator->GetFloat(parameter.name);
        // A layer without a named state is passed over, so its entry keeps what an earlier call
        // stored.
        for (size_t i = 0; i < m_LayerStates.size(); ++i)
            if (const AnimatorState& state = m_Animator->State(int(i)); !state.name.empty()) // some layers have none
                m_LayerStates[i] = {AnimatorName(state.name).hash, m_Animator->StateTime(int(i))};
    }
    OPERATIONS(Disable)

    void Enabled() override {
        if (!m_Animator) Init();
        if (!m_Animator) return;
        Ref<EventSystem> events = EventSystem::Current();
        // Triggers are not stored, so a button that is still selected has to be highlighted anew.
        if (GetComponent<Button>() && events && events->Selected() == &Object()) m_Animator->SetTrigger("Highlighted");
        for (const Parameter& parameter : m_Parameters) m_Animator->SetFloat(parameter.name, parameter.value);
        // A layer whose hash is still 0, as on the first enabling, is left in the state it is in.
        for (size_t i = 0; i < m_LayerStates.size(); ++i)
            if (const LayerState& state = m_LayerStates[i]; state.name)
                m_Animator->Play(AnimatorName::FromHash(state.name), int(i), state.time);
    }

private:
    struct Parameter {
        std::string name;
        float value = 0;
    };
    struct LayerState {
        uint32_t name = 0; // its hash; 0 before anything was kept
        float time = 0;
    };

    void Init() {
        m_Animator = GetComponent<Animator>();
        if (!m_Animator) return;
        // The other kinds are all read and written as floats.
        for (const AnimatorParameter& parameter : m_Animator->Parameters())
            if (parameter.kind != AnimatorParameter::Kind::Trigger) m_Parameters.push_back({parameter.name});
        m_LayerStates.resize(size_t(m_Animator->LayerCount()));
    }

    Ref<Animator> m_Animator;
    std::vector<Parameter> m_Parameters;
    std::vector<LayerState> m_LayerStates;
};
COMPONENT(AnimatorKeeper)
