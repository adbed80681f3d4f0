#pragma once

// A component whose object a room leaves out when it thins its traps: cannons, saws, mines, lasers, hidden spikes.
class RemovableTrap {
public:
    virtual ~RemovableTrap() = default;
};
