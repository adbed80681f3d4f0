#include "progression/skills/skill_texts.h"

#include "common/texts.h"
#include "engine/log.h"
#include "hero/bonuses.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

namespace {
constexpr float kHealthOfNewHero = 100, kArmorOfNewHero = 8, kArmorALevel = 2, kSafeSecondsALevel = 0.2f;
constexpr int kGrenadesOfNewHero = 3, kSlowestRegeneration = 4;

std::string Word(std::string_view key) {
    return LocalizedText(Join("PlayerParameter.", key));
}

// Some skills are described by a sentence with a number. Returns that number, as it is at the level: what the hero then
// has in all, not what the skill adds.
float NumberInSentence(const GameData::PlayerParameter& skill, Skill type, int level) {
    switch (type) {
    case Skill::HealthPoints: return kHealthOfNewHero + skill.percentIncreasePerUpgrade * float(level);
    case Skill::ArmorDurability: return kArmorOfNewHero + kArmorALevel * float(level);
    case Skill::ComboRegen: return float(kSlowestRegeneration - level);
    case Skill::TemporaryInvulnerability: return kSafeSecondsALevel * float(level);
    default: return float(level);
    }
}

// The rules for critical hits give the same for a level in every mode, although the hard mode's records promise more.
float GainPerLevel(const GameData::PlayerParameter& skill, Skill type) {
    const bool isSameInAllModes =
        type == Skill::CriticalChance || type == Skill::CriticalDamage || type == Skill::ComboCriticalChance;
    if (!isSameInAllModes) return skill.percentIncreasePerUpgrade;
    return GameData::FindInstance()->defaultPlayerParameters.at(Index(type)).percentIncreasePerUpgrade;
}

// The skill's own sentence has a place for the number, which is shown with one decimal at most.
std::string SentenceAt(const GameData::PlayerParameter& skill, Skill type, int level) {
    std::string sentence = Word(skill.name + ".Value");
    const double number = std::round(10 * double(NumberInSentence(skill, type, level))) / 10;
    CommonTools::ReplaceAll(sentence, "#V1", ShownNumber(number));
    return sentence;
}

std::string SizeAt(int level) {
    return LocalizedText(level == 1 ? "OptionsPanel.Crosshair.Small" : "OptionsPanel.Crosshair.Big");
}

// Returns how many grenades the hero can then carry in all. Of other skills the level itself is shown.
int PlainNumberAt(Skill type, int level) {
    return type == Skill::GrenadesCapacity ? kGrenadesOfNewHero + level : level;
}

float AmountAt(const GameData::PlayerParameter& skill, Skill type, int level) {
    return GainPerLevel(skill, type) * float(level) + float(skill.startValue);
}

// Says what the skill does at a level. Its record tells in which form: as an amount, as a level, or in words.
std::string EffectAt(const GameData::PlayerParameter& skill, Skill type, int level) {
    const bool isOn = level > 0;
    switch (skill.typeOfSkillUpgrade) {
        using enum GameData::TypeOfSkillUpgrade;
    case Percent: return Join(AmountAt(skill, type, level), " %");
    case Numerical: return Join(Word("charges"), ": ", AmountAt(skill, type, level));
    case JustNumber: return Join(PlainNumberAt(type, level));
    case Enable: return Word(isOn ? "On" : "Off");
    case Level: return isOn ? Join(Word("ParameterLevel"), " ", level) : Word("Off");
    case Size: return isOn ? SizeAt(level) : Word("Off");
    case Text: return SentenceAt(skill, type, level);
    default: return "";
    }
}
}

SkillEffects DescribeEffects(const GameData::PlayerParameter& skill, Skill type) {
    return {EffectAt(skill, type, skill.value),
            skill.CheckMaxValue() ? Word("AlreadyMaximum") : EffectAt(skill, type, skill.value + 1)};
}
