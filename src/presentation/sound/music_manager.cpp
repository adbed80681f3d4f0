#include "presentation/sound/music_manager.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/random.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "ui/ui_root.h"
#include "world/world.h"

#include <optional>
#include <sstream>

COMPONENT(MusicManager)

namespace {
constexpr float kMenuMusicGain = 1.4f, kComboMusicGain = 1.19f;
constexpr int kComboOfWildestTrack = 30;
constexpr int kComboOfFullSwell = 4; // the calm track is three times as loud from here on
constexpr float kSwellMemory = 2;    // seconds
constexpr size_t kRhythmTracks = 4;  // their entry in allClips

// Reads [days.]hours:minutes[:seconds[.fraction]], or a bare number of days, as seconds.
std::optional<double> ReadTimeSpan(std::string line) {
    std::ranges::replace(line, ',', '.');
    std::istringstream text(line);
    int days = 0, hours = 0, minutes = 0;
    double seconds = 0;
    const auto skips = [&](char sign) { return !text.eof() && text.peek() == sign && text.ignore(); };
    text >> days;
    if (skips('.'))
        text >> hours;
    else if (!text.eof() && text.peek() == ':')
        hours = std::exchange(days, 0);
    if (skips(':'))
        text >> minutes;
    else if (line.find('.') != std::string::npos)
        return {};
    if (skips(':')) text >> seconds;
    if (char rest; text.fail() || text >> rest || hours > 23 || minutes > 59 || seconds >= 60) return {};
    return (days * 24.0 + hours) * 3600 + minutes * 60 + seconds;
}

void ReadMarkers(const std::string& text, std::vector<double>& markers) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);)
        if (const std::optional<double> seconds = ReadTimeSpan(line)) markers.push_back(*seconds);
}

int EntryPointOf(const MusicManager::ClipInfo& clip) {
    return Round(float(clip.GetRandomEntryPoint() * 1000));
}

bool ForbidsCrossFade(const MusicManager::ClipInfo& clip, double seconds) {
    const std::vector<double>& zones = clip.crossFadeExclusionZones;
    for (size_t i = 0; i + 1 < zones.size(); i += 2)
        if (zones[i] < seconds && seconds < zones[i + 1]) return true;
    return false;
}

bool IsPlayingTrack(SoundEventEmitter& emitter, const MusicManager::ClipInfo& clip) {
    return emitter.IsPlaying() && emitter.EventDescription() == clip.eventDescription;
}

// Music also changes during a pause, in which an ordinary stop acts only once.
void StopTrack(SoundEventEmitter& emitter) {
    if (emitter.IsPlaying()) emitter.Stop(true);
}

void SetTrackVolume(const SoundEventEmitter& emitter, float volume) {
    if (emitter.IsPlaying()) emitter.EventInstance()->volume = volume;
}

bool IsRhythmGame() {
    return GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
}

int ComboForMusic() {
    int combo = 0;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        combo = hero->hasCompletedGame ? kComboOfWildestTrack : std::max(combo, hero->comboSystem->actualCombo);
    return combo;
}
}

double MusicManager::ClipInfo::GetRandomEntryPoint() const {
    return entryMarkers.empty() ? 0 : RandomOf(entryMarkers);
}

void MusicManager::ClipInfo::ProcessMarkersText() {
    ReadMarkers(entryMarkersText, entryMarkers);
    ReadMarkers(exitMarkersText, exitMarkers);
    ReadMarkers(crossFadeExclusionZonesText, crossFadeExclusionZones);
}

int MusicManager::IntensityOf(int combo, int bestCombo) {
    return combo >= kComboOfWildestTrack ? 2 : combo >= std::clamp(bestCombo, 25, 50) / 5 ? 1 : 0;
}

void MusicManager::Created() {
    const std::vector<Ref<SoundEventEmitter>> emitters = GetComponents<SoundEventEmitter>();
    general = emitters.at(0);
    boss = emitters.at(1);
    fadingOut = emitters.at(2);
}

