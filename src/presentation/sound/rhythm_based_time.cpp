#include "presentation/sound/rhythm_based_time.h"

#include "combat/combo_system.h"
#include "common/current.h"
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

constexpr float kEffectsSliderBelowMusic = 1 - 0.35f; // where it would be with that of the music at 1
constexpr int kComboOfColoredGrid = 5;
constexpr float kGridSquare = 2; // units
constexpr Color kGridColors[] = {{242 / 255.f, 87 / 255.f, 211 / 255.f, 1}, {27 / 255.f, 215 / 255.f, 160 / 255.f, 1}};

// In the rhythm game the effects are fainter than the music by a fixed factor, so that the beat is heard in a fight.
float EffectsVolumeBelowMusic(float musicSlider, float effectsSlider) {
    const float music = GameMaster::getExpSoundVolume(musicSlider);
    const float effects = GameMaster::getExpSoundVolume(effectsSlider);
    const bool isOneMuted = effects == 0 || music == 0;
    if (isOneMuted) return effects; // only then their own slider counts
    return music * GameMaster::getExpSoundVolume(kEffectsSliderBelowMusic);
}

void KeepEffectsBelowMusic(bool isHeard) {
    const float musicSlider = GameMaster::gm->musicManager->userMusicVolume;
    const float effectsSlider = GameOptions::FindInstance()->userSoundModifier;
    SoundEventEmitter::userSoundVolume = isHeard ? EffectsVolumeBelowMusic(musicSlider, effectsSlider) : 0;
}

bool IsAnyHeroInCombo() {
    return std::ranges::any_of(SessionData::FindInstance()->alivePlayers,
                               [](const auto& hero) { return hero->comboSystem->actualCombo >= kComboOfColoredGrid; });
}
}

// Returns when each beat of a track of this length sounds. All times are in milliseconds.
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

// While this mode is played, speed and grid go with the beat of the music, and the effects with its volume.
void RhythmBasedTime::Update() {
    const bool isOn = IsRhythmGame() && !CommonElementsLoader::isMainMenu;
    if (isOn != wasRhythmBased_) SwitchMode(isOn);
    if (!isOn) return;

    KeepEffectsBelowMusic(/*isHeard=*/GameData::FindInstance()->hasFocus); // a game in the background is silent
    FollowBeat(*GameMaster::gm->musicManager->GetActiveMusicEmitter());
}

// Sets the game's speed and the grid by where the music is now. The game is fastest on the beat.
void RhythmBasedTime::FollowBeat(const SoundEventEmitter& music) {
    const int position = music.IsPlaying() ? music.EventInstance()->Position() : 0;
    GoToBeatAt(position);
    const int sinceBeat = position - BeatsOfPage()[size_t(currentBeat)]; // below 0 while it is coming
    beatProximity = ProximityOf(sinceBeat);
    GameMaster::gm->timeManager->specialModeModifier = baseSpeed + beatExtraSpeed * beatProximity;
    const bool hasSounded = sinceBeat > 0;
    ShowGrid(hasSounded ? currentBeat + 1 : currentBeat);
}

// Searches on from the beat of the last frame, or from the first one when the track has begun anew.
void RhythmBasedTime::GoToBeatAt(int position) {
    const bool hasBegunAnew = position < lastPosition_ || position == 0;
    lastPosition_ = position;
    currentBeat = FindBeat(position, BeatsOfPage(), /*first=*/hasBegunAnew ? 0 : currentBeat);
}

const std::vector<int>& RhythmBasedTime::BeatsOfPage() const {
    const size_t page = size_t(World::FindInstance()->worldSubIndex);
    return beatsByPage_[std::min(page, beatsByPage_.size() - 1)];
}

// Called when a run in the rhythm game begins or ends.
void RhythmBasedTime::SwitchMode(bool isOn) {
    wasRhythmBased_ = isOn;
    currentBeat = 0;
    gridSprite->Object().SetActive(isOn);
    // The player's own choice stays, but has to be applied anew: whatever it is, this mode shows no blood.
    GameOptions::SetNoBloodMode(GameOptions::noBloodModeUserSetting);
    if (isOn) return;
    // The beat has changed these two in each frame.
    GameMaster::SetSoundVolume(GameOptions::FindInstance()->userSoundModifier);
    GameMaster::gm->timeManager->specialModeModifier = 1;
}

// Returns the beat that is coming or sounding at that position (milliseconds). The search begins with `first`.
int RhythmBasedTime::FindBeat(int position, const std::vector<int>& beats, int first) const {
    int beat = first < ssize(beats) ? first : 0; // the track before may have had more beats
    const int halfOfBeat = beatLength / 2;       // it counts for so long before and after its moment
    const auto isOver = [&] { return position > beats[size_t(beat)] + halfOfBeat; };
    while (isOver() && beat + 1 < ssize(beats)) ++beat;
    return beat;
}

// Returns 1 on the beat, and 0 from half a beat's length away on.
float RhythmBasedTime::ProximityOf(int sinceBeat) const {
    const float away = float(sinceBeat) / float(beatLength / 2);
    return std::max(0.f, 1 - away * away);
}

// The squares of the grid change places on each beat, and have colours during a combo.
void RhythmBasedTime::ShowGrid(int soundedBeats) const {
    const bool isShifted = soundedBeats % 2 == 0;
    gridSprite->Object().SetLocalPosition({isShifted ? kGridSquare : 0, 0, 0});
    const Color bright = kGridColors[isShifted ? 1 : 0];
    const Color dimmed = bright * Color{gridIntensity, gridIntensity, gridIntensity, gridIntensity};
    gridSprite->color = IsAnyHeroInCombo() ? dimmed : Color{1, 1, 1, gridBaseIntensity};
}
