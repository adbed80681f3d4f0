#include "engine/physics/layers.h"

#include "engine/data/bundle.h"

#include <nlohmann/json.hpp>

namespace {
constexpr int kCount = 32;
std::array<std::string, kCount> names;
std::array<uint32_t, kCount> layersTouched; // by layer: the layers that it touches

int Number(std::string_view name) {
    auto found = name.empty() ? names.end() : std::find(names.begin(), names.end(), name);
    return found == names.end() ? -1 : int(found - names.begin());
}
}

int Layers::Find(std::string_view name) {
    int layer = Number(name);
    if (layer < 0) throw GameError("there is no layer named \"" + std::string(name) + "\"");
    return layer;
}
std::string_view Layers::NameOf(int layer) {
    return names.at(size_t(layer));
}
bool Layers::Touch(int a, int b) {
    return layersTouched[size_t(a) % kCount] >> b & 1;
}

LayerMask Layers::TouchedBy(int layer) {
    return LayerMask(layersTouched[size_t(layer) % kCount]);
}

// Takes the layers' names and numbers from a table, and the pairs that touch each other: all others don't.
void Layers::Set(const Json& table) {
    names = {};
    layersTouched = {};
    for (const auto& [name, number] : table.at("layers").items()) names.at(number.get<size_t>()) = name;
    for (const Json& pair : table.at("collide")) {
        int a = Find(pair.at(0).get<std::string>()), b = Find(pair.at(1).get<std::string>());
        layersTouched[size_t(a)] |= 1u << b;
        layersTouched[size_t(b)] |= 1u << a;
    }
}

// Without a table in content there is one layer, and all touch each other.
void Layers::Reset() {
    names = {"Default"};
    layersTouched.fill(~0u);
    if (auto table = Bundles::ReadJson("list", "layers")) Set(*table);
}

ValueType values::Traits<LayerMask>::Type() {
    ValueType type = Describe<LayerMask>(ValueType::Kind::List, "LayerMask", true);
    type.element = &TypeOf<std::string>();
    return type;
}

// Content lists the names of the layers. A record has them as one number.
void values::Traits<LayerMask>::Read(LayerMask& value, const Json& json, const ContentLinks*) {
    if (json.is_number_unsigned()) {
        value = LayerMask(json.get<uint32_t>());
        return;
    }
    if (!json.is_array()) ThrowExpected("a list of layer names", json);
    LayerMask mask;
    for (const Json& name : json) mask = mask | LayerMask::Of(Layers::Find(name.get<std::string>()));
    value = mask;
}
