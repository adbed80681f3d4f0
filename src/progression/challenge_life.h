#pragma once
#include "hero/platformer_character_2d.h"
#include "progression/challenge_component.h"

// The life of a challenge, with a function for each way in which it changes. A hero who takes one has a
// ChallengeComponent for it; heroes who have the same one share its count and win it together. Online the host decides
// for both devices, whoever has the challenge.
namespace ChallengeLife {
using Record = GameData::Challenge; // the profile's, which is unlocked while a hero who takes part has the challenge
using Hero = PlatformerCharacter2D;

Ref<Hero> OwnerOf(const Record& record); // none when nobody who takes part has the challenge
int CountOf(const Record& record);       // 0 without an owner
void Unlock(Record& record);             // if it was won before, that isn't forgotten

// A hero takes a challenge; the caller fills in the component. Online both devices call this.
void Open(Record& record, const Hero& hero);
template <class Kind = ChallengeComponent> Ref<Kind> Add(Record& record, Hero& hero) { // pays besides those he has
    const Ref<Kind> running = hero.Object().AddComponent<Kind>();
    running->chosenChallenge = &record;
    running->count = CountOf(record);
    return running;
}
template <class Kind = ChallengeComponent> Ref<Kind> Begin(Record& record, Hero& hero) {
    Open(record, hero);
    return Add<Kind>(record, hero);
}

// Adds to the challenges that count by this statistic. Of a combo, for example, only the highest value counts.
void Count(StatsNames stat, int value, bool onlyHighestCounts, const Ref<Hero>& hero);
void Win(Record& record, const Ref<Hero>& hero); // credited to whoever has it, if the hero hasn't
void Lose(ChallengeComponent& running);          // of Death's it costs ink and the hero's life

// Loses the hero's challenges of these types, if he has them.
void Break(const Hero& hero, std::initializer_list<GameData::ChallengeType> types);

void BreakByHit(Hero& hero); // those that forbid it, in every room
bool IsLostByHit(const Record& record);

// Without being lost, a challenge ends only for this hero:
void LoseByDeath(const Hero& hero); // Death's ends with him, and all others but those of lent weapons are lost
void Leave(const Hero& hero);       // he takes lent weapons along, with their challenges
void Return(const Hero& hero);      // he may have a lent weapon
void GiveLentGunAway(const Hero& hero);

// Gives the first hero what nobody has. Runs that an older version stored don't say who has a lent weapon.
void TakeUpLentWeapons();
}
