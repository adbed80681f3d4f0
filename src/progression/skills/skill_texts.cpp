#include "progression/skills/skill_texts.h"

#include "common/texts.h"
#include "engine/log.h"
#include "hero/bonuses.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

namespace {
constexpr float kHealthOfNewHero = 100, kArmorOfNewHero = 8, kSafeSecondsALevel = 0.2f;
constexpr int kGrenadesOfNewHero = 3, kSlowestRegeneration = 4;

std::string Word(std::string_view key) {
    return LocalizedText(Join("PlayerParameter.", key));
}

// Returns the number in the skill's own sentence.
float Figure(const GameData::PlayerParameter& skill, Skill type, int level) {
    switch (type) {
    case Skill::HealthPoints: return kHealthOfNewHero + skill.percentIncreasePerUpgrade * float(level);
    case Skill::ArmorDurability: return kArmorOfNewHero + 2 * float(level);
    case Skill::ComboRegen: return float(kSlowestRegeneration - level);
    case Skill::TemporaryInvulnerability: return kSafeSecondsALevel * float(level);
    default: return float(level);
    }
}

// The rules for critical hits give the same for a level in every mode, although the hard mode's records promise more.
float GainPerLevel(const GameData::PlayerParameter& skill, Skill type) {
    const bool isSameInAllModes =
        type == Skill::CriticalChance || type == Skill::CriticalDamage || type == Skill::ComboCriticalChance;
    return (isSameInAllModes ? GameData::FindInstance()->defaultPlayerParameters.at(Index(type)) : skill)
        .percentIncreasePerUpgrade;
}

std::string EffectAt(const GameData::PlayerParameter& skill, Skill type, int level) {
    const float amount = GainPerLevel(skill, type) * float(level) + float(skill.startValue);
    switch (skill.typeOfSkillUpgrade) {
        using enum GameData::TypeOfSkillUpgrade;
    case Percent: return Join(amount, " %");
    case Numerical: return Join(Word("charges"), ": ", amount);
    case Enable: return Word(level > 0 ? "On" : "Off");
    case Level: return level > 0 ? Join(Word("ParameterLevel"), " ", level) : Word("Off");
    case JustNumber: return Join(level + (type == Skill::GrenadesCapacity ? kGrenadesOfNewHero : 0));
    case Size:
        return level < 1 ? Word("Off")
                         : LocalizedText(level == 1 ? "OptionsPanel.Crosshair.Small" : "OptionsPanel.Crosshair.Big");
    case Text: {
        std::string sentence = Word(skill.name + ".Value");
        CommonTools::ReplaceAll(sentence, "#V1", ShownNumber(std::round(10 * double(Figure(skill, type, level))) / 10));
        return sentence;
    }
    default: return "";
    }
}
}

SkillEffects DescribeEffects(const GameData::PlayerParameter& skill, Skill type) {
    return {EffectAt(skill, type, skill.value),
            skill.CheckMaxValue() ? Word("AlreadyMaximum") : EffectAt(skill, type, skill.value + 1)};
}
