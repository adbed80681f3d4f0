#pragma once
#include "engine/animation/animator.h"

#include <nlohmann/json.hpp>

// A value over the length of a clip: one cubic piece from key to key.
class Curve {
public:
    enum class Ease { Eased, Steady, Stepped, Overshoot };
    struct Key {
        float part; // of the clip's length
        float value;
        Ease ease; // how it is reached
    };

    Curve() = default;
    Curve(std::vector<Key> keys, bool loop);
    float At(float part) const;

private:
    struct Piece {
        float from, perLength;                 // perLength: 1 / how long it is
        float constant, linear, square, cubic; // factors of its cubic, which goes from 0 to 1
        void Overshoot(float change);
        void Flow(float change, float slopeAtStart, float slopeAtEnd);
    };
    void AddOpen(const std::vector<Key>& keys);
    void AddRound(const std::vector<Key>& keys);
    void AddPieces(const std::vector<Key>& keys);
    void AddPiece(const Key& from, const Key& to, float slopeFrom, float slopeTo);
    void AddRest(float from, float value);
    std::vector<Piece> pieces_;
};

// One animator file, as loaded. At run time states and parts are found by index.
class AnimatorController {
public:
    static constexpr const char* kKind = "animator";

    // One number of one part, or one value that isn't a number.
    struct Property {
        enum class Kind { MoveX, MoveY, MoveZ, Turn, ScaleX, ScaleY, Show, Enabled, Number, Value };
        std::string part; // "." is the animator's own object
        Kind kind;
        std::string component; // "": the first that has the field
        std::string field;
        int index = 0; // which of the numbers in the field
        bool operator==(const Property&) const = default;
    };
    struct Track {
        int property;
        Curve curve; // of a Value: the place in `values`
    };
    struct Condition {
        enum class Compare { Equal, Unequal, Less, Greater, AtMost, AtLeast };
        int parameter;
        Compare compare;
        float value;
    };
    struct Way { // a transition
        int to;
        float after = -1; // part of the length that must have passed; -1: at any time
        float fade = 0;   // seconds
        std::vector<Condition> conditions;
        bool usesTrigger = false;
    };
    struct Event {
        float part;
        std::string text;      // for the object's components, or
        std::string operation; // "Class.Operation" to call
        std::string on = ".";
        Json argument;
    };
    struct State : AnimatorState {
        uint32_t hash = 0;
        float speed = 1;
        int speedParameter = -1;
        std::vector<Track> tracks;
        std::vector<Way> ways;
        std::vector<Event> events; // by time
    };
    struct Layer {
        std::string name;
        int start = 0;
        std::vector<State> states;
        std::vector<Way> any; // transitions from any state
    };

    std::string name;
    std::vector<AnimatorParameter> parameters;
    std::vector<uint32_t> parameterHashes;
    std::vector<Property> properties;
    std::vector<Json> values; // that properties of kind Value take on
    std::vector<Layer> layers;

    // Faulty parts of the document are left out and reported in `faults`.
    AnimatorController(const Json& document, std::vector<std::string>& faults);

    static const AnimatorController* Find(std::string_view name); // an empty controller when the name is missing
    // For tests, and for animators that are put together at run time. One of the same name is replaced.
    static const AnimatorController* Add(const Json& document);
};

// For the content builder, which hands over the document of an animator as JSON, one to one. controller.cpp needs no
// other part of the engine.
namespace animator_content {
// Returns the document merged with everything that it `extends`, as it goes into the bundle under the kind "animator".
// `find` returns another document by name, or null. Throws GameError.
Json Complete(const Json& document, const std::function<const Json*(const std::string&)>& find);
// What is wrong with a complete document, each fault as "states/Attack/next: there is no state 'Idel'". `classes` is
// what ClassInfo::DescribeAll writes.
std::vector<std::string> Faults(const Json& document, const Json& classes);
}
