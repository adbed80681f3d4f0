#pragma once
#include "devtools/developer_panel.h"

// The developers' menu, with one button for each cheat. GameOptions opens it, in developer builds only.
class CheatsPanel : public DeveloperPanel {
public:
    Ref<SceneObject> buttons; // their parent
    FIELDS(buttons)

    void MakePlayerImmortal();
    void NextPage();
    void RevealMap();
    void AddInk();
    void AddSkillPoint();
    void AddHP();
    void KillPlayersButton() { KillPlayers(); }
    static void KillPlayers();
    void StartCoop(); // also ends it
    void SkipTutorial();
    void BenchmarkScene(int index);
    void IncreaseCombo();
    void KillEpilogueMiniBossesStats(); // opens the doors to the last boss
    void UnlockContent();
    void AutomateLoading();
    void ImmortalEnemies();
    void KillAllEnemies();
    void UpscaleWeapon();
    // These lead to another panel.
    void CheatItems();
    void CheatWeaponModifier();
    void CheatBossesPanel();
    void CheatEnemiesPanel();
    OPERATIONS(MakePlayerImmortal, NextPage, RevealMap, AddInk, AddSkillPoint, AddHP, KillPlayersButton, StartCoop,
               SkipTutorial, BenchmarkScene, IncreaseCombo, KillEpilogueMiniBossesStats, UnlockContent, AutomateLoading,
               ImmortalEnemies, KillAllEnemies, UpscaleWeapon, CheatItems, CheatWeaponModifier, CheatBossesPanel,
               CheatEnemiesPanel)

    void Enabled() override;
};
