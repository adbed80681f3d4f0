#pragma once
#include "engine/data/fields.h"

struct LayerMask;

// Layers decide which colliders interact. Their names, numbers (0 to 31) and interacting pairs are in
// content/layers.yaml.
namespace Layers {
int Find(std::string_view name); // throws for a name that content does not list
std::string_view NameOf(int layer);
bool Touch(int a, int b);
LayerMask TouchedBy(int layer);

// {"layers": {"Default": 0, "Player": 1}, "collide": [["Player", "Default"]]}
// Read from the content when the engine starts; without content there is only "Default", and all layers touch.
void Set(const Json& table);
void Reset();
}

// A set of layers, for queries. Content writes a list of names. Made from names it looks them up at once, so such a
// mask can't be a global constant.
struct LayerMask {
    uint32_t bits = 0;

    constexpr LayerMask() = default;
    constexpr explicit LayerMask(uint32_t bits_) : bits(bits_) {}
    LayerMask(std::initializer_list<std::string_view> names) {
        for (std::string_view name : names) bits |= 1u << Layers::Find(name);
    }
    static constexpr LayerMask Of(int layer) { return LayerMask(1u << layer); }
    constexpr bool Has(int layer) const { return bits >> layer & 1; }
    constexpr LayerMask operator|(LayerMask other) const { return LayerMask(bits | other.bits); }
    constexpr LayerMask operator&(LayerMask other) const { return LayerMask(bits & other.bits); }
    constexpr bool operator==(const LayerMask&) const = default;
};
constexpr LayerMask kWalls{1};       // layer 0: solid room geometry and nothing else
constexpr LayerMask kAllLayers{~0u}; // triggers too, as in every query

template <> struct values::Traits<LayerMask> {
    static ValueType Type();
    static void Write(LayerMask value, std::string& json) { json += std::to_string(value.bits); }
    static void Read(LayerMask& value, const Json& json, const ContentLinks*);
};
