#include "ui/looks/custom_head_btn.h"

#include "common/parts/lifetimes.h"
#include "common/texts.h"
#include "common/types/damage_info.h"
#include "core/profile/game_data.h"
#include "engine/log.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/widgets/localized_text_label.h"

namespace {
bool HasBeatenMainBossOf(int comic) {
    const std::vector<int>& wins = GameData::FindInstance()->heroStats.winCount;
    for (size_t i = 0; i < wins.size(); ++i)
        if (wins[i] > 0 && DamageInfo::IsWorldMainBoss(comic, DamageSource(i))) return true;
    return false;
}

std::string TextWithNumber(const char* key, int number) {
    std::string text = LocalizedText(key);
    CommonTools::ReplaceAll(text, "[#V]", Join(number));
    return text;
}
}

// A preset is earned with a comic's main boss, with a long combo or with a completed mode. Some are free.
bool CustomHeadBtn::IsEarned() const {
    const GameData& data = *GameData::FindInstance();
    if (requiredComic >= 0) return HasBeatenMainBossOf(requiredComic);
    if (requiredCombo > 0) return data.heroStats.GetMaxComboAnyDifficulty() >= requiredCombo;
    return requiredGameMode < 0 || data.highestDifficultyCompleted >= requiredGameMode;
}

// Shows a lock on a preset that the player hasn't earned yet.
void CustomHeadBtn::CheckIfUnlocked() {
    isUnlocked = IsEarned();
    SetShown(lockedIcon, !isUnlocked);
}

// Returns what the player has to do for the preset.
std::string CustomHeadBtn::UnlockCondition() const {
    if (requiredComic >= 0) return TextWithNumber("MainMenu.CustomizeHero.UnlockConditions", requiredComic);
    if (requiredCombo > 0) return TextWithNumber("MainMenu.CustomizeHero.UnlockConditionsCombo", requiredCombo);
    switch (GameData::GameMode(requiredGameMode)) {
    case GameData::GameMode::Hard: return LocalizedText("Achievement.GameCompletedHard_Desc");
    case GameData::GameMode::Harder: return LocalizedText("Achievement.GameCompletedHarder_Desc");
    default: return LocalizedText("Achievement.GameCompleted_Desc");
    }
}

void CustomHeadBtn::OnClickChangeHead() {
    const int bodyNumber = headNumber; // a preset's head and body have the same number
    CustomizeHeroUI::Find()->CustomHeadBtnOnClickChangeHead(headNumber, bodyNumber, isFemale);
}

// In the gallery of heads: the body stays.
void CustomHeadBtn::OnClickPreviewChangeHead() {
    if (isUnlocked) CustomizeHeroUI::Find()->ChangeOnlyHead(headNumber);
}
COMPONENT(CustomHeadBtn)