void MusicManager::Start() {
    const auto prepare = [](std::vector<ClipInfo>& clips) {
        for (ClipInfo& clip : clips) {
            clip.ProcessMarkersText();
            clip.eventDescription = SoundEvent::Find(clip.Event);
        }
    };
    for (ListListClipInfo& book : allClips)
        for (ListClipInfo& set : book.list) prepare(set.list);
    for (std::vector<ClipInfo>* clips : {&bossFightClips, &mainBossFightClips, &menuClips}) prepare(*clips);
}

void MusicManager::Update() {
    if (IsForTrailers() && !IsRhythmGame()) userMusicVolume = 0; // a trailer gets its music later
    if (menuStatus == MenuStatus::Active)
        PlayMenuMusic();
    else if (bossFightStatus != BossFightStatus::None && !IsRhythmGame())
        PlayBossMusic();
    else
        PlayGeneralMusic();
    if (bossFightStatus == BossFightStatus::None) StopTrack(*boss);
}

void MusicManager::Reset() {
    bossFightStatus = BossFightStatus::None;
    recentCombo = 0;
    StopTrack(*boss);
}

Ref<SoundEventEmitter> MusicManager::GetActiveMusicEmitter() const {
    return !general->IsPlaying() && boss->IsPlaying() ? boss : general;
}

bool MusicManager::ScheduleStop(SoundEventEmitter& emitter, SoundEventEmitter* second, ClipInfo* clip) {
    if (!clip) return false;
    if (!emitter.IsPlaying() && !(second && second->IsPlaying())) return clip->isScheduledToStop = false;
    if (clip->isScheduledToStop) return true;
    if (clip->exitMarkers.empty()) return false;
    StopTrack(emitter);
    if (second) StopTrack(*second);
    return true;
}

void MusicManager::PlayMenuMusic() {
    const Ref<Component> demo = UIRoot::Get()->FindPanel("AttractMode");
    if (demo && demo->Object().IsActive()) {
        wasAttractModeActive = true;
        return StopTrack(*general);
    }
    const SoundEvent* track = menuClips.at(0).eventDescription;
    if (std::exchange(wasAttractModeActive, false) || general->EventDescription() != track) {
        StopTrack(*general);
        general->SetEventDescription(track);
        general->Play();
    }
    SetTrackVolume(*general, Volume() * kMenuMusicGain);
    StopTrack(*fadingOut);
    PlayClip = 0;
}

void MusicManager::PlayBossMusic() {
    if (ScheduleStop(*general, fadingOut.Get(), currentlyPlayedClipInfo)) return;
    StopTrack(*general);
    StopTrack(*fadingOut);
    const World& world = *World::FindInstance();
    if (world.worldIndex < ssize(bossFightClips)) {
        const bool isFinal = world.currentLevel && world.currentLevel->chosenBoss == DamageSource::W04FinalBoss;
        const bool isMain = world.worldSubIndex >= kMainBossPage || isFinal;
        ClipInfo& clip = (isMain ? mainBossFightClips : bossFightClips).at(size_t(world.worldIndex));
        if (!IsPlayingTrack(*boss, clip)) Begin(*boss, clip, EntryPointOf(clip));
    }
    if (bossFightStatus == BossFightStatus::Stage3) bossFightStatus = BossFightStatus::None;
    SetTrackVolume(*boss, Volume());
}

