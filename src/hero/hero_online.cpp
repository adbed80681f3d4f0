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
constexpr float kAstray = 1.5f;           // units away from where he should be: something here is in his way
constexpr float kPutRight = 0.3f;         // of a shorter way, each time that his place comes
constexpr float kOtherFloor = 1;          // units up or down: he may be on the other side of a floor
constexpr float kFloorTime = 1;           // seconds of that, after which he must be
constexpr float kGuessTime = 0.25f;       // seconds in which he goes on as he did last, when nothing is heard of him
constexpr float kJourney = 8;             // units: nobody sees the figure travel so far
constexpr float kGlideTime = 0.08f;       // seconds in which the figure makes up for two thirds of a jump
constexpr Vec2 kScreenEdge{0.01f, 0.02f}; // as parts of the screen
constexpr Vec2 kMarkerSize{2, 2};         // units

Vec2 KeepBetween(Vec2 low, Vec2 high, Vec2 place) {
    return {std::clamp(place.x, low.x, high.x), std::clamp(place.y, low.y, high.y)};
}

// Returns the nearest place inside the panel of the comic in which the room is drawn.
Vec2 KeepInPanel(Vec2 marker) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || !room->comicBorderTransform) return marker;
    const Ref<Collider> panel = room->comicBorderTransform->GetComponent<Collider>();
    if (!panel) return marker;
    return KeepBetween(panel->Bounds().Min() + kMarkerSize / 2, panel->Bounds().Max() - kMarkerSize / 2, marker);
}

Vec2 KeepOnScreen(Vec2 marker) {
    const Ref<Camera> camera = Camera::Main();
    if (!camera) return marker;
    const Vec2 onScreen = camera->WorldToViewport(marker); // from 0 to 1
    const Vec2 kept = KeepBetween(kScreenEdge, Vec2(1, 1) - kScreenEdge, onScreen);
    return kept == onScreen ? marker : Vec2(camera->ViewportToWorld(kept));
}
}

void HeroOnline::FindCoOpMarker() {
    coopMarker = Object().FindChild(playerIndex == 0 ? "Coop_Add_P1" : "Coop_Add_P2");
    if (coopMarker) coopMarkerP = coopMarker->FindChild("P__");
}

// Called in each frame for every hero. One whom a friend plays is led to where he is on the friend's device.
void HeroOnline::ProcessRemotePosition() {
    LetFigureCatchUp(); // with a hero who was put elsewhere at once
    const bool isFriend = !isLocalPlayer && !isDead;
    if (isFriend) FollowFriend();
}

// A friend's presses move his hero here, too. That leads him to nearly the same places as on the friend's device, and
// each position that comes from there puts him right.
void HeroOnline::FollowFriend() {
    if (!hasReceivedRemotePositionInCurrentLevelYet) {
        thisRigidbody->velocity = {}; // he waits where he came in
        return;
    }
    const bool isOutOfTouch = remotePositionUpdatedTime > kGuessTime; // since his last position came
    if (isOutOfTouch)
        ReleaseKeys();
    else
        KeepUpWithFriend();
}

// Follows the last position once, in the frame in which it has come.
void HeroOnline::KeepUpWithFriend() {
    const bool hasNewPosition = remotePositionUpdatedTime == 0; // as the message sets it; from here on time passes
    remotePositionUpdatedTime += Time::Delta();
    timeSinceSameFloor += Time::Delta();
    if (hasNewPosition) FollowRemotePosition();
}

// Nothing is heard of the friend. With his last keys held, his hero would run on, and be put back again and again.
void HeroOnline::ReleaseKeys() {
    userControl->playerInput.Clear();
    userControl->playerInput.horizontalMovement = 0;
}

// Brings the hero to the position that has just come: a part of the way if it is near, and at once if it is far, or if
// he has been on another floor for too long.
void HeroOnline::FollowRemotePosition() {
    Vec2 way = remotePosition - Position();
    if (std::abs(way.y) <= kOtherFloor) timeSinceSameFloor = 0;
    const bool isOnOtherFloor = timeSinceSameFloor > kFloorTime;
    if (way.Length() > kAstray || isOnOtherFloor) {
        JumpToRemotePosition();
        return;
    }
    if (isOnGround) way.y = 0; // he stands on what is here: a lift may be a little higher on the other device
    SetPosition(Position() + Vec3(way * kPutRight));
}

// Puts a friend's hero at once where he is on the friend's device. His figure stays behind and glides after him, so
// that nobody sees the jump.
void HeroOnline::JumpToRemotePosition() {
    const Vec2 way = remotePosition - Position();
    timeSinceSameFloor = 0;
    const bool hasStompedTooFar = isStomping && way.y > 0; // he is higher on the friend's device
    if (hasStompedTooFar) StopStompPlayer(kWithoutShake, kWithoutShockwave);
    SetPosition(remotePosition);
    const bool mayGlide = way.Length() < kJourney;
    if (mayGlide) MoveFigure(-way); // back to where it was; LetFigureCatchUp leads it to him
    thisRigidbody->velocity = remoteMovementVector;
}

void HeroOnline::LetFigureCatchUp() {
    const Vec3 wayToHero = centerPointPosition - animParent->LocalPosition();
    if (wayToHero != Vec3()) MoveFigure(wayToHero * (1 - std::exp(-Time::Delta() / kGlideTime)));
}

// Moves what is seen of the hero, but not the hero.
void HeroOnline::MoveFigure(Vec3 way) {
    for (const Ref<SceneObject>& part : {animParent, coopMarker}) part->SetLocalPosition(part->LocalPosition() + way);
}

// The marker hangs above the hero: his number (`coopMarkerP`), with an arrow and a glow. When he leaves the picture,
// the number stays at its edge and shows the way to him.
void HeroOnline::UpdateCoOpMarkerPosition() {
    if (!coopMarkerP) return;
    const Vec2 aboveHero = coopMarker->Position();
    const Vec2 inPicture = KeepOnScreen(KeepInPanel(aboveHero)); // the same place if it is in there already
    coopMarkerP->SetPosition(inPicture);
    const bool isHeroInPicture = inPicture == aboveHero;
    ShowArrowAndGlow(isHeroInPicture); // at the edge the arrow would point at nobody
}

void HeroOnline::ShowArrowAndGlow(bool areShown) {
    coopMarker->EachChild([&](SceneObject& part) {
        const bool isNumber = coopMarkerP == &part;
        if (!isNumber) part.SetActive(areShown);
    });
}
COMPONENT(HeroOnline)
