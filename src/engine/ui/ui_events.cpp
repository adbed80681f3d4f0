/*
 * Answers a widget event first with the calls bound in `entries`, then with the listeners added by
 * code.
 */
#include "engine/ui/ui_events.h"

COMPONENT(EventTrigger)

void EventTrigger::Add(UiEvent event, Component& owner, std::function<void()> listener) {
    listeners_.at(Index(event)).Add(owner, std::move(listener));
}

void EventTrigger::RemoveAll(UiEvent event) {
    listeners_.at(Index(event)).RemoveAll();
    std::erase_if(entries, [&](const Entry& entry) { return entry.event == event; });
}

void EventTrigger::Tell(UiEvent event) {
    // A copy, because a call may add or remove entries.
    for (const Entry& entry : std::vector(entries))
        if (entry.event == event) CallAll(entry.calls, *this);
    listeners_[Index(event)].Call();
}
