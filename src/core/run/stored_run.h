#pragma once

// What the stored run is, for whoever offers to continue it. There must be one: see GameData::canContinueLastGame.
struct StoredRun {
    int comic = 0;         // the book in which it goes on: in a room, or at its beginning
    bool isForTwo = false; // on one device
    bool isOnline = false;

    static StoredRun Look();

private:
    static StoredRun Read();
};