void MusicManager::PlayGeneralMusic() {
    const World& world = *World::FindInstance();
    if (ScheduleStop(*boss, nullptr, currentlyPlayedClipInfo) || !world.currentLevel) return;
    const Level& room = *world.currentLevel;
    const bool isSketch = room.isSecretLevel || room.isStoryLevel || isMrScrivo || room.isSketchActive;
    std::vector<ListClipInfo>& sets =
        allClips.at(world.worldIndex < ssize(allClips) ? size_t(world.worldIndex) : 0).list;
    const bool isByPage = IsRhythmGame() && !CommonElementsLoader::isMainMenu;
    std::vector<ClipInfo>& clips =
        isByPage ? allClips.at(kRhythmTracks).list.at(0).list : sets.at(size_t(isSketch) % sets.size()).list;

    if (PlayClip != -1 && PlayClip < ssize(clips)) {
        playedClip = std::exchange(PlayClip, -1);
        Begin(*general, clips[size_t(playedClip)], EntryPointOf(clips[size_t(playedClip)]));
        StopTrack(*fadingOut);
    }
    fadeOutTimer -= Time::UnscaledDelta();

    const int combo = ComboForMusic();
    const int intensity = isSketch ? 0 : IntensityOf(combo, GameData::FindInstance()->heroStats[StatsNames::MaxCombo]);
    // The page number is past the last track while the heroes leave a book's last page.
    const int index = std::min(isByPage ? world.worldSubIndex : intensity, int(clips.size()) - 1);
    ClipInfo& wanted = clips.at(size_t(index));
    if (!IsPlayingTrack(*general, wanted) && fadeOutTimer < 0 && !delaySoundtrackChange) ChangeTrack(wanted, index);
    RememberCombo(combo);
    SetGeneralVolume(combo);
}

void MusicManager::ChangeTrack(ClipInfo& clip, int index) {
    const bool isCrossFade = general->IsPlaying();
    const int position = isCrossFade ? general->EventInstance()->Position() : 0;
    if (!CurrentRoom()->isSecretLevel && ForbidsCrossFade(clip, position / 1000.0)) return;
    if (isCrossFade) {
        StopTrack(*fadingOut);
        std::swap(general, fadingOut);
        fadeOutInitialVolume = fadingOut->EventInstance()->volume;
        fadeOutTimer = fadeOutTime;
    }
    Begin(*general, clip, 0);
    if (isCrossFade && !IsRhythmGame()) general->EventInstance()->JoinIn(*fadingOut->EventInstance());
    playedClip = index;
}

void MusicManager::RememberCombo(int combo) {
    if (combo >= recentCombo) {
        recentCombo = std::min(combo, kComboOfFullSwell);
        recentComboTime = 0;
    } else if ((recentComboTime += Time::UnscaledDelta()) >= kSwellMemory) {
        recentCombo = 0;
    }
}

void MusicManager::SetGeneralVolume(int combo) {
    const float swell = std::max(float(combo) / kComboOfFullSwell,
                                 float(recentCombo) / kComboOfFullSwell - recentComboTime / kSwellMemory);
    const float gain = IsRhythmGame() ? 1 : playedClip != 0 ? kComboMusicGain : 1 + 2 * std::clamp(swell, 0.f, 1.f);
    if (fadeOutTimer <= 0) {
        StopTrack(*fadingOut);
        return SetTrackVolume(*general, Volume() * gain);
    }
    const float left = fadeOutTimer / fadeOutTime;
    SetTrackVolume(*fadingOut, left * fadeOutInitialVolume);
    SetTrackVolume(*general, (1 - left) * Volume() * gain);
}

// Starts a track at that moment. A moment beyond the end of a shorter track counts from its beginning again. It is
// silent until the caller sets its volume, in the same frame.
void MusicManager::Begin(SoundEventEmitter& emitter, ClipInfo& clip, int milliseconds) {
    StopTrack(emitter);
    emitter.SetEventDescription(clip.eventDescription);
    emitter.Play();
    SetTrackVolume(emitter, 0);
    currentlyPlayedClipInfo = &clip;
    if (emitter.IsPlaying() && !clip.eventDescription->lengths.empty())
        emitter.EventInstance()->SetPosition(milliseconds % Round(clip.eventDescription->lengths[0] * 1000));
}

float MusicManager::Volume() const {
    return GameMaster::getExpSoundVolume(userMusicVolume) * globalMusicVolume;
}
