#pragma once
#include <string>
#include <vector>

// How long each frame of a run took the processor. Unlike the clock on the wall, that doesn't count other programs or
// the wait for the display.
class FrameTimes {
public:
    void Begin(); // just before a frame
    double End(); // just after it; returns its milliseconds
    void Count(double milliseconds) { all_.push_back(float(milliseconds)); }

    float Longest() const { return Of(1); }
    float Of(double share) const; // so many milliseconds were enough for that share of the counted frames
    std::string Describe() const;

private:
    std::vector<float> all_;
    double began_ = 0;
};
