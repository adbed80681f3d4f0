// The hero that is played on another device, and the marker by which friends find each other.
#include "hero/hero_online.h"

#include "common/current.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/time.h"
#include "hero/platformer_2d_user_control.h"
#include "world/level.h"

namespace {
constexpr float kAstray = 1.5f;             // units away from where he should be: something here is in his way
constexpr float kPutRight = 0.3f;           // of a shorter way, each time that his place comes
constexpr float kOffFloor = 1, kOffFor = 1; // units up or down, and seconds: he must be on the other side of a floor
constexpr float kGuessedFor = 0.25f;        // seconds in which he goes on as he did last, when nothing is heard of him
constexpr float kTravel = 8;                // units: a longer way is a journey, which nobody sees
constexpr float kCatchUp = 0.08f;           // seconds in which the figure makes up for two thirds of a jump
constexpr Vec2 kEdge{0.01f, 0.02f};         // of the screen, as parts of it
constexpr Vec2 kMarkerSize{2, 2};           // units
}

void HeroOnline::FindCoOpMarker() {
    coopMarker = Object().FindChild(playerIndex == 0 ? "Coop_Add_P1" : "Coop_Add_P2");
    if (coopMarker) coopMarkerP = coopMarker->FindChild("P__");
}

// The hero does what his keys say, and is led to where he is on the friend's device. When he has to jump there, his
// figure and its marker stay behind and glide after him.
void HeroOnline::ProcessRemotePosition() {
    const auto moveFigure = [&](Vec3 way) {
        for (const Ref<SceneObject>& part : {animParent, coopMarker})
            part->SetLocalPosition(part->LocalPosition() + way);
    };
    const Vec3 ahead = centerPointPosition - animParent->LocalPosition();
    if (ahead != Vec3()) moveFigure(ahead * (1 - std::exp(-Time::Delta() / kCatchUp)));
    if (isLocalPlayer || isDead) return;
    if (!hasReceivedRemotePositionInCurrentLevelYet) {
        thisRigidbody->velocity = {};
        return;
    }
    if (remotePositionUpdatedTime > kGuessedFor) { // else he would run on, and be put back again and again
        userControl->playerInput.Clear();
        userControl->playerInput.horizontalMovement = 0;
        return;
    }
    const bool hasCome = remotePositionUpdatedTime == 0;
    remotePositionUpdatedTime += Time::Delta();
    offFloorFor += Time::Delta();
    if (!hasCome) return;
    Vec2 way = remotePosition - Position();
    if (std::abs(way.y) <= kOffFloor) offFloorFor = 0;
    if (way.Length() > kAstray || offFloorFor > kOffFor) {
        offFloorFor = 0;
        if (isStomping && way.y > 0) StopStompPlayer(false, false); // one who is only ahead still lands
        SetPosition(remotePosition);
        if (way.Length() < kTravel) moveFigure(-way);
        thisRigidbody->velocity = remoteMovementVector;
        return;
    }
    if (isOnGround) way.y = 0; // he stands on what is here: a lift may be a little higher on the other device
    SetPosition(Position() + Vec3(way * kPutRight));
}

// The marker stays inside the room's panel and on the screen, where it shows the way to who has left the picture.
void HeroOnline::UpdateCoOpMarkerPosition() {
    if (!coopMarkerP) return;
    Vec2 place = coopMarker->Position();
    const std::shared_ptr<Level> room = CurrentRoom();
    if (const Ref<Collider> panel =
            room && room->comicBorderTransform ? room->comicBorderTransform->GetComponent<Collider>() : nullptr) {
        const Vec2 low = panel->Bounds().Min() + kMarkerSize / 2, high = panel->Bounds().Max() - kMarkerSize / 2;
        place = {std::clamp(place.x, low.x, high.x), std::clamp(place.y, low.y, high.y)};
    }
    if (const Ref<Camera> camera = Camera::Main()) {
        const Vec2 at = camera->WorldToViewport(place);
        const Vec2 seen{std::clamp(at.x, kEdge.x, 1 - kEdge.x), std::clamp(at.y, kEdge.y, 1 - kEdge.y)};
        if (seen != at) place = camera->ViewportToWorld(seen);
    }
    coopMarkerP->SetPosition(place);
    // The arrow only makes sense right above the hero.
    const bool isAbove = place == Vec2(coopMarker->Position());
    coopMarker->EachChild([&](SceneObject& part) {
        if (coopMarkerP != &part) part.SetActive(isAbove);
    });
}
COMPONENT(HeroOnline)
