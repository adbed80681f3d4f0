#include "core/game_master.h"
#include "core/start/build_version.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/data/texts.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "presentation/sound/music_manager.h"
#include "ui/panels/main_menu.h"

namespace {
constexpr float kSecondsPerStill = 4;
constexpr float kStillZoom = 0.06f; // how much a still grows while it is shown
constexpr float kDeafAtFirst = 1;   // seconds
constexpr float kShortestShow = 15; // seconds
}

// Shows stills of the game until somebody presses a button. At a trade show they go round for ever.
class AttractMode : public Component {
public:
    using Stills = std::vector<Asset<Sprite>>;
    Stills videoEN, videoJA, videoKO, videoZHT; // the last three are the partner edition's, and may be empty
    Ref<Image> screen;
    Ref<SoundEventEmitter> music;
    FIELDS(videoEN, videoJA, videoKO, videoZHT, screen, music)

    void Enabled() override {
        timer_ = 0;
        music->Play();
        if (SoundInstance* tune = music->EventInstance())
            tune->volume = GameMaster::getExpSoundVolume(GameMaster::gm->musicManager->userMusicVolume);
    }

    void Update() override {
        timer_ += Time::UnscaledDelta();
        const bool isAtTradeShow = Build().isExpoBuild;
        const bool wereAllShown = timer_ / kSecondsPerStill >= float(StillsOfLanguage().size());
        const bool isOver = wereAllShown && !isAtTradeShow;
        if (!isOver) ShowStill();

        const bool isHearing = isAtTradeShow || timer_ > kDeafAtFirst;
        const bool isStopped = isHearing && Input::WasAnythingPressed();
        if (isStopped || (isOver && timer_ > kShortestShow)) GoToTitle();
    }

    void Disabled() override { music->Stop(true); }

private:
    void ShowStill() {
        const Stills& stills = StillsOfLanguage();
        const float progress = timer_ / kSecondsPerStill; // in stills
        screen->sprite = stills.at(size_t(progress) % stills.size());
        const float zoom = 1 + kStillZoom * std::fmod(progress, 1.f);
        screen->Object().SetLocalScale({zoom, zoom, 1});
    }

    void GoToTitle() {
        Object().SetActive(false);
        Menu().GoToMainMenu(/*disableCoop=*/true);
    }

    static const BuildVersion& Build() { return *GameData::FindInstance()->BuildVersion(); }

    const Stills& StillsOfLanguage() const {
        if (!Build().isVelmoroBuild) return videoEN;
        for (const auto& [code, stills] : {std::pair{"ko", &videoKO}, {"ja", &videoJA}, {"zh-CHT", &videoZHT}})
            if (Texts::Language().starts_with(code) && !stills->empty()) return *stills;
        return videoEN;
    }

    float timer_ = 0; // seconds
};
COMPONENT(AttractMode)

// Stands in for the attract mode on a platform that has none.
class AttractModeSwitch : public Component {
public:
    void Created() override { SetEnabled(false); }
};
COMPONENT(AttractModeSwitch)
