#pragma once
#include "drawn_room.h"
#include "engine/engine.h"
#include "engine/input/input.h"

// The whole game without a window, for tests that play it:
//
//     GameBench game;
//     game.DrawRoom("#########\n"
//                   "#       #\n"
//                   "# @     #\n"
//                   "#########");
//     Ref<Hero> hero = game.Put<Hero>("Hero", '@');
//     game.Hold("Horizontal");
//     game.Seconds(0.5f);
//     EXPECT_GT(hero->Position().x, game.At('@').x);
class GameBench {
public:
    // Tables leaves out templates, scenes, pictures and texts: only actions and layers are known.
    enum Content { Everything, Tables };
    explicit GameBench(Content content = Everything, uint64_t seed = 1);
    ~GameBench();
    static inline bool hasWholeGame = false; // while a bench with Everything exists; a logged error then fails the test

    // As the program starts: with the logo on the way to the menu, or in any other scene at once.
    void Start(std::string_view scene = "");
    void Restart(std::string_view scene = ""); // the program ends and starts again, and finds what the player saved

    // A run on that page, both counted from 0, with all its rooms loaded and the hero in control.
    void StartRun(int book = 0, int page = 0);
    bool ContinueRun();         // the program ends, starts again and goes on with the stored run, if it can
    static bool IsPagePlayed(); // it is loaded, and the game runs

    const DrawnRoom& DrawRoom(std::string_view drawing); // as room_drawing.h says
    const DrawnRoom& Room() const;                       // throws before one is drawn
    bool HasDrawnRoom() const { return room_.has_value(); }
    Vec2 At(char letter) const { return Room().At(letter); }

    Ref<SceneObject> Put(std::string_view templateName, Vec2 place);
    Ref<SceneObject> Put(std::string_view templateName, char letter) { return Put(templateName, At(letter)); }
    template <class T, class Place> Ref<T> Put(std::string_view templateName, Place place) {
        return Put(templateName, place)->template GetComponentInChildren<T>(kInactiveToo);
    }
    // The first one in the running scenes.
    template <class T> Ref<T> The() const { return FindFirst<T>(Inactive::Include); }

    // Actions count from the next frame on.
    void Hold(const std::string& action, float amount = 1, int player = 0);
    void Release(const std::string& action, int player = 0) { Hold(action, 0, player); }
    void Read(); // until what has just opened takes presses
    // Both are for one frame. Press reads first.
    void Press(const std::string& action, int player = 0);
    void Tap(const std::string& action, int player = 0);
    const std::vector<std::string>& Held() const { return held_; } // by the first player

    static constexpr float kFrame = 1 / 60.f;
    void Frames(int count);
    void Seconds(float seconds) { Frames(Round(seconds / kFrame)); }
    // Goes on until it holds; false if it doesn't within so many seconds.
    bool Until(const std::function<bool()>& condition, float longest = 10);

private:
    void StartEngine();

    const Content content_;
    const uint64_t seed_;
    std::optional<DrawnRoom> room_;
    std::vector<std::string> held_;
};
