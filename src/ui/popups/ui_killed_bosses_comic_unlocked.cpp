#include "ui/popups/ui_killed_bosses_comic_unlocked.h"

#include "common/current.h"
#include "common/types/damage_info.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/start/common_elements_loader.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/text.h"
#include "ui/cutscene_tools.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/portrait.h"
#include "world/world.h"

COMPONENT(UIKilledBossesComicUnlocked)

namespace {
bool IsAboveDesk() {
    return UIRoot::Get()->DeskPanel()->Object().IsActive();
}

// The player has asked for a locked comic. The first one, which is always open, lies on top now instead.
void PutFirstComicOnTop() {
    DeskPanel& desk = *UIRoot::Get()->DeskPanel();
    desk.SetComicToFirst();
    desk.ShowChosenMode();
}

// Shows who the boss is, or a lock if `portrait` is empty.
void ShowOrLock(const SceneObject& panel, const Ref<SceneObject>& portrait) {
    const bool isKnown = bool(portrait);
    panel.FindChild("Locked")->SetActive(!isKnown);
    panel.FindChild("Boss")->SetActive(isKnown);
    panel.FindChild("Name")->SetActive(isKnown);
    if (!isKnown) return;
    panel.FindChild("Boss")->GetComponent<FigureImage>()->figures = {portrait};
    panel.FindChild("Name")->GetComponentInChildren<Text>()->text = Portrait::NameOf(*portrait);
}
}

// Shows which main bosses of a book are beaten: on the desk, where the player has asked for a locked book, or in a run,
// when one of them has just been beaten for the first time.
void UIKilledBossesComicUnlocked::Enabled() {
    Cutscene::HidePrompts();
    if (IsAboveDesk())
        OpenOnDesk();
    else
        OpenAfterWin();
    for (int slot = 0; slot < ssize(bossImagesList); ++slot) ShowBoss(slot);
    infoText->localizedKey = InfoKey();
    infoText->UpdateText();
}

void UIKilledBossesComicUnlocked::OpenOnDesk() {
    Menu().ShowHowToGoBack(*this, [this] { OnSubmit(); });
    GetComponent<ReadingTime>()->SetEnabled(false); // the player has asked for this page, and may close it at once
}

// Play waits until the player has read the page.
void UIKilledBossesComicUnlocked::OpenAfterWin() {
    GameMaster::gm->Pause(Object());
    GameplayTools::InGameUI(false);
    Cutscene::OfferToContinue(*this, [this] { OnSubmit(); });
    GetComponent<ReadingTime>()->SetEnabled(true);
}

// Shows one of the book's main bosses, or a lock until he is beaten. If the heroes have just beaten him for the first
// time, he comes in with a show.
void UIKilledBossesComicUnlocked::ShowBoss(int slot) const {
    const DamageSource boss = DamageInfo::GetMainBossDamageSource(world + 1, slot + 1); // which counts both from 1
    const bool wasEverBeaten = GameData::FindInstance()->heroStats.WinsOver(boss) > 0;
    const Ref<SceneObject> portrait = wasEverBeaten ? Portrait::Find(boss, world) : nullptr;
    const SceneObject& panel = *bossImagesList[size_t(slot)];
    ShowOrLock(panel, portrait);
    const auto numberThroughAllBooks = world * ssize(bossImagesList) + slot;
    const bool wasJustBeaten = killedBoss == numberThroughAllBooks;
    if (portrait && wasJustBeaten) panel.GetComponent<Animator>()->SetTrigger("Show");
}

// Returns which text stands below the bosses. On the desk it tells what the player has to do for the locked book.
const char* UIKilledBossesComicUnlocked::InfoKey() const {
    const bool isOnDesk = CommonElementsLoader::isMainMenu;
    if (!isOnDesk) return "ComicUnlocked.Info";
    const GameData& data = *GameData::FindInstance();
    const bool mustBeatShownBosses = !data.HasCompletedComicBook(world);
    if (mustBeatShownBosses || !data.IsSingleComicMode()) return "ComicUnlocked.InfoPrevious";
    return "ComicUnlocked.CrossoverInfo"; // in another mode he must also beat a main boss of the locked book itself
}

// Any of the usual buttons closes the page, once it could be read.
void UIKilledBossesComicUnlocked::Update() {
    if (ReadingTime::IsRunning()) return;
    if (MainMenu::WasCancelPressed() || GameMaster::GetButtonDown("Submit") || DeveloperTools::automateLoading)
        OnSubmit();
}

// Called when the player leaves the page, with any button.
void UIKilledBossesComicUnlocked::OnSubmit() {
    if (IsAboveDesk()) {
        PutFirstComicOnTop();
    } else {
        Cutscene::HidePrompts();
        Hud()->endWorldCutscene->SetActive(true); // the end of the book, after a win
    }
    Object().SetActive(false);
}

void UIKilledBossesComicUnlocked::GoBackToEpilogue() {
    GameplayTools::RestartGameCutScene(kEpilogue, /*cleanSession=*/false);
}
