#include "ui/looks/custom_head_btn.h"

#include "common/parts/lifetimes.h"
#include "common/texts.h"
#include "common/types/damage_info.h"
#include "core/profile/game_data.h"
#include "engine/log.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/widgets/localized_text_label.h"

bool CustomHeadBtn::IsEarned() const {
    const GameData& data = *GameData::FindInstance();
    if (requiredComic >= 0) {
        for (size_t i = 0; i < data.heroStats.winCount.size(); ++i)
            if (data.heroStats.winCount[i] > 0 && DamageInfo::IsWorldMainBoss(requiredComic, DamageSource(i)))
                return true;
        return false;
    }
    if (requiredCombo > 0) return data.heroStats.GetMaxComboAnyDifficulty() >= requiredCombo;
    return requiredGameMode < 0 || data.highestDifficultyCompleted >= requiredGameMode;
}

void CustomHeadBtn::CheckIfUnlocked() {
    isUnlocked = IsEarned();
    SetShown(lockedIcon, !isUnlocked);
}

std::string CustomHeadBtn::UnlockCondition() const {
    const auto withNumber = [](const char* key, int number) {
        std::string text = LocalizedText(key);
        CommonTools::ReplaceAll(text, "[#V]", Join(number));
        return text;
    };
    if (requiredComic >= 0) return withNumber("MainMenu.CustomizeHero.UnlockConditions", requiredComic);
    if (requiredCombo > 0) return withNumber("MainMenu.CustomizeHero.UnlockConditionsCombo", requiredCombo);
    switch (GameData::GameMode(requiredGameMode)) {
    case GameData::GameMode::Hard: return LocalizedText("Achievement.GameCompletedHard_Desc");
    case GameData::GameMode::Harder: return LocalizedText("Achievement.GameCompletedHarder_Desc");
    default: return LocalizedText("Achievement.GameCompleted_Desc");
    }
}

void CustomHeadBtn::OnClickChangeHead() {
    CustomizeHeroUI::Find()->CustomHeadBtnOnClickChangeHead(headNumber, headNumber, isFemale);
}

void CustomHeadBtn::OnClickPreviewChangeHead() {
    if (isUnlocked) CustomizeHeroUI::Find()->ChangeOnlyHead(headNumber);
}
COMPONENT(CustomHeadBtn)
