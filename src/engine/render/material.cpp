#include "engine/render/material.h"

#include "engine/data/bundle.h"
#include "engine/log.h"

#include <nlohmann/json.hpp>

namespace {
struct BuiltIn {
    const char* name;
    Shader shader;
};
constexpr BuiltIn kBuiltIn[] = {
    {"Sprites-Default", Shader::Unlit},
    {"Sprites-Default-WithLighting", Shader::TorvexLit},
    {"Sprites-Default-WithLighting-Enemies", Shader::TorvexLit},
    {"Sprites-Default-WithLighting-Players", Shader::TorvexLit},
    {"Sprites-Flash", Shader::Flash},
    {"Sprites-Additive", Shader::Additive},
    {"Distortion", Shader::Distortion},
};

// Materials and layers are never taken away, because whoever holds an Asset of one keeps its address.
std::vector<std::unique_ptr<Material>> materials;
std::vector<std::unique_ptr<SortingLayer>> layers;
bool materialsAreRead = false, layersAreRead = false;

template <class T> T* FindIn(const std::vector<std::unique_ptr<T>>& list, std::string_view name) {
    for (const auto& entry : list)
        if (entry->name == name) return entry.get();
    return nullptr;
}
template <class T> T& FindOrAdd(std::vector<std::unique_ptr<T>>& list, std::string_view name) {
    if (T* found = FindIn(list, name)) return *found;
    list.push_back(std::make_unique<T>());
    list.back()->name = name;
    return *list.back();
}

// Gives a material the shader, colour and numbers that its entry in content names. All else stays.
void ReadMaterial(const Json& entry, Material& material) {
    if (auto shader = entry.find("shader"); shader != entry.end()) FromJson(material.shader, *shader);
    if (auto color = entry.find("color"); color != entry.end()) FromJson(material.color, *color);
    if (auto floats = entry.find("floats"); floats != entry.end())
        for (const auto& [property, value] : floats->items()) material.SetFloat(property, value.get<float>());
}

// Content may add materials, and change those that always exist.
void ReadMaterials() {
    materialsAreRead = true;
    for (const BuiltIn& entry : kBuiltIn) FindOrAdd(materials, entry.name).shader = entry.shader;
    const std::optional<Json> content = Bundles::ReadJson("list", "materials");
    if (!content) return;
    for (const Json& entry : content->at("materials"))
        ReadMaterial(entry, FindOrAdd(materials, entry.at("name").get<std::string>()));
}

// Numbers the layers from the back to the front. "Default" is always 0, so those before it are below 0.
void ReadLayers() {
    layersAreRead = true;
    FindOrAdd(layers, "Default").id = 0;
    const std::optional<Json> content = Bundles::ReadJson("list", "layers");
    if (!content || !content->contains("sortingLayers")) return;
    const auto names = content->at("sortingLayers").get<std::vector<std::string>>();
    const auto standard = std::ranges::find(names, "Default");
    const bool isStandardListed = standard != names.end();
    int id = isStandardListed ? -int(standard - names.begin()) : 1; // of the first one
    for (const std::string& name : names) {
        FindOrAdd(layers, name).id = id;
        ++id;
    }
}

template <class T> T Get(const std::map<std::string, T, std::less<>>& values, std::string_view property, T none) {
    auto found = values.find(property);
    return found == values.end() ? none : found->second;
}
// Allocates nothing for a property that has been set before.
template <class T> void Set(std::map<std::string, T, std::less<>>& values, std::string_view property, const T& value) {
    auto found = values.find(property);
    if (found != values.end())
        found->second = value;
    else
        values.emplace(property, value);
}
}

// One that doesn't exist is added, so that this is logged only once.
const Material* Material::Find(std::string_view name) {
    if (!materialsAreRead) ReadMaterials();
    if (const Material* found = FindIn(materials, name)) return found;
    LogError("There is no material '", name, "'; what has it is drawn plainly.");
    return &FindOrAdd(materials, name);
}

const Material* Material::Copy(const Material& original) {
    materials.push_back(std::make_unique<Material>(original));
    materials.back()->name += "(Copy)";
    return materials.back().get();
}

void Material::SetFloat(std::string_view property, float value) const {
    Set(floats_, property, value);
}
float Material::GetFloat(std::string_view property) const {
    return Get(floats_, property, 0.f);
}
void Material::SetTexture(std::string_view property, const Ref<Texture>& value) const {
    Set(textures_, property, value);
}
Ref<Texture> Material::GetTexture(std::string_view property) const {
    return Get(textures_, property, Ref<Texture>());
}

// One that doesn't exist is added, so that this is logged only once.
const SortingLayer* SortingLayer::Find(std::string_view name) {
    if (!layersAreRead) ReadLayers();
    if (const SortingLayer* found = FindIn(layers, name)) return found;
    LogError("There is no sorting layer '", name, "'; what is on it is drawn with the default one.");
    return &FindOrAdd(layers, name);
}

void ForgetMaterials() {
    materialsAreRead = layersAreRead = false;
}
