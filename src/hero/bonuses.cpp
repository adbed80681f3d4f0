/*
 * Reads item bonuses from a hero's inventory and skills from GameData, which must exist before a
 * skill or critical is asked for.
 */
#include "hero/bonuses.h"

#include "common/odds.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

float ItemValue(const PlatformerCharacter2D& hero, Modifier modifier) {
    // A hero without an inventory gets 0.
    return hero.inventory ? (*hero.inventory)[modifier] : 0;
}

float ItemValue(const Ref<PlatformerCharacter2D>& hero, Modifier modifier) {
    return hero ? ItemValue(*hero, modifier) : 0;
}

int SkillLevel(Skill skill) {
    return GameData::FindInstance()->GetPlayerParameter(skill).value;
}

float SkillFactor(Skill skill) {
    return GameData::FindInstance()->GetPlayerParameter(skill).GetModifier(0);
}

bool RollsCritical(const Ref<PlatformerCharacter2D>& hero, int morePercent) {
    // The percentages add up: 10 with 5 more rolls at 15.
    return Rolls(GameData::FindInstance()->CalculateBaseCriticalChance(hero) + morePercent);
}
