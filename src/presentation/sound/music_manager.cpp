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

#include <charconv>
#include <optional>
#include <regex>
#include <sstream>

COMPONENT(MusicManager)

namespace {
constexpr float kMenuMusicGain = 1.4f, kComboMusicGain = 1.19f;
constexpr int kComboOfWildestTrack = 30;
constexpr float kSwell = 2;          // by so many times its usual volume the calm track grows louder with the combo
constexpr int kComboOfFullSwell = 4; // from here on it grows no more
constexpr float kSwellMemory = 2;    // seconds after a combo in which it is back to its usual volume
constexpr size_t kRhythmTracks = 4;  // their entry in allClips
constexpr size_t kInkTracks = 0, kPencilTracks = 1; // in each entry
constexpr int kCalmTrack = 0;
constexpr int kNoTrack = -1;

// Returns 0 for an empty text.
double NumberIn(const std::string& digits) {
    double number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

// Reads [days.]hours:minutes[:seconds[.fraction]], or a bare number of days, as seconds.
std::optional<double> ReadTimeSpan(std::string line) {
    static const std::regex kTime(R"(\s*(?:(\d+)\.)?(\d+):(\d+)(?::(\d+\.?\d*))?\s*)"), kDays(R"(\s*(\d+)\s*)");
    constexpr double kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;
    std::ranges::replace(line, ',', '.');
    std::smatch found;
    if (std::regex_match(line, found, kDays)) return NumberIn(found[1]) * kDay;
    if (!std::regex_match(line, found, kTime)) return {};
    const double days = NumberIn(found[1]), hours = NumberIn(found[2]);
    const double minutes = NumberIn(found[3]), seconds = NumberIn(found[4]);
    if (hours > 23 || minutes > 59 || seconds >= 60) return {};
    return days * kDay + hours * kHour + minutes * kMinute + seconds;
}

// Reads a time from each line, and skips what is none.
void ReadMarkers(const std::string& text, std::vector<double>& markers) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);)
        if (const std::optional<double> seconds = ReadTimeSpan(line)) markers.push_back(*seconds);
}

int EntryPointOf(const MusicManager::ClipInfo& clip) {
    return Round(float(clip.GetRandomEntryPoint() * 1000));
}

// A track lists zones in which a cross-fade would sound wrong: the beginning and the end of each, in turn.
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

void PlayFromBeginning(SoundEventEmitter& emitter, const SoundEvent* track) {
    StopTrack(emitter);
    emitter.SetEventDescription(track);
    emitter.Play();
}

void SetTrackVolume(const SoundEventEmitter& emitter, float volume) {
    if (emitter.IsPlaying()) emitter.EventInstance()->volume = volume;
}

bool IsDemoRunning() {
    const Ref<Component> demo = UIRoot::Get()->FindPanel("AttractMode");
    return demo && demo->Object().IsActive();
}

// In the rhythm game each page has a track of its own, whatever the combo.
bool HasTrackForEachPage() {
    return IsRhythmGame() && !CommonElementsLoader::isMainMenu;
}

// Returns the longest combo that a hero has now. Who has completed the game always hears the wildest track.
int ComboForMusic() {
    int longest = 0;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero->hasCompletedGame) return kComboOfWildestTrack;
        longest = std::max(longest, hero->comboSystem->actualCombo);
    }
    return longest;
}

// Secret rooms and those of the story have the music of pencil, whatever they are drawn in.
bool SoundsLikePencil(const Level& room) {
    return room.isSecretLevel || room.isStoryLevel || room.isSketchActive;
}

// Returns which of the tracks that `ChooseTracks` returns has to play now.
int TrackFor(int combo, bool isInPencil) {
    if (HasTrackForEachPage()) return World::FindInstance()->worldSubIndex;
    if (isInPencil) return kCalmTrack;
    return MusicManager::IntensityOf(combo, GameData::FindInstance()->heroStats[StatsNames::MaxCombo]);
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

// The wild track begins at a fifth of the player's longest combo, but never below 5 or above 10.
int MusicManager::IntensityOf(int combo, int bestCombo) {
    constexpr int kWildTrack = 1, kWildestTrack = 2;
    if (combo >= kComboOfWildestTrack) return kWildestTrack;
    const int comboOfWildTrack = std::clamp(bestCombo, 25, 50) / 5;
    return combo >= comboOfWildTrack ? kWildTrack : kCalmTrack;
}

// The object has an emitter for the book's music, one for the bosses' and one for the track that fades out.
void MusicManager::Created() {
    const std::vector<Ref<SoundEventEmitter>> emitters = GetComponents<SoundEventEmitter>();
    general = emitters.at(0);
    boss = emitters.at(1);
    fadingOut = emitters.at(2);
}

// Finds each track's sound, and reads the times in it.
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
    PlayMusicOfMoment();
    const bool isFightOver = bossFightStatus == BossFightStatus::None; // which has just been noted if the boss has died
    if (isFightOver) StopTrack(*boss);
}

