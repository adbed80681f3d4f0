#pragma once
#include "engine/objects/component.h"

class LocalizedTextLabel;

// Shows which main bosses of a comic book are beaten: all three open the next one. It comes after a first win, and on
// the desk for a locked book. Set `world` and `killedBoss`, then activate it.
class UIKilledBossesComicUnlocked : public Component {
public:
    std::vector<Ref<SceneObject>> bossImagesList; // a panel for each main boss
    Ref<LocalizedTextLabel> infoText;
    int world = 0;       // the book, from 0
    int killedBoss = -1; // the main boss that has just died for the first time, counted through all books
    FIELDS(bossImagesList, infoText)
    NEEDS("bossImagesList children: Boss Locked Name", "bossImagesList parameters: Show")

    void OnSubmit();
    void GoBackToEpilogue();
    OPERATIONS(OnSubmit, GoBackToEpilogue)

    void Enabled() override;
    void Update() override;
    void Disabled() override { killedBoss = -1; }

private:
    void OpenOnDesk();
    void OpenAfterWin();
    void ShowBoss(int slot) const;
    const char* InfoKey() const;
};
