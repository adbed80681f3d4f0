#pragma once
#include "engine/input/controller.h"

#include <array>

class PlatformerCharacter2D;

constexpr bool kTakeFromOthers = true; // for InputPlayer::Add: whoever has the device until now loses it

// Decides which device changes hands during play, because a pad comes or goes, or because one of two players is out of
// the game for a while. When a hero joins or leaves, controllers.cpp decides.
class DeviceHandover {
public:
    void Update();

private:
    using Hero = Ref<PlatformerCharacter2D>;
    struct LastPlayed {
        Ref<Controller> device;    // empty once it is unplugged
        bool isPad = false;        // also when it is gone
        bool needsAnother = false; // it is gone, and its player hasn't taken up another one

        bool IsPadGone() const { return isPad && !device; }
    };

    void GiveOutNewPads();
    void ReceivePad(const Ref<Controller>& pad);
    void NoteReturnOfPad(const Ref<Controller>& pad, const Hero& owner);
    void GiveOut(const Ref<Controller>& pad);
    bool MayGetNewPad(const Hero& hero) const;

    void WatchForLostPads();
    bool HasPlayerPressed(const Hero& hero);
    void NoteLastPlayed(const Hero& hero);
    void HelpWhoLostPad(const Hero& hero);
    void TakeBackPadOnCable(const Hero& hero) const;

    void TakeUpSpareDevice();
    bool NeedsFriendsDevice(const Hero& hero);
    bool MayTakeFromFriend(const Ref<Controller>& device, const Hero& hero);
    bool IsSpare(const Ref<Controller>& device, const Hero& owner);
    void TakeFromFriend(const Ref<Controller>& device, const Hero& hero);

    void LendOrReturnKeys();
    void LendKeysIfNeeded();
    void ReturnKeysIfDue();

    LastPlayed& DeviceRecordOf(const Hero& hero);

    std::vector<Ref<Controller>> pads_;
    Ref<Controller> newestPad_;
    double newestPadCame_ = 0;
    Hero lender_;                          // whose keyboard and mouse his friend plays with at the moment
    std::array<LastPlayed, 2> lastPlayed_; // by hero
};