// The title's music, a boss's or the book's: one of them plays. The rhythm game has none for bosses.
void MusicManager::PlayMusicOfMoment() {
    const bool isBossFight = bossFightStatus != BossFightStatus::None && !IsRhythmGame();
    if (menuStatus == MenuStatus::Active)
        PlayMenuMusic();
    else if (isBossFight)
        PlayBossMusic();
    else
        PlayGeneralMusic();
}

// Called as a run ends: its boss and combos are no longer heard.
void MusicManager::Reset() {
    bossFightStatus = BossFightStatus::None;
    recentCombo = 0;
    StopTrack(*boss);
}

Ref<SoundEventEmitter> MusicManager::GetActiveMusicEmitter() const {
    return !general->IsPlaying() && boss->IsPlaying() ? boss : general;
}

// Called when other music shall begin. A track with exit markers is stopped first: this returns true then, and the
// other music begins a frame later.
bool MusicManager::ScheduleStop(SoundEventEmitter& emitter, SoundEventEmitter* second, const ClipInfo* clip) {
    const bool isPlaying = emitter.IsPlaying() || (second && second->IsPlaying());
    const bool endsFirst = isPlaying && clip && !clip->exitMarkers.empty();
    if (endsFirst) {
        StopTrack(emitter);
        if (second) StopTrack(*second);
    }
    return endsFirst;
}

// Called in each frame on the title. Its music is silent while the demo runs there, and begins anew after it.
void MusicManager::PlayMenuMusic() {
    const bool isDemoRunning = IsDemoRunning();
    const bool hasDemoJustEnded = wasAttractModeActive && !isDemoRunning;
    wasAttractModeActive = isDemoRunning; // for the next frame
    if (isDemoRunning) return StopTrack(*general);

    const SoundEvent* track = menuClips.at(0).eventDescription;
    const bool hasToBegin = hasDemoJustEnded || general->EventDescription() != track;
    if (hasToBegin) PlayFromBeginning(*general, track);
    SetTrackVolume(*general, Volume() * kMenuMusicGain);
    StopTrack(*fadingOut);
    BeginNextRunWith(kCalmTrack);
}

// Ends the room's music and plays the boss's. When he has died, his fight is over for the music, too.
void MusicManager::PlayBossMusic() {
    const bool isRoomMusicEnding = ScheduleStop(*general, fadingOut.Get(), currentlyPlayedClipInfo);
    if (isRoomMusicEnding) return; // the boss's begins in the next frame
    StopTrack(*general);
    StopTrack(*fadingOut);
    PlayBossTrack();
    const bool hasBossDied = bossFightStatus == BossFightStatus::Stage3;
    if (hasBossDied) bossFightStatus = BossFightStatus::None; // on which `Update` stops his music
}

void MusicManager::PlayBossTrack() {
    ClipInfo* track = ChooseBossTrack();
    if (track && !IsPlayingTrack(*boss, *track)) BeginSilently(*boss, *track, EntryPointOf(*track));
    SetTrackVolume(*boss, Volume());
}

// Returns null in a book without such music. The very last boss of the story is a main boss on any page.
MusicManager::ClipInfo* MusicManager::ChooseBossTrack() {
    const World& world = *World::FindInstance();
    if (world.worldIndex >= ssize(bossFightClips)) return nullptr;
    const bool isLastBoss = world.currentLevel && world.currentLevel->chosenBoss == DamageSource::W04FinalBoss;
    const bool isMainBoss = world.worldSubIndex >= kMainBossPage || isLastBoss;
    std::vector<ClipInfo>& byBook = isMainBoss ? mainBossFightClips : bossFightClips;
    return &byBook.at(size_t(world.worldIndex));
}

// Plays the book's music: the wilder the combo, the wilder the track.
void MusicManager::PlayGeneralMusic() {
    const bool isBossMusicEnding = ScheduleStop(*boss, nullptr, currentlyPlayedClipInfo);
    if (isBossMusicEnding || !CurrentRoom()) return;
    const int combo = ComboForMusic();
    RememberCombo(combo);
    fadeOutTimer -= Time::UnscaledDelta();
    PlayTrackFor(combo);
    SetGeneralVolume(combo); // last, because a track begins without a sound
}

// Goes over to the track that suits room and combo.
void MusicManager::PlayTrackFor(int combo) {
    const bool isNarratorSpeaking = isMrScrivo;
    const bool isInPencil = isNarratorSpeaking || SoundsLikePencil(*CurrentRoom());
    std::vector<ClipInfo>& tracks = ChooseTracks(isInPencil);
    BeginTrackOfRun(tracks);
    ChangeTrackIfNeeded(tracks, TrackFor(combo, isInPencil));
}

// The title asks for the track with which the next run begins (`PlayClip`). That needs no cross-fade.
void MusicManager::BeginTrackOfRun(std::vector<ClipInfo>& tracks) {
    const bool isAskedFor = PlayClip != kNoTrack && PlayClip < ssize(tracks);
    if (!isAskedFor) return;
    ClipInfo& track = tracks.at(size_t(PlayClip));
    BeginSilently(*general, track, EntryPointOf(track));
    StopTrack(*fadingOut);
    playedClip = PlayClip;
    PlayClip = kNoTrack;
}

