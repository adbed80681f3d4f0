/*
 * Place, size and opacity follow from the age alone, so enabling the object again restarts the
 * whole flight.
 */
#include "ui/hit_number.h"

#include "engine/random.h"
#include "engine/time.h"
#include "engine/ui/text.h"

namespace {
constexpr float kLife = 0.7f, kFade = 0.25f, kPop = 0.12f; // seconds
constexpr float kFall = 9;
}

void HitNumber::Enabled() {
    age_ = 0;
    from_ = Position();
    way = {Random(-1.5f, 1.5f), Random(4.5f, 6.f)}; // so that two hits can be told apart
}

void HitNumber::UpdateTxt() {
    label->text = txt;
    label->color = color;
    // Otherwise the old place, size and full alpha could show until the next update.
    Update();
}

void HitNumber::Update() {
    age_ += Time::Delta();
    if (age_ > kLife) {
        Object().SetActive(false);
        return;
    }
    // Thrown up at 4.5, it peaks after 0.5 seconds, 1.125 higher.
    SetPosition(from_ + Vec3(way * age_ - Vec2{0, kFall / 2 * age_ * age_}));
    const float pop = 1.6f - 0.6f * std::min(1.f, age_ / kPop);
    Object().SetLocalScale({size * pop, size * pop, 1});
    label->color.a = std::min(1.f, (kLife - age_) / kFade);
}
COMPONENT(HitNumber)
