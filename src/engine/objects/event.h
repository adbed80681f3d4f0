#pragma once
#include "engine/objects/component.h"

// Logs what is thrown inside `call`, with the component's path, and goes on.
void Guard(Component* component, const char* step, const std::function<void()>& call);

// An event that components can listen to. A listener is removed when its owner is destroyed.
template <class... Arguments> class Event {
public:
    using Listener = std::function<void(Arguments...)>;

    void Add(Component& owner, Listener listener) {
        listeners_.push_back({Ref<Component>(owner), std::move(listener)});
    }
    void RemoveAll() { listeners_.clear(); }
    void Remove(const Component& owner) {
        std::erase_if(listeners_, [&](const auto& entry) { return entry.first == &owner; });
    }
    bool HasListeners() const { return !listeners_.empty(); }

    // Listeners may add and remove listeners: the list as it was at the start is called.
    void Call(Arguments... arguments) {
        std::erase_if(listeners_, [](const auto& entry) { return !entry.first; });
        for (auto& [owner, listener] : std::vector(listeners_))
            if (owner) Guard(owner.Get(), "an event", [&] { listener(arguments...); });
    }

private:
    std::vector<std::pair<Ref<Component>, Listener>> listeners_;
};
