#pragma once
#include "engine/data/parse_record.h"
#include "engine/objects/component.h"

#include <nlohmann/json.hpp>

// A component as a record: the fields of its class and of its bases. It needs no object.
template <std::derived_from<Component> T> std::string ToJson(const T& component) {
    std::string json;
    component.Class().Fields().Write(&component, json);
    return json;
}
template <std::derived_from<Component> T> void FromJson(T& component, const Json& json) {
    component.Class().Fields().Read(&component, json, nullptr);
}
template <std::derived_from<Component> T> void FromJson(T& component, std::string_view text) {
    FromJson(component, ParseRecord(text));
}
