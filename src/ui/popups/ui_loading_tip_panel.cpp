#include "common/current.h"
#include "core/profile/game_data.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

namespace {
constexpr int kTipOrder[] = {10, 12, 11, 4, 9, 7, 1, 16, 2, 3, 5, 13, 14, 8, 17, 15, 6};

// How far the story is told when the player sees a book end for the first time, by book.
constexpr int kStoryAtFirstEnd[] = {2, 4, 7};
}

// Shows a numbered tip on a screen that loads. It leaves a page alone whose story the player has not read yet.
class UILoadingTipPanel : public Component {
public:
    Ref<SceneObject> graphicsRoot;
    Ref<Text> textTip, tipNumberText;
    std::vector<Asset<Sprite>> tipSprites; // by the tip's number, from 1
    Ref<Image> tipImage;
    bool playGamePanel = false, nextPage = false; // the screen that it lies on; with neither, the end of a book
    FIELDS(graphicsRoot, textTip, tipNumberText, tipSprites, tipImage, playGamePanel, nextPage)

    void Enabled() override {
        const bool isWelcome = IsWelcome();
        graphicsRoot->SetActive(isWelcome);
        if (isWelcome) ShowTip(TakeNextTip());
    }

private:
    bool IsWelcome() const {
        const World& world = *World::FindInstance();
        const GameData& data = *GameData::FindInstance();
        if (data.gameMode == GameData::GameMode::Hard || world.isTutorial) return false;
        const int story = int(data.lastStoryVariantIdx);
        if (playGamePanel) return story >= 0;
        if (nextPage) return true;
        return world.worldIndex < kEpilogue && story > kStoryAtFirstEnd[world.worldIndex];
    }

    // Returns the number of the tip after the one that was seen last. After the last tip comes the first one.
    static int TakeNextTip() {
        constexpr int kCount = std::size(kTipOrder);
        int& seen = GameData::FindInstance()->lastSeenTipIndex;
        seen = (seen % kCount + 1) % kCount;
        return kTipOrder[seen];
    }

    void ShowTip(int number) const {
        textTip->text = LocalizedText(Join("MainMenu.Desk.Tip", number));
        tipNumberText->text = Join(LocalizedText("MainMenu.Desk.TipTitle"), " #", number);
        tipImage->sprite = tipSprites.at(std::min(tipSprites.size(), size_t(number)) - 1);
    }
};
COMPONENT(UILoadingTipPanel)
