// Copies of the heroes for screens.
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/render/sprite_renderer.h"
#include "hero/figure/animated_rotation.h"
#include "hero/figure/player_sprite_replacer.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "presentation/lights/light_reciever.h"

namespace {
constexpr Vec3 kFarAway{-1000, 0};
constexpr float kPuppetScale = 0.85f;

// Lets a puppet look as bright as it is drawn, because no light of a room falls on it.
void FreeFromLight(const SceneObject& puppet) {
    for (const Ref<SpriteRenderer>& picture : puppet.GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        if (picture->MaterialName().starts_with("Sprites-Default-WithLighting"))
            picture->material = PrefabReference::GetInstance()->SpritesDefault;
    for (const Ref<LightReciever>& light : puppet.GetComponentsInChildren<LightReciever>(kInactiveToo))
        if (light) DestroyNow(Ref<SceneObject>(light->Object())); // one may have gone with the one before
}

bool IsForLooks(const Component& part) {
    return dynamic_cast<const SpriteRenderer*>(&part) || dynamic_cast<const Animator*>(&part);
}

// A puppet neither aims nor shoots.
void KeepOnlyLooks(const SceneObject& puppet) {
    for (const Ref<Component>& part : puppet.GetComponentsInChildren<Component>(kInactiveToo))
        if (part && !IsForLooks(*part)) DestroyNow(part);
}

// Puts a puppet where no camera of the game sees it.
void PutFarAway(SceneObject& puppet) {
    puppet.SetParent(SessionData::FindInstance()->Object());
    puppet.SetLocalRotation(Rotation(0));
    puppet.SetLocalPosition(kFarAway);
    puppet.SetLocalScale({kPuppetScale, kPuppetScale, kPuppetScale});
}

// Hides all of a puppet but its head, which shows its hair and wears nothing.
void ShowOnlyHead(const SceneObject& puppet, const SceneObject& head) {
    const std::vector<Ref<SpriteRenderer>> ofHead = head.GetComponentsInChildren<SpriteRenderer>(kInactiveToo);
    for (const Ref<SpriteRenderer>& picture : puppet.GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        if (!std::ranges::count(ofHead, picture)) picture->SetEnabled(false);
    for (const char* name : {"Hat", "HeadAdd"}) SetShown(puppet.FindChild(name), false);
    head.FindChild("Hair")->GetComponent<SpriteRenderer>()->SetEnabled(true);
}

// Lets a puppet stand at rest, with its hands as the gun needs them.
void PosePuppet(const SceneObject& puppet, int handHolding) {
    for (const Ref<Animator>& animator : puppet.GetComponentsInChildren<Animator>(kInactiveToo)) {
        animator->unscaledTime = true; // screens pause the game
        animator->Rebind();
        if (animator->HasParameter("HandHolding")) animator->SetInt("HandHolding", handHolding);
        if (animator->HasState("IdlePose")) {
            animator->SetBool("IdlePose", true);
            animator->CrossFade("IdlePose", 0);
        }
    }
}

// headScale alone says nothing about a friend's hero, nor about a head that isn't the player's own.
Vec3 SizeOfHead(const HeroLooks& hero) {
    const float size = hero.headAnimator ? hero.headAnimator->Object().Parent()->LocalScale().x : 1;
    return {size, size, size};
}

// Holds a puppet's head straight, and opens its eyes, which may be in the middle of a blink.
void StraightenHead(const SceneObject& puppet, const HeroLooks& hero) {
    const Ref<SceneObject> head = puppet.FindChild("Head");
    HeroLooks::ResetGivenTranform(head);
    head->SetLocalScale(SizeOfHead(hero));
    for (const char* name : {"Eye_01", "Eye_02", "Eyes"})
        if (const Ref<SceneObject> eye = head->FindChild(name)) HeroLooks::ResetGivenTranform(eye);
}

// Bends the head a little. It hangs on the upper body, which gets a fixed place for that.
void BendHead(const Ref<SceneObject>& upperBody, SceneObject& head) {
    HeroLooks::ResetGivenTranform(upperBody);
    upperBody->SetLocalPosition({0, -0.14f, 0});
    head.SetLocalPosition({-0.15f, 0.05f, 0});
    head.SetLocalRotation(Rotation(-19));
}

// Lets a puppet hold its gun a little below the horizontal.
void HoldGunLow(const SceneObject& puppet, const AnimatedRotation& herosArms) {
    constexpr float kLowReady = 0.62f; // part of the sweep from aiming up to aiming down
    Animator& body = *puppet.GetComponent<Animator>();
    for (int layer = 0; layer < body.LayerCount(); ++layer)
        if (body.HasState(herosArms.rotationStateName, layer)) body.Play(herosArms.rotationStateName, layer, kLowReady);
    body.Advance(0); // shows that moment of the sweep at once
}
}

// A puppet is copied from the hero as he stands there. So he first gets all that belongs to his figure, and loses what
// a fight has put on it. He keeps the fine pictures until the screen closes (PlayerSpriteReplacer).
void HeroLooks::PrepareForPuppet() {
    if (!hasBeenInitialized) Hero().Initialize();
    Hero().EndHitFlash();
    ReplaceSpritesDefault(); // for the quality of light
    GetComponent<PlayerSpriteReplacer>()->ReplaceSprites(PlayerSpriteReplacer::kFinePictures);
    HideTracesOfFight();
    PrepareGunsInHand();
}

void HeroLooks::HideTracesOfFight() {
    for (const Ref<SceneObject>& spark : torvexSparks) SetShown(spark, false);
    if (headAnimator && headAnimator->HasParameter("Stomp")) headAnimator->SetBool("Stomp", false);
}

// A gun gets its colours when it starts, which may be only in the next frame: too late for a puppet. After that the
// hero's items add theirs.
void HeroLooks::PrepareGunsInHand() {
    for (const Ref<Firearm>& gun : playerWeaponController->firearms)
        if (gun) gun->Start();
    if (inventory) inventory->RecalculateModifiers();
}

// Returns a copy of the hero's figure for a screen. It stands far outside every room.
Ref<SceneObject> HeroLooks::CreatePuppet() {
    PrepareForPuppet();
    const Ref<SceneObject> puppet = Instantiate(genderRootTransform, Position());
    FreeFromLight(*puppet);
    KeepOnlyLooks(*puppet);
    LetStandWithGun(*puppet);
    puppet->name = "PlayerPuppet";
    PutFarAway(*puppet);
    // The hero's fine pictures may still be loading, so the puppet looks for them itself.
    puppet->AddComponent<PlayerSpriteReplacer>()->ReplaceSprites(PlayerSpriteReplacer::kFinePictures);
    return puppet;
}

// Lets a puppet stand at rest and look straight ahead. It holds the gun that the hero has in hand, but lowered.
void HeroLooks::LetStandWithGun(const SceneObject& puppet) const {
    const std::vector<Ref<Firearm>>& guns = playerWeaponController->firearms;
    const bool hasGun = !guns.empty() && guns[0];
    constexpr int kEmptyHands = 0; // any gun has a higher number
    const int handHolding = hasGun ? guns[0]->handHolding : kEmptyHands;
    PosePuppet(puppet, handHolding);
    if (handHolding != kEmptyHands)
        HoldGunLow(puppet, *genderRootTransform->GetComponentInChildren<AnimatedRotation>(kInactiveToo));
    SetShown(puppet.FindChild("Sight"), false);
    puppet.FindChild("Head")->SetLocalRotation(Rotation(0));
}

// Started by a screen for a puppet that shall stand still: stops it when the frame ends, and sizes it for the screen.
Routine HeroLooks::MotionlessPuppet(Ref<SceneObject> puppet, bool facingLeft, float xyScale) {
    co_await EndOfFrame(); // its animators first put it into its pose
    if (!puppet) co_return;
    puppet->SetPosition(kFarAway);
    for (const Ref<Animator>& figure : puppet->GetComponentsInChildren<Animator>(kInactiveToo))
        figure->SetEnabled(false);
    puppet->SetLocalScale({facingLeft ? -xyScale : xyScale, xyScale, 1});
    puppet->FindChild("UpperBody")->SetLocalRotation(Rotation(0));
    StraightenHead(*puppet, *this);
}

// Hides all of a puppet except its head, which is held a little bent and looks left.
void HeroLooks::PuppetDecapitation(const Ref<SceneObject>& puppet) const {
    const Ref<SceneObject> head = puppet->FindChild("Head");
    ShowOnlyHead(*puppet, *head);
    puppet->GetComponent<Animator>()->SetEnabled(false); // which would pose it again
    puppet->SetLocalScale({-1, 1, 1});                   // figures are drawn looking right
    head->SetLocalScale(SizeOfHead(*this));
    BendHead(puppet->FindChild("UpperBody"), *head);
}

// Gives it back its usual size, upright.
void HeroLooks::ResetGivenTranform(const Ref<SceneObject>& givenTransform) {
    if (!givenTransform) return LogWarning("GivenTransform is null");
    givenTransform->SetLocalScale({1, 1, 1});
    givenTransform->SetLocalRotation(Rotation(0));
}
