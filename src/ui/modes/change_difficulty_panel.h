#pragma once
#include "core/profile/game_data.h"
#include "engine/render/sprite.h"

class Button;
class Image;
class Text;

// The desk's list of game modes. Moving over a mode explains it; a click chooses it.
class ChangeDifficultyPanel : public Component {
public:
    Ref<Text> description;
    Ref<Image> logo;
    std::vector<Asset<Sprite>> imagesList;      // by mode
    std::vector<Ref<Button>> difficultyButtons; // likewise
    Ref<SceneObject> singleModeObjectGroup;     // tells which books are completed in a mode that plays one at a time
    std::vector<Ref<Image>> singleModeProgressIndicators;
    FIELDS(description, logo, imagesList, difficultyButtons, singleModeObjectGroup, singleModeProgressIndicators)
    OPERATIONS(ChangeDifficulty)

    void ChangeDifficulty(int index);
    void Close();
    static void SetCustomHeadAccordingToGameMode(); // and the gear: two modes have a hero of their own

    void Enabled() override;
    void Update() override;

private:
    void ApplyLocks() const;
    void ShowDifficultyInfo(int index);
    void Explain(GameData::GameMode mode) const;
    void ShowBook(int book, GameData::GameMode mode) const;
    void ShowMarks() const;
    void ExplainSelected();
    void MarkAllAsShown() const;

    int selectedDifficulty = 0;
};
