#pragma once
#include "engine/objects/component.h"

// For screens that show the heroes' puppets in a FigureImage named "PlayerRender".
namespace PuppetView {
constexpr float kSingleView = 2.74f, kCoopView = 4.2f; // world units in half the picture's height

struct Pose {
    bool facesLeft = false, secondFacesOtherWay = false;
    float scale = 1;
    float viewOfTwo = kCoopView; // world units in half the picture's height
};
// Makes puppets of the heroes that stand still, and shows them on the screen. The caller destroys them.
std::vector<Ref<SceneObject>> ShowHeroes(const SceneObject& screen, const Pose& pose);

void Show(const SceneObject& screen, const std::vector<Ref<SceneObject>>& puppets, float coopView = kCoopView);
void Place(const SceneObject& screen, float size, Vec2 anchoredPosition);
void PlaceBeforeBook(const SceneObject& screen, const std::vector<Ref<SceneObject>>& puppets, bool isEpilogue);
void Shift(const Ref<SceneObject>& puppet, float toTheRight); // world units
void DestroyAll(std::vector<Ref<SceneObject>>& puppets);
}
