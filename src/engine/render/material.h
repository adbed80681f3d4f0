#pragma once
#include "engine/data/fields.h"
#include "engine/render/texture.h"

#include <map>

// How a picture's colours reach the screen.
//   Unlit       as they are
//   TorvexLit   as they are where the "_LightTexture" is 0.47 grey, or missing; less dims, more lifts dark colours
//   Flash       toward white, the more the higher "_ColorMultiply" is: 2 is nearly white
//   Additive    added to what is behind: light, sparks
//   Distortion  shows "_RenderTexture", pushed about by the red and green of "_DistortionTexture"
ENUM(Shader, Unlit, TorvexLit, Flash, Additive, Distortion)

// Drawing settings that several renderers share. A change affects everything drawn with the material, which is why the
// setters are const. Content lists materials in an entry of kind "list" named "materials": {"materials": [{"name":
// "Ghost", "shader": "Additive", "color": [1, 1, 1, 0.5], "floats": {"_Speed": 2}}]}. The white "Sprites-Flash" and
// those whose names begin with "Sprites-Default" always exist.
class Material {
public:
    static constexpr const char* kKind = "material";
    std::string name;
    mutable Shader shader = Shader::Unlit;
    mutable Color color;          // tints everything drawn with it
    mutable Ref<Texture> texture; // in place of the picture's own

    static const Material* Find(std::string_view name);
    static const Material* Copy(const Material& original); // its own colours and numbers, the same name and "(Copy)"

    void SetFloat(std::string_view property, float value) const;
    float GetFloat(std::string_view property) const; // 0 when it was never set
    void SetTexture(std::string_view property, const Ref<Texture>& value) const;
    Ref<Texture> GetTexture(std::string_view property) const;

private:
    mutable std::map<std::string, float, std::less<>> floats_;
    mutable std::map<std::string, Ref<Texture>, std::less<>> textures_;
};

// Layers of the drawing order, from the back to the front, named in content: {"sortingLayers": ["Default", ...]}.
class SortingLayer {
public:
    static constexpr const char* kKind = "sortingLayer";
    std::string name;
    int id = 0; // place in the order; 0 is the default one

    static const SortingLayer* Find(std::string_view name);
};

// For the renderer: clears the materials, because the next start may load other content.
void ForgetMaterials();
