// A hero's health belongs to the run; the rules of hits and death are the hero's own.
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "presentation/gore/create_debris_on_destroy.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;

// One hit ends a run against the clock, whatever the hero wears. Elsewhere the Devil's price may be higher than what is
// left without an item that gave health.
void LimitMaximum(SessionData::PlayerStats& health) {
    const bool isFragile = GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift;
    health.MaxHealth = isFragile ? 1 : std::max(1, health.MaxHealth);
}

bool ShowBar(const Hero& hero) {
    const bool hasHud = Hud() != nullptr;
    if (hasHud) GameMaster::gm->UpdatePlayerHealthBarValue(hero);
    return hasHud;
}

void TellPeer(const Hero& hero) {
    if (hero->isLocalPlayer) PlayerStateMessage::Send(hero);
}
}

float SessionData::GetHealthPercent(const Hero& hero) const {
    return std::min(100.f, float(hero->playerData.Health) / float(hero->playerData.MaxHealth) * 100);
}

int SessionData::GetMaxPlayerHP(const Hero& hero) const {
    return hero->playerData.MaxHealth;
}

int SessionData::GetActualPlayerHP(const Hero& hero) {
    return heroStats[StatsNames::ActualHealth] = hero->playerData.Health;
}

void SessionData::SetMaxHPInHeroStats() {
    heroStats[StatsNames::MaxHealth] = player->playerData.MaxHealth;
}

void SessionData::ModifyHP(const Hero& hero, int additionalHp) {
    PlayerStats& health = hero->playerData;
    const float percent = GetHealthPercent(hero);
    const bool hasMore = health.Health > health.MaxHealth; // than he can have by healing
    if (additionalHp == 0) {
        float factor = SkillFactor(Skill::HealthPoints);
        health.MaxHealth = Round(factor * 100 + ItemValue(hero, Modifier::BonusHealth)) + hero->additionalStackedMaxHP -
                           hero->additionalReducedMaxHP;
    }
    health.MaxHealth += additionalHp;
    LimitMaximum(health);
    if (additionalHp != 0 && !hasMore) health.Health = int(percent * float(health.MaxHealth) / 100);
    if (ShowBar(hero) && hero->comboSystem) TellPeer(hero);
}

void SessionData::ExtendMaxHp(const Hero& hero, int additionalHP) {
    hero->additionalStackedMaxHP += additionalHP;
    hero->playerData.MaxHealth += additionalHP;
    LimitMaximum(hero->playerData);
    ShowBar(hero);
    TellPeer(hero);
}

void SessionData::ReduceMaxHp(const Hero& hero, int reducedHP) {
    PlayerStats& health = hero->playerData;
    health.MaxHealth -= reducedHP;
    LimitMaximum(health);
    health.Health = std::min(health.Health, health.MaxHealth);
    hero->additionalReducedMaxHP += reducedHP;
    ShowBar(hero);
    TellPeer(hero);
}

void SessionData::AddHP(const Hero& hero, int hp, bool showHealAmount) {
    if (hero->isDead) return;
    PlayerStats& health = hero->playerData;
    // Whoever has just taken off what gave health has more than the maximum, and keeps it.
    health.Health = std::max(health.Health, std::min(health.Health + hp, health.MaxHealth));
    ShowBar(hero);
    TellPeer(hero);
    if (showHealAmount) hero->StartRoutine(hero->ShowPickupAmount(hp, false, false, Color{0, 1, 0, 1}, true, false));
}

void SessionData::ReduceHP(const Hero& hero, int hp) {
    if (hero->isDead) return;
    hero->LoseHealth(hp);
    if (TorvexMultiplayer::IsHost())
        hero->CheckIfIsDead({});
    else if (hero->isLocalPlayer)
        PlayerHealthMessage::Send(*hero); // the host says whether he is dead
    TellPeer(hero);
    if (Ref<CreateDebrisOnDestroy> debris = hero->GetComponent<CreateDebrisOnDestroy>()) debris->OnDamage();
}
