#pragma once
#include <cstdint>
#include <vector>

class Animator;

// All animators that move, in scene order.
class Animators {
public:
    // Called by the frame loop.
    static void Advance();
    static void ShowNew(); // poses animators created after Advance, so that none is drawn unposed

    // For an animator that goes on or off.
    static void Join(Animator& animator);
    static void Leave(Animator& animator);

private:
    static void Sort();
    static void Advance(Animator& animator);

    static inline std::vector<Animator*> all_;
    static inline bool isSorted_ = true;
    static inline uint32_t sortedOrder_ = 0;
};
