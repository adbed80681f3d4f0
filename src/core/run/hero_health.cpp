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
void KeepMaximumInRange(SessionData::PlayerStats& health) {
    const bool isFragile = GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift;
    health.MaxHealth = isFragile ? 1 : std::max(1, health.MaxHealth);
}

// Finds out how much health the hero has when nothing is missing: by skill, by what he wears, and by what he has won or
// given away in this run.
void ComputeMaximum(PlatformerCharacter2D& hero) {
    const float bySkill = 100 * SkillFactor(Skill::HealthPoints);
    const int bySkillAndItems = Round(bySkill + ItemValue(hero, Modifier::BonusHealth));
    hero.playerData.MaxHealth = bySkillAndItems + hero.additionalStackedMaxHP - hero.additionalReducedMaxHP;
    KeepMaximumInRange(hero.playerData);
}

// A hero can have more health than before, or less. His health changes with that, so that the same part is missing.
void ChangeMaximum(SessionData::PlayerStats& health, int change) {
    const float percent = float(health.Health) / float(health.MaxHealth) * 100;
    const bool hasMoreThanMaximum = health.Health > health.MaxHealth; // which he keeps
    health.MaxHealth += change;
    KeepMaximumInRange(health);
    if (!hasMoreThanMaximum) health.Health = int(percent * float(health.MaxHealth) / 100);
}

void ShowInHealthBar(const Hero& hero) {
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(hero);
}

// A friend's device learns a hero's health from the one on which he is played.
void TellOtherDevice(const Hero& hero) {
    if (hero->isLocalPlayer) PlayerStateMessage::Send(hero);
}

// Whoever plays offline is his own host. A client reports its own hero's health, and waits for the answer.
void LetHostDecideOnDeath(PlatformerCharacter2D& hero) {
    if (TorvexMultiplayer::IsHost())
        hero.CheckIfIsDead(DamageInfo()); // by no enemy
    else if (hero.isLocalPlayer)
        PlayerHealthMessage::Send(hero);
}

// A green number with a plus rises from the hero.
void ShowHealedAmount(const Hero& hero, int amount) {
    constexpr Color kGreen{0, 1, 0, 1};
    hero->StartRoutine(
        hero->ShowPickupAmount(amount, /*delayed=*/false, /*isGold=*/false, kGreen, /*sign=*/true, /*maxhp=*/false));
}
}

float SessionData::GetHealthPercent(const Hero& hero) const {
    return std::min(100.f, float(hero->playerData.Health) / float(hero->playerData.MaxHealth) * 100);
}

int SessionData::GetMaxPlayerHP(const Hero& hero) const {
    return hero->playerData.MaxHealth;
}

// Returns the hero's health, and notes it in the statistics.
int SessionData::GetActualPlayerHP(const Hero& hero) {
    heroStats[StatsNames::ActualHealth] = hero->playerData.Health;
    return hero->playerData.Health;
}

void SessionData::SetMaxHPInHeroStats() {
    heroStats[StatsNames::MaxHealth] = player->playerData.MaxHealth;
}

// Changes how much health the hero can have, by so many points, and his own health changes with it. Callers who don't
// know the difference pass 0. Then only the maximum changes, and is computed anew from all that gives health.
void SessionData::ModifyHP(const Hero& hero, int additionalHp) {
    const bool isChangeKnown = additionalHp != 0;
    if (isChangeKnown)
        ChangeMaximum(hero->playerData, additionalHp);
    else
        ComputeMaximum(*hero);
    ShowInHealthBar(hero);
    const bool isHeroReady = Hud() && hero->comboSystem; // which he has once he is initialized
    if (isHeroReady) TellOtherDevice(hero);
}

// From now on the hero can have more health. He has to be healed to get it.
void SessionData::ExtendMaxHp(const Hero& hero, int additionalHP) {
    hero->additionalStackedMaxHP += additionalHP;
    hero->playerData.MaxHealth += additionalHP;
    KeepMaximumInRange(hero->playerData);
    ShowInHealthBar(hero);
    TellOtherDevice(hero);
}

// The hero has given health away for the rest of the run.
void SessionData::ReduceMaxHp(const Hero& hero, int reducedHP) {
    PlayerStats& health = hero->playerData;
    health.MaxHealth -= reducedHP;
    KeepMaximumInRange(health);
    health.Health = std::min(health.Health, health.MaxHealth);
    hero->additionalReducedMaxHP += reducedHP;
    ShowInHealthBar(hero);
    TellOtherDevice(hero);
}

// Heals a hero, at most until nothing is missing. The number that rises from him is always the whole `hp`.
void SessionData::AddHP(const Hero& hero, int hp, bool showHealAmount) {
    if (hero->isDead) return;
    PlayerStats& health = hero->playerData;
    const int healedTo = std::min(health.Health + hp, health.MaxHealth);
    health.Health = std::max(health.Health, healedTo); // who has taken off what gave health has more, and keeps it
    ShowInHealthBar(hero);
    TellOtherDevice(hero);
    if (showHealAmount) ShowHealedAmount(hero, hp);
}

// Takes health from a hero, who may die of it.
void SessionData::ReduceHP(const Hero& hero, int hp) {
    if (hero->isDead) return;
    hero->LoseHealth(hp);
    LetHostDecideOnDeath(*hero);
    TellOtherDevice(hero);
    if (const Ref<CreateDebrisOnDestroy> debris = hero->GetComponent<CreateDebrisOnDestroy>())
        debris->OnDamage(); // he bleeds
}
