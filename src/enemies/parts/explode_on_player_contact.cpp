#include "enemies/parts/explode_on_player_contact.h"

#include "combat/damage/kinds.h"
#include "combat/damageable_object_base.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "engine/physics/body.h"
#include "hero/platformer_character_2d.h"

bool ExplodeOnPlayerContact::Reaches(const PlatformerCharacter2D& hero) const {
    return (hero.playerCenter->Position() - Position()).Length() < explosionDistance;
}

// A hero who comes near arms the bomb, and nothing ends its countdown. Ice and a stun only hold that up.
void ExplodeOnPlayerContact::Update() {
    const DamageableObjectBase& bomb = *GetComponent<DamageableObjectBase>();
    const bool isHeld = bomb.isStunned || IsHeldByFrost(bomb);
    if (exploded || isHeld) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (!IsArmedBy(*hero)) continue;
        GoingToBlow = true;
        triggeringPlayer = hero; // of two, the second gets the kill
    }
    if (GoingToBlow) CountDown();
}

// A bomb that bounces is armed, however far away the hero is.
bool ExplodeOnPlayerContact::IsArmedBy(const PlatformerCharacter2D& hero) const {
    const bool isBouncing = anim && anim->HasState("Bounce") && anim->IsIn("Bounce");
    return isBouncing || Reaches(hero);
}

void ExplodeOnPlayerContact::CountDown() {
    if (timeToExplode > 0 && anim) anim->SetTrigger("Warning");
    timeToExplode -= EnemyDelta();
    if (timeToExplode <= 0) Explode();
}

// Hurts all heroes in reach, and kills the bomb itself, unless it goes off because it was killed.
void ExplodeOnPlayerContact::Explode() {
    exploded = true; // first, as its death would let it explode again: see OnDestroyCustom
    const Ref<DamageableObjectBase> bomb = GetComponent<DamageableObjectBase>();
    if (damage != 0) HurtHeroesInReach();
    if (bomb->isDead) return;
    bomb->SetLastDamageType({.source = DamageSource::Spider, .type = DamageType::NotSet});
    bomb->Kill({}, triggeringPlayer);
}

// The explosion pushes them in the direction in which the bomb has moved.
void ExplodeOnPlayerContact::HurtHeroesInReach() const {
    const DamageableObjectBase& bomb = *GetComponent<DamageableObjectBase>();
    const Ref<Body> body = GetComponent<Body>();
    const std::vector heroes = SessionData::FindInstance()->alivePlayers; // a copy: who dies leaves that list
    for (const Ref<PlatformerCharacter2D>& hero : heroes)
        if (Reaches(*hero)) hero->DamagePlayer(damage, body ? body->velocity : Vec2(), bomb.damageInfo);
}

void ExplodeOnPlayerContact::OnDestroyCustom() {
    if (!exploded && IsEnabled() && !IsHeldByFrost(*GetComponent<DamageableObjectBase>())) Explode();
}
COMPONENT(ExplodeOnPlayerContact)
