#include "combat/player_weapon_controller.h"

#include "combat/firearm.h"
#include "core/game_options.h"
#include "engine/input/input.h"
#include "engine/time.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kCameraAhead = 10;
}

void PlayerWeaponController::LevelStart() {
    SetEnabled(World::IsInRoom());
}

void PlayerWeaponController::SwapWeapon() {
    if (firearmsInBackpack.empty()) return;
    for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(false);
    std::swap(firearms, firearmsInBackpack);
    for (const Ref<Firearm>& gun : firearms) gun->Object().SetActive(true);
}

void PlayerWeaponController::Update() {
    const Ref<PlatformerCharacter2D> hero = GetComponent<PlatformerCharacter2D>();
    crosshair = hero->crosshair;
    if (crosshair && cameraPoint) {
        const Vec2 way = crosshair->Position() - hero->playerCenter->Position();
        cameraPoint->SetLocalPosition(way.Unit() * kCameraAhead);
    }
    const bool firesByItself =
        hero->usesPad && crosshair && crosshair->autoFireFire && GameOptions::FindInstance()->autoFireEnabled;
    const bool isFighting = hero->isInControl && (hero->controller->IsHeld("Fire1") || firesByItself);
    timeSinceWasInCombat = isFighting ? 0 : timeSinceWasInCombat + Time::Delta();
    timeSinceWasShooting += Time::Delta();
    timeSinceLastMeleeAttack += Time::Delta();
}

COMPONENT(PlayerWeaponController)
