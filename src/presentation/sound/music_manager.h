#pragma once
#include "engine/objects/component.h"

class SoundEventEmitter;
struct SoundEvent;

// Chooses the music: the menu's, the comic book's or a boss fight's. A book's tracks are the same piece at rising
// intensity, so a change with the combo fades over to the same place in another track.
class MusicManager : public Component {
public:
    CLASS_ENUM(MenuStatus, None, Active)
    CLASS_ENUM(BossFightStatus, None, Stage1, Stage2, Stage3) // Stage3: the boss has just died

    struct ClipInfo {
        std::string Event;
        // One time a line, such as 0:01:23,5. Zones in which no cross-fade begins are pairs of lines.
        std::string entryMarkersText, exitMarkersText, crossFadeExclusionZonesText;
        FIELDS(Event, entryMarkersText, exitMarkersText, crossFadeExclusionZonesText)
        const SoundEvent* eventDescription = nullptr;
        std::vector<double> entryMarkers, exitMarkers, crossFadeExclusionZones; // seconds

        double GetRandomEntryPoint() const;
        void ProcessMarkersText();
    };
    struct ListClipInfo {
        std::vector<ClipInfo> list;
        FIELDS(list)
    };
    struct ListListClipInfo {
        std::vector<ListClipInfo> list;
        FIELDS(list)
    };

    // By book; then in ink and in pencil; then by intensity. A fifth entry has the rhythm mode's tracks, by page.
    std::vector<ListListClipInfo> allClips;
    std::vector<ClipInfo> bossFightClips, mainBossFightClips; // by book
    std::vector<ClipInfo> menuClips;
    bool isMrScrivo = false; // set while the narrator speaks
    BossFightStatus bossFightStatus = BossFightStatus::None;
    MenuStatus menuStatus = MenuStatus::Active;
    float globalMusicVolume = 1; // 0 while the game is in the background
    float userMusicVolume = 0.7f;
    float fadeOutTime = 1;              // seconds of a cross-fade
    bool delaySoundtrackChange = false; // the track that plays is kept
    FIELDS(allClips, bossFightClips, menuClips, mainBossFightClips, isMrScrivo, bossFightStatus, menuStatus,
           globalMusicVolume, userMusicVolume, fadeOutTime, delaySoundtrackChange)

    void Reset(); // as a run ends: its boss and combos are no longer heard
    Ref<SoundEventEmitter> GetActiveMusicEmitter() const;
    // Stops the emitters if `clip` has a way out. Returns true when the caller should wait for the next frame.
    static bool ScheduleStop(SoundEventEmitter& emitter, SoundEventEmitter* second, const ClipInfo* clip);

    // 0 is calm, 1 a combo, 2 a high combo. Who has made long combos before needs a longer one for the first step.
    static int IntensityOf(int combo, int bestCombo);

    void Created() override;
    void Start() override;
    void Update() override;

private:
    void PlayMusicOfMoment();
    void PlayMenuMusic();
    void BeginNextRunWith(int track) { PlayClip = track; }
    void PlayBossMusic();
    void PlayBossTrack();
    ClipInfo* ChooseBossTrack();
    void PlayGeneralMusic();
    std::vector<ClipInfo>& ChooseTracks(bool isInPencil);
    void PlayTrackFor(int combo);
    void BeginTrackOfRun(std::vector<ClipInfo>& tracks);
    void ChangeTrackIfNeeded(std::vector<ClipInfo>& tracks, int index);
    bool CanJoinInNow(const ClipInfo& next) const;
    void ChangeTo(ClipInfo& track);
    void CrossFadeTo(ClipInfo& next);
    void RememberCombo(int combo);
    void SetGeneralVolume(int combo);
    float GainOfTrack(int combo) const;
    void BeginSilently(SoundEventEmitter& emitter, ClipInfo& clip, int milliseconds);
    float Volume() const;

    Ref<SoundEventEmitter> general, boss, fadingOut; // the first and the last change places at each cross-fade
    ClipInfo* currentlyPlayedClipInfo = nullptr;
    bool wasAttractModeActive = false;
    int PlayClip = -1; // asks for this track from one of its entry points
    int playedClip = 0;
    float fadeOutTimer = 0, fadeOutInitialVolume = 0;
    int recentCombo = 0;
    float recentComboTime = 0; // real seconds since the combo fell below recentCombo
};
