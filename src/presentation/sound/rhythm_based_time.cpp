#include "presentation/sound/rhythm_based_time.h"

#include "combat/combo_system.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "core/time_manager.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/music_manager.h"
#include "world/world.h"

COMPONENT(RhythmBasedTime)

namespace {
// Milliseconds and beats a minute of the tunes in content/rhythm/, by page. A tune loops by itself. Each length here is
// one beat longer, so that the clock also leaps towards the one with which the tune begins anew.
constexpr std::pair<int, int> kLengthsAndTempos[] = {{160500, 120}, {130376, 133}, {178410, 151}, {178410, 151}};

constexpr float kEffectsBelowMusic = 0.35f; // on the volume sliders
constexpr int kComboOfColoredGrid = 5;
constexpr float kGridSquare = 2; // units
constexpr Color kGridColors[] = {{242 / 255.f, 87 / 255.f, 211 / 255.f, 1}, {27 / 255.f, 215 / 255.f, 160 / 255.f, 1}};

// Effects are fainter than the music by the same factor at every volume, so that the beat is heard through a fight.
// Without music they are as loud as in other modes.
float EffectsVolume(float musicSlider, float effectsSlider) {
    const float music = GameMaster::getExpSoundVolume(musicSlider);
    const float effects = GameMaster::getExpSoundVolume(effectsSlider);
    return music == 0 || effects == 0 ? effects : music * GameMaster::getExpSoundVolume(1 - kEffectsBelowMusic);
}
}

std::vector<int> RhythmBasedTime::SetBPM(int length, int bpm) {
    const double interval = 60000.0 / bpm;
    std::vector<int> beats(size_t(Round(float(length / interval))));
    for (size_t i = 0; i < beats.size(); ++i) beats[i] = Round(float(interval * double(i)));
    return beats;
}

void RhythmBasedTime::Start() {
    GameMaster::gm->rhythmBasedTime = *this;
    for (const auto& [length, bpm] : kLengthsAndTempos) beatsByPage_.push_back(SetBPM(length, bpm));
}

void RhythmBasedTime::Update() {
    const Ref<GameData> data = GameData::FindInstance();
    const bool isOn = data && data->gameMode == GameData::GameMode::RhythmBased && !CommonElementsLoader::isMainMenu;
    if (isOn != wasRhythmBased_) SwitchMode(isOn);
    if (!isOn) return;

    const MusicManager& music = *GameMaster::gm->musicManager;
    SoundEventEmitter::userSoundVolume =
        data->hasFocus ? EffectsVolume(music.userMusicVolume, GameOptions::FindInstance()->userSoundModifier) : 0;
    const Ref<SoundEventEmitter> emitter = music.GetActiveMusicEmitter();
    const int position = emitter->IsPlaying() ? emitter->EventInstance()->Position() : 0;
    const std::vector<int>& beats =
        beatsByPage_[std::min(size_t(World::FindInstance()->worldSubIndex), beatsByPage_.size() - 1)];

    const int sinceBeat = FollowBeats(position, beats);
    GameMaster::gm->timeManager->specialModeModifier = baseSpeed + beatExtraSpeed * beatProximity;
    ShowGrid(sinceBeat > 0);
}

void RhythmBasedTime::SwitchMode(bool isOn) {
    wasRhythmBased_ = isOn;
    currentBeat = 0;
    GameOptions::SetNoBloodMode(GameOptions::noBloodModeUserSetting); // the mode itself is without blood
    gridSprite->Object().SetActive(isOn);
    if (isOn) return;
    GameMaster::SetSoundVolume(GameOptions::FindInstance()->userSoundModifier);
    GameMaster::gm->timeManager->specialModeModifier = 1;
}

int RhythmBasedTime::FollowBeats(int position, const std::vector<int>& beats) {
    // A track that began anew may be some milliseconds in when it is first seen here.
    const int before = std::exchange(lastPosition_, position), half = beatLength / 2;
    if (position < before || position == 0 || currentBeat >= ssize(beats)) currentBeat = 0;
    while (position > beats[size_t(currentBeat)] + half && currentBeat + 1 < ssize(beats)) ++currentBeat;
    const int sinceBeat = position - beats[size_t(currentBeat)];
    const float away = float(sinceBeat) / float(half);
    beatProximity = std::max(0.f, 1 - away * away);
    return sinceBeat;
}

void RhythmBasedTime::ShowGrid(bool isPastBeat) const {
    const int phase = (currentBeat + !isPastBeat) % 2;
    gridSprite->Object().SetLocalPosition({kGridSquare * float(phase), 0, 0});
    const bool isInCombo = std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [](const auto& hero) {
        return hero->comboSystem->actualCombo >= kComboOfColoredGrid;
    });
    gridSprite->color = isInCombo
                            ? kGridColors[phase] * Color{gridIntensity, gridIntensity, gridIntensity, gridIntensity}
                            : Color{1, 1, 1, gridBaseIntensity};
}
