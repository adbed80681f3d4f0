#pragma once
#include <vector>

// An empty list for the time of one call. Its memory is kept for the next such call, so that a frame allocates nothing;
// calls may nest. For the main thread only.
//
//     Scratch<Ref<Animator>> animators;
//     Object().CollectBelow(animators, false);
template <class T> class Scratch : public std::vector<T> {
public:
    Scratch() {
        if (spare_.empty()) return;
        this->swap(spare_.back());
        spare_.pop_back();
    }
    Scratch(const Scratch&) = delete;
    ~Scratch() {
        this->clear();
        this->swap(spare_.emplace_back());
    }

private:
    static inline std::vector<std::vector<T>> spare_;
};