// Changes to that track, unless it plays. During a cross-fade, and while the present track is to be kept, it waits.
void MusicManager::ChangeTrackIfNeeded(std::vector<ClipInfo>& tracks, int index) {
    // The page number is past the last track while the heroes leave a book's last page.
    const int existing = std::min(index, int(tracks.size()) - 1);
    ClipInfo& wanted = tracks.at(size_t(existing));
    if (IsPlayingTrack(*general, wanted)) return;
    const bool isCrossFading = fadeOutTimer >= 0;
    const bool hasToWait = isCrossFading || delaySoundtrackChange || !CanJoinInNow(wanted);
    if (hasToWait) return;
    ChangeTo(wanted);
    playedClip = existing;
}

void MusicManager::ChangeTo(ClipInfo& track) {
    if (general->IsPlaying())
        CrossFadeTo(track);
    else
        BeginSilently(*general, track, /*milliseconds=*/0);
}

// The next track joins in where the present one is. In some places that sounds wrong, but a secret room never waits.
bool MusicManager::CanJoinInNow(const ClipInfo& next) const {
    if (!general->IsPlaying() || CurrentRoom()->isSecretLevel) return true;
    return !ForbidsCrossFade(next, general->EventInstance()->Position() / 1000.0);
}

// Some books have other tracks for what is drawn in pencil. A book without music has that of the first.
std::vector<MusicManager::ClipInfo>& MusicManager::ChooseTracks(bool isInPencil) {
    if (HasTrackForEachPage()) return allClips.at(kRhythmTracks).list.at(kInkTracks).list;
    const int book = World::FindInstance()->worldIndex;
    std::vector<ListClipInfo>& sets = allClips.at(book < ssize(allClips) ? size_t(book) : 0).list;
    const bool hasPencilTracks = sets.size() > kPencilTracks;
    return sets.at(isInPencil && hasPencilTracks ? kPencilTracks : kInkTracks).list;
}

// The present track goes on in the other emitter, where it fades out. The next one joins in at the same place.
void MusicManager::CrossFadeTo(ClipInfo& next) {
    StopTrack(*fadingOut);
    std::swap(general, fadingOut);
    fadeOutInitialVolume = fadingOut->EventInstance()->volume;
    fadeOutTimer = fadeOutTime;
    BeginSilently(*general, next, 0);
    const bool isSamePiece = !IsRhythmGame(); // there each page has a piece of its own
    if (isSamePiece) general->EventInstance()->JoinIn(*fadingOut->EventInstance());
}

// Keeps a combo that has ended for a moment, so that the music doesn't drop at once.
void MusicManager::RememberCombo(int combo) {
    const int heard = std::min(combo, kComboOfFullSwell); // a longer one isn't louder
    if (heard >= recentCombo) {
        recentCombo = heard;
        recentComboTime = 0;
        return;
    }
    recentComboTime += Time::UnscaledDelta();
    const bool isForgotten = recentComboTime >= kSwellMemory;
    if (isForgotten) recentCombo = 0; // so that the next frame notes that of now
}

// During a cross-fade the old track grows fainter as the new one grows louder.
void MusicManager::SetGeneralVolume(int combo) {
    const float volume = Volume() * GainOfTrack(combo);
    const bool isCrossFading = fadeOutTimer > 0;
    if (isCrossFading) {
        const float left = fadeOutTimer / fadeOutTime;
        SetTrackVolume(*fadingOut, left * fadeOutInitialVolume);
        SetTrackVolume(*general, (1 - left) * volume);
    } else {
        StopTrack(*fadingOut);
        SetTrackVolume(*general, volume);
    }
}

// The calm track swells with the combo. After that, the last swell (`recentCombo`) goes down little by little.
float MusicManager::GainOfTrack(int combo) const {
    if (IsRhythmGame()) return 1;
    if (playedClip != kCalmTrack) return kComboMusicGain;
    const float swellNow = float(combo) / kComboOfFullSwell;
    const float leftOfLastSwell = float(recentCombo) / kComboOfFullSwell - recentComboTime / kSwellMemory;
    return 1 + kSwell * std::clamp(std::max(swellNow, leftOfLastSwell), 0.f, 1.f);
}

// Starts the track at that moment, or at its beginning again if it is shorter. The caller then sets the volume.
void MusicManager::BeginSilently(SoundEventEmitter& emitter, ClipInfo& clip, int milliseconds) {
    PlayFromBeginning(emitter, clip.eventDescription);
    SetTrackVolume(emitter, 0);
    currentlyPlayedClipInfo = &clip;
    if (emitter.IsPlaying() && !clip.eventDescription->lengths.empty())
        emitter.EventInstance()->SetPosition(milliseconds % Round(clip.eventDescription->lengths[0] * 1000));
}

float MusicManager::Volume() const {
    return GameMaster::getExpSoundVolume(userMusicVolume) * globalMusicVolume;
}
