#include "engine/animation/controller.h"

#include "engine/log.h"

#include <charconv>
#include <iterator>
#include <nlohmann/json.hpp>
#include <set>
#include <sstream>

using Controller = AnimatorController;
using Kind = Controller::Property::Kind;
using Ease = Curve::Ease;

namespace {
// Returns how steep the curve is at a key. It flows through a key on the way, and comes to rest where it turns back.
float SlopeAt(const Curve::Key& before, const Curve::Key& here, const Curve::Key& after) {
    const float lengthBefore = here.part - before.part, lengthAfter = after.part - here.part;
    const bool isSmooth = here.ease == Ease::Eased && after.ease == Ease::Eased;
    if (!isSmooth || lengthBefore <= 0 || lengthAfter <= 0) return 0;
    const float slopeBefore = (here.value - before.value) / lengthBefore;
    const float slopeAfter = (after.value - here.value) / lengthAfter;
    const bool turnsBack = slopeBefore * slopeAfter <= 0;
    if (turnsBack) return 0;
    // With this mean of both slopes, weighted and harmonic, the curve never leaves the range between two keys.
    return 3 * (lengthBefore + lengthAfter) /
           ((2 * lengthAfter + lengthBefore) / slopeBefore + (lengthAfter + 2 * lengthBefore) / slopeAfter);
}

Curve::Key Moved(Curve::Key key, float parts) {
    key.part += parts;
    return key;
}

// For a clip that goes round, in which the last key is the same moment as the first: only that stays, and is reached
// in the way in which the last one was.
void JoinEnds(std::vector<Curve::Key>& keys) {
    keys.front().ease = keys.back().ease;
    keys.pop_back();
}

constexpr float kBeforeClip = -1; // earlier than any part of it
}

// In a clip that loops, the curve goes round, unless its first and last value differ: then it jumps back.
Curve::Curve(std::vector<Key> keys, bool loop) {
    std::ranges::stable_sort(keys, {}, &Key::part);
    const bool spansClip = keys.size() > 1 && keys.front().part == 0 && keys.back().part == 1;
    const bool jumpsBack = spansClip && keys.front().value != keys.back().value;
    const bool goesRound = loop && !jumpsBack;
    if (goesRound && spansClip) JoinEnds(keys);
    if (keys.size() == 1)
        AddRest(kBeforeClip, keys.front().value);
    else if (goesRound)
        AddRound(keys);
    else
        AddOpen(keys);
}

// The curve rests before the first key and after the last.
void Curve::AddOpen(const std::vector<Key>& keys) {
    std::vector<Key> withNeighbours = keys;
    withNeighbours.insert(withNeighbours.begin(), keys.front());
    withNeighbours.push_back(keys.back());

    AddRest(kBeforeClip, keys.front().value);
    AddPieces(withNeighbours);
    AddRest(keys.back().part, keys.back().value);
}

// The curve leads from the last key on to the first, in the next round.
void Curve::AddRound(const std::vector<Key>& keys) {
    const size_t count = keys.size();
    std::vector<Key> withNeighbours = {Moved(keys[count - 2], -1), Moved(keys[count - 1], -1)};
    withNeighbours.insert(withNeighbours.end(), keys.begin(), keys.end());
    withNeighbours.push_back(Moved(keys[0], 1));
    withNeighbours.push_back(Moved(keys[1], 1));
    AddPieces(withNeighbours);
}

// Adds a piece from key to key. The first and the last key only say how steep the curve is beside them.
void Curve::AddPieces(const std::vector<Key>& keys) {
    for (size_t i = 1; i + 2 < keys.size(); ++i) {
        const float slopeFrom = SlopeAt(keys[i - 1], keys[i], keys[i + 1]);
        const float slopeTo = SlopeAt(keys[i], keys[i + 1], keys[i + 2]);
        AddPiece(keys[i], keys[i + 1], slopeFrom, slopeTo);
    }
}

// Adds the curve between two keys. Slopes are in value per length of the clip.
void Curve::AddPiece(const Key& from, const Key& to, float slopeFrom, float slopeTo) {
    const float length = to.part - from.part, change = to.value - from.value;
    if (length <= 0) return;
    Piece piece{from.part, 1 / length, from.value, 0, 0, 0};
    switch (to.ease) {
    case Ease::Stepped: break; // it keeps the value until the next key
    case Ease::Steady: piece.linear = change; break;
    case Ease::Overshoot: piece.Overshoot(change); break;
    case Ease::Eased: piece.Flow(change, slopeFrom * length, slopeTo * length); break;
    }
    pieces_.push_back(piece);
}

// The value goes a tenth of its change too far, and comes back to rest.
void Curve::Piece::Overshoot(float change) {
    constexpr double kTenthTooFar = 1.70158;
    linear = float(kTenthTooFar + 3) * change;
    square = -float(2 * kTenthTooFar + 3) * change;
    cubic = float(kTenthTooFar + 1) * change;
}

// The value changes as steeply as given at the start and at the end of the piece.
void Curve::Piece::Flow(float change, float slopeAtStart, float slopeAtEnd) {
    linear = slopeAtStart;
    square = 3 * change - 2 * slopeAtStart - slopeAtEnd;
    cubic = slopeAtStart + slopeAtEnd - 2 * change;
}

void Curve::AddRest(float from, float value) {
    pieces_.push_back({from, 0, value, 0, 0, 0});
}

// Returns the value when so much of the clip has passed, 0 to 1.
float Curve::At(float part) const {
    size_t i = pieces_.size() - 1;
    while (i > 0 && pieces_[i].from > part) --i;
    const Piece& piece = pieces_[i];
    const float u = (part - piece.from) * piece.perLength; // how much of the piece has passed
    return piece.constant + u * (piece.linear + u * (piece.square + u * piece.cubic));
}

namespace {
template <class... Parts> [[noreturn]] void Fail(const Parts&... parts) {
    throw GameError(Join(parts...));
}

std::vector<std::string> Words(const std::string& text) {
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), {}};
}

std::optional<float> ParseNumber(std::string_view text) {
    float value;
    auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (problem != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

std::string TextOf(const Json& json) {
    if (!json.is_string()) Fail("expected a text, found ", json.dump().substr(0, 60));
    return json;
}
float NumberOf(const Json& json) {
    if (!json.is_number()) Fail("expected a number, found ", json.dump().substr(0, 60));
    return json;
}
const Json& MapOf(const Json& json) {
    if (!json.is_object()) Fail("expected names with values, found ", json.dump().substr(0, 60));
    return json;
}
// Returns a list; a single entry may stand without the list around it.
std::vector<Json> ListOf(const Json& json) {
    if (json.is_null()) return {};
    if (json.is_array()) return json.get<std::vector<Json>>();
    return {json};
}

std::optional<Ease> EaseNamed(std::string_view word) {
    if (word == "eased") return Ease::Eased;
    if (word == "steady") return Ease::Steady;
    if (word == "stepped") return Ease::Stepped;
    if (word == "overshoot") return Ease::Overshoot;
    return {};
}

// Makes [1, 2, steady] to [1, 2], and [1, steady] to 1.
std::optional<Ease> TakeEaseFromList(Json& list) {
    if (list.size() < 2 || !list.back().is_string()) return {};
    const std::optional<Ease> ease = EaseNamed(list.back().get<std::string>());
    if (!ease) return {};
    list.erase(list.size() - 1);
    if (list.size() == 1) list = Json(list[0]);
    return ease;
}

// Makes "5 steady" to 5, and "Crouch steady" to "Crouch".
std::optional<Ease> TakeEaseFromText(Json& value) {
    const std::string text = value;
    const size_t blank = text.rfind(' ');
    if (blank == std::string::npos) return {};
    const std::optional<Ease> ease = EaseNamed(text.substr(blank + 1));
    if (!ease) return {};
    const std::string rest = text.substr(0, blank);
    const std::optional<float> number = ParseNumber(rest);
    value = number ? Json(*number) : Json(rest);
    return ease;
}

// Takes the word that says how a key is reached off the end of its value, if there is one.
std::optional<Ease> TakeEase(Json& value) {
    if (value.is_array()) return TakeEaseFromList(value);
    if (value.is_string()) return TakeEaseFromText(value);
    return {};
}

// Reads "#ff8800" as numbers from 0 to 1.
std::vector<float> ParseColor(const Json& value) {
    std::string text = value.is_string() ? value.get<std::string>() : "";
    std::vector<float> numbers;
    if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return numbers;
    for (size_t i = 1; i < text.size(); i += 2) {
        int number;
        auto [end, problem] = std::from_chars(&text[i], &text[i] + 2, number, 16);
        if (problem != std::errc() || end != &text[i] + 2) return {};
        numbers.push_back(float(number) / 255);
    }
    return numbers;
}

bool IsMadeOfNumbers(const Json& value) {
    auto isNumber = [](const Json& each) { return each.is_number() || each.is_boolean(); };
    return isNumber(value) || (value.is_array() && !value.empty() && std::ranges::all_of(value, isNumber));
}

struct ValueKey {
    float part;
    Json value;
    std::optional<Ease> ease;
};

class Parser {
public:
    Parser(Controller& controller, const Json& document, std::vector<std::string>& faults)
        : controller_(controller), document_(document), faults_(faults) {}

    void Run() {
        if (!document_.is_object())
            return faults_.push_back("expected an animator, found " + document_.dump().substr(0, 60));
        Try("", [&] {
            ExpectKeys(document_, {"animator", "extends", "parameters", "poses", "start", "any", "states", "layers"});
            controller_.name = document_.value("animator", "");
        });
        Try("parameters", [&] { ReadParameters(Section(document_, "parameters")); });
        Try("poses", [&] {
            for (const auto& [name, pose] : MapOf(Section(document_, "poses")).items())
                for (const auto& [part, value] : MapOf(pose).items()) posedParts_.insert(part);
        });
        ReadLayer(document_, "");
        int index = 0;
        for (const Json& layer : ListOf(Section(document_, "layers"))) {
            std::string path = Join("layers/", index++, "/");
            Try(path, [&] { ExpectKeys(MapOf(layer), {"name", "only", "start", "any", "states"}); });
            if (layer.is_object()) ReadLayer(layer, path);
        }
    }

private:
    // Returns an empty record for a section that is missing.
    static const Json& Section(const Json& json, const char* key) {
        static const Json empty = Json::object();
        auto found = json.find(key);
        return found == json.end() || found->is_null() ? empty : *found;
    }

    // Notes what is wrong under the path, and leaves out the rest of that work.
    template <class Work> void Try(const std::string& path, Work&& work) {
        try {
            work();
        } catch (const std::exception& error) {
            faults_.push_back(path.empty() ? error.what() : path + ": " + error.what());
        }
    }

    static void ExpectKeys(const Json& json, std::initializer_list<std::string_view> known) {
        for (const auto& [key, value] : json.items()) {
            const bool isKnown = std::ranges::find(known, key) != known.end();
            if (isKnown) continue;
            std::string list;
            for (std::string_view each : known) list += (list.empty() ? "" : ", ") + std::string(each);
            Fail("'", key, "' means nothing here; known are ", list);
        }
    }

    void ReadParameters(const Json& parameters) {
        for (const auto& [name, value] : MapOf(parameters).items()) {
            AnimatorParameter parameter{name};
            using ParameterKind = AnimatorParameter::Kind;
            if (value.is_boolean()) {
                parameter.kind = ParameterKind::Bool;
                parameter.authored = value.get<bool>();
            } else if (value.is_number()) {
                parameter.kind = value.is_number_float() ? ParameterKind::Float : ParameterKind::Int;
                parameter.authored = value.get<float>();
            } else if (value == "trigger") {
                parameter.kind = ParameterKind::Trigger;
            } else {
                Fail(name, " must begin as a number, true, false or 'trigger'");
            }
            controller_.parameters.push_back(parameter);
            controller_.parameterHashes.push_back(AnimatorName(name).hash);
        }
    }

    int FindParameter(const std::string& name) const {
        for (size_t i = 0; i < controller_.parameters.size(); ++i)
            if (controller_.parameters[i].name == name) return int(i);
        Fail("there is no parameter '", name, "'");
    }
    static int FindState(const Controller::Layer& layer, const std::string& name) {
        for (size_t i = 0; i < layer.states.size(); ++i)
            if (layer.states[i].name == name) return int(i);
        Fail("there is no state '", name, "'");
    }

    void ReadLayer(const Json& json, const std::string& path) {
        Controller::Layer& layer = controller_.layers.emplace_back();
        layerParts_.clear();
        Try(path + "only", [&] {
            for (const Json& part : ListOf(json.value("only", Json()))) layerParts_.insert(TextOf(part));
        });
        Try(path + "name", [&] { layer.name = json.value("name", ""); });
        const Json& states = Section(json, "states");
        if (!states.is_object()) return faults_.push_back(path + "states: expected names with their states");
        // All states exist before any is read, because transitions name them.
        for (const auto& [name, state] : states.items()) {
            layer.states.emplace_back().name = name;
            layer.states.back().hash = AnimatorName(name).hash;
        }
        for (Controller::State& state : layer.states)
            Try(path + "states/" + state.name, [&] { ReadState(state, Section(states, state.name.c_str())); });
        for (Controller::State& state : layer.states)
            Try(path + "states/" + state.name + "/next",
                [&] { ReadWays(state.ways, layer, Section(states, state.name.c_str()).value("next", Json())); });
        Try(path + "any", [&] { ReadWays(layer.any, layer, json.value("any", Json())); });
        Try(path + "start", [&] {
            if (json.contains("start"))
                layer.start = FindState(layer, TextOf(json["start"]));
            else if (layer.states.size() > 1)
                Fail("say which state is the first");
        });
    }

    void ReadState(Controller::State& state, const Json& json) {
        ExpectKeys(MapOf(json), {"length", "loop", "tag", "speed", "keys", "parts", "events", "next"});
        state.length = NumberOf(json.value("length", Json(1)));
        if (!(state.length > 0)) {
            state.length = 1;
            Fail("the length must be above 0, so that code can see the state");
        }
        state.loop = json.value("loop", false);
        state.tag = json.value("tag", "");
        Json speed = json.value("speed", Json(1));
        if (speed.is_string())
            state.speedParameter = FindParameter(speed);
        else
            state.speed = NumberOf(speed);
        ReadPoses(state, json.value("keys", Json()));
        ReadParts(state, MapOf(Section(json, "parts")));
        for (const auto& [time, list] : MapOf(Section(json, "events")).items())
            for (const Json& event : ListOf(list)) state.events.push_back(ReadEvent(ReadTime(time), event));
        std::stable_sort(state.events.begin(), state.events.end(),
                         [](const auto& a, const auto& b) { return a.part < b.part; });
    }

    void ReadParts(Controller::State& state, const Json& parts) {
        for (const auto& [part, properties] : parts.items())
            for (const auto& [property, keys] : MapOf(properties).items()) {
                try {
                    AddTracks(state, part, property, ReadKeys(keys));
                } catch (const GameError& error) {
                    Fail("parts/", part, "/", property, ": ", error.what());
                }
            }
    }

    // Returns a part of the state's length.
    static float ReadTime(const std::string& text) {
        auto part = ParseNumber(text);
        if (!part || *part < 0 || *part > 1) Fail("'", text, "' is no part of the length from 0 to 1");
        return *part;
    }

    static std::vector<ValueKey> ReadKeys(const Json& json) {
        if (!json.is_object()) return {{0, json, {}}};
        std::vector<ValueKey> keys;
        for (const auto& [time, value] : json.items()) {
            keys.push_back({ReadTime(time), value, {}});
            keys.back().ease = TakeEase(keys.back().value);
        }
        if (keys.empty()) Fail("there are no keys");
        return keys;
    }

    // Poses are whole: what one of them leaves out is as drawn in it.
    void ReadPoses(Controller::State& state, const Json& json) {
        if (json.is_null()) return;
        const std::vector<ValueKey> keys = ReadKeys(json);
        std::vector<Json> poses; // one for each key
        for (const ValueKey& key : keys) poses.push_back(FindPose(TextOf(key.value)));

        std::set<std::pair<std::string, std::string>> moved; // each property of a part that a pose names
        for (const Json& pose : poses)
            for (const auto& [part, properties] : pose.items())
                for (const auto& [property, value] : properties.items()) moved.insert({part, property});

        for (const auto& [part, property] : moved) {
            const bool hasDrawnValue = property == "turn" || property == "move" || property == "scale";
            const int drawnValue = property == "scale" ? 1 : 0;
            std::vector<ValueKey> values;
            for (size_t i = 0; i < keys.size(); ++i) {
                const Json& properties = Section(poses[i], part.c_str());
                if (properties.contains(property))
                    values.push_back({keys[i].part, properties[property], keys[i].ease});
                else if (hasDrawnValue)
                    values.push_back({keys[i].part, drawnValue, keys[i].ease});
            }
            AddTracks(state, part, property, std::move(values));
        }
    }

    // Returns a pose as {part: {property: value}}.
    Json FindPose(std::string name) const {
        constexpr std::string_view kSwapped = " swapped"; // near and far limbs change places
        const bool isSwapped = name.ends_with(kSwapped);
        if (isSwapped) name.resize(name.size() - kSwapped.size());
        const Json& table = Section(document_, "poses");
        if (!table.contains(name)) Fail("there is no pose '", name, "'");
        Json pose = Json::object();
        for (const auto& [part, value] : table[name].items())
            pose[isSwapped ? OtherSide(part) : part] = value.is_object() ? value : Json{{"turn", value}};
        return pose;
    }
    std::string OtherSide(const std::string& part) const {
        constexpr std::string_view kFar = "-far";
        std::string other = part.ends_with(kFar) ? part.substr(0, part.size() - kFar.size()) : part + std::string(kFar);
        return posedParts_.contains(other) ? other : part;
    }

    void AddTracks(Controller::State& state, const std::string& part, const std::string& property,
                   std::vector<ValueKey> keys) {
        const bool isForLayer = layerParts_.empty() || layerParts_.contains(part);
        if (!isForLayer) return;
        if (property == "turn") return AddNumbers(state, {{part, Kind::Turn}}, keys);
        if (property == "show") return AddNumbers(state, {{part, Kind::Show}}, keys);
        if (property == "move")
            return AddNumbers(state, {{part, Kind::MoveX}, {part, Kind::MoveY}, {part, Kind::MoveZ}}, keys);
        if (property == "scale") {
            for (ValueKey& key : keys)
                if (key.value.is_number()) key.value = Json{key.value, key.value};
            return AddNumbers(state, {{part, Kind::ScaleX}, {part, Kind::ScaleY}}, keys);
        }
        if (property == "alpha") return AddNumbers(state, {{part, Kind::Number, "", "color", 3}}, keys);
        if (property == "tint") return AddFieldTracks(state, part, "", "color", std::move(keys));
        if (property == "sprite") return AddFieldTracks(state, part, "", "sprite", std::move(keys));

        const size_t dot = property.find('.');
        if (dot == std::string::npos) Fail("write turn, move, scale, tint, alpha, show, sprite or Component.field");
        AddFieldTracks(state, part, property.substr(0, dot), property.substr(dot + 1), std::move(keys));
    }

    // Without the name of a component, the first one that has the field is meant.
    void AddFieldTracks(Controller::State& state, const std::string& part, const std::string& component,
                        const std::string& field, std::vector<ValueKey> keys) {
        if (field == "enabled") return AddNumbers(state, {{part, Kind::Enabled, component, field}}, keys);
        for (ValueKey& key : keys)
            if (auto color = ParseColor(key.value); !color.empty()) key.value = color;
        const bool hasNumbers =
            std::ranges::all_of(keys, [](const ValueKey& key) { return IsMadeOfNumbers(key.value); });
        if (!hasNumbers) return AddSteps(state, {part, Kind::Value, component, field}, keys);
        std::vector<Controller::Property> properties;
        for (int i = 0; i < 4; ++i) properties.push_back({part, Kind::Number, component, field, i});
        AddNumbers(state, properties, keys);
    }

    // For values such as pictures and texts, between which there is nothing.
    void AddSteps(Controller::State& state, const Controller::Property& property, const std::vector<ValueKey>& keys) {
        std::vector<Json>& values = controller_.values;
        std::vector<Curve::Key> steps;
        for (const ValueKey& key : keys) {
            const auto index = std::ranges::find(values, key.value) - values.begin();
            const bool isNew = index == std::ssize(values);
            if (isNew) values.push_back(key.value);
            steps.push_back({key.part, float(index), Ease::Stepped});
        }
        AddTrack(state, property, std::move(steps));
    }

    // Keys have one number or a list of them. Each number moves a property of its own.
    void AddNumbers(Controller::State& state, const std::vector<Controller::Property>& properties,
                    const std::vector<ValueKey>& keys) {
        size_t count = 0;
        for (const ValueKey& key : keys) count = std::max(count, key.value.is_array() ? key.value.size() : 1);
        if (count > properties.size()) Fail("expected at most ", properties.size(), " numbers");
        for (size_t i = 0; i < count; ++i) {
            std::vector<Curve::Key> curve;
            for (const ValueKey& key : keys) {
                // A single number stands for all: a pose that leaves the part where it was drawn has a single 0.
                const Json& value = key.value.is_array() && i < key.value.size() ? key.value[i] : key.value;
                if (value.is_array()) Fail("all keys need as many numbers");
                if (value.is_boolean())
                    curve.push_back({key.part, float(value.get<bool>()), Ease::Stepped});
                else
                    curve.push_back({key.part, NumberOf(value), key.ease.value_or(Ease::Eased)});
            }
            AddTrack(state, properties[i], std::move(curve));
        }
    }

    // What a state says of a part counts instead of what its poses say.
    void AddTrack(Controller::State& state, const Controller::Property& property, std::vector<Curve::Key> keys) {
        std::vector<Controller::Property>& known = controller_.properties;
        const int index = int(std::ranges::find(known, property) - known.begin());
        const bool isNew = index == int(known.size());
        if (isNew) known.push_back(property);
        std::erase_if(state.tracks, [&](const Controller::Track& track) { return track.property == index; });
        state.tracks.push_back({index, Curve(std::move(keys), state.loop)});
    }

    static Controller::Event ReadEvent(float part, const Json& json) {
        if (json.is_string()) return {part, json};
        ExpectKeys(MapOf(json), {"call", "on", "with"});
        Controller::Event event{part, "", TextOf(json.value("call", Json())), json.value("on", "."),
                                json.value("with", Json())};
        if (event.operation.find('.') == std::string::npos) Fail("call needs Class.Operation");
        if (event.argument.is_structured()) Fail("an operation takes one number, text, true or false");
        return event;
    }

    void ReadWays(std::vector<Controller::Way>& ways, const Controller::Layer& layer, const Json& json) {
        for (const Json& text : ListOf(json)) ways.push_back(ReadWay(text, layer));
    }

    // Reads a transition such as "Run after 0.5 when Speed > 1 and not Hurt fade 0.1".
    Controller::Way ReadWay(const Json& text, const Controller::Layer& layer) const {
        std::map<std::string, std::string> pieces; // what follows each of the words, and the state under "to"
        std::string* piece = &pieces["to"];
        for (const std::string& word : Words(TextOf(text))) {
            const bool beginsPiece = word == "after" || word == "when" || word == "fade";
            if (beginsPiece)
                piece = &pieces[word];
            else
                *piece += (piece->empty() ? "" : " ") + word;
        }
        auto numberAfter = [&](const char* word) {
            const std::optional<float> number = ParseNumber(pieces[word]);
            if (!number || *number < 0) Fail("'", word, "' needs a number in ", text);
            return *number;
        };

        Controller::Way way{FindState(layer, pieces["to"])};
        const bool hasConditions = pieces.contains("when");
        if (pieces.contains("after"))
            way.after = numberAfter("after");
        else if (!hasConditions)
            way.after = 1; // the state is played to its end
        if (pieces.contains("fade")) way.fade = numberAfter("fade");
        if (hasConditions) way.conditions = ReadConditions(pieces["when"]);
        way.usesTrigger = std::ranges::any_of(way.conditions, [&](const Controller::Condition& condition) {
            return controller_.parameters[size_t(condition.parameter)].kind == AnimatorParameter::Kind::Trigger;
        });
        return way;
    }

    std::vector<Controller::Condition> ReadConditions(std::string_view text) const {
        constexpr std::string_view kAnd = " and ";
        std::vector<Controller::Condition> conditions;
        size_t end = text.find(kAnd);
        while (end != std::string_view::npos) {
            conditions.push_back(ReadCondition(std::string(text.substr(0, end))));
            text.remove_prefix(end + kAnd.size());
            end = text.find(kAnd);
        }
        conditions.push_back(ReadCondition(std::string(text)));
        return conditions;
    }

    // Reads "Speed > 1", "Hurt" or "not Hurt".
    Controller::Condition ReadCondition(const std::string& text) const {
        using Compare = Controller::Condition::Compare;
        constexpr std::pair<const char*, Compare> kSigns[] = {{"==", Compare::Equal},  {"!=", Compare::Unequal},
                                                              {"<=", Compare::AtMost}, {">=", Compare::AtLeast},
                                                              {"<", Compare::Less},    {">", Compare::Greater}};
        if (text.starts_with("not ")) return {FindParameter(text.substr(4)), Compare::Equal, 0};
        for (auto [sign, compare] : kSigns) {
            const std::string spaced = Join(" ", sign, " ");
            const size_t at = text.find(spaced);
            if (at == std::string::npos) continue;
            const std::optional<float> value = ParseNumber(text.substr(at + spaced.size()));
            if (!value) Fail("'", text, "' must compare with a number");
            return {FindParameter(text.substr(0, at)), compare, *value};
        }
        return {FindParameter(text), Compare::Unequal, 0};
    }

    Controller& controller_;
    const Json& document_;
    std::vector<std::string>& faults_;
    std::set<std::string> posedParts_;
    std::set<std::string> layerParts_; // which the layer moves; all when there are none
};

// Lays one document over another. Where it says null, the entry below goes.
void Cover(Json& under, const Json& over) {
    for (const auto& [key, value] : over.items()) {
        const bool isNew = !under.contains(key);
        if (isNew)
            under[key] = value;
        else if (value.is_null())
            under.erase(key);
        else if (value.is_object() && under[key].is_object())
            Cover(under[key], value);
        else
            under[key] = value;
    }
}

// `list` says what the member is: one of the "fields" or of the "operations".
void CheckMember(const Json& classes, const std::string& component, const std::string& list, const std::string& member,
                 std::vector<std::string>& faults) {
    if (component.empty()) return; // the first component with such a field is meant
    if (!classes.contains(component)) {
        faults.push_back(Join("there is no component class '", component, "'"));
        return;
    }
    const bool isSwitch = list == "fields" && member == "enabled"; // every component has it
    if (isSwitch) return;
    const Json& known = classes[component][list];
    const bool isOperation = known.contains(member);
    const bool isField = std::ranges::any_of(
        known, [&](const Json& each) { return each.is_object() && each.value("field", "") == member; });
    if (!isOperation && !isField) faults.push_back(Join(component, " has no '", member, "' among its ", list));
}

// Events call an operation such as "SoundTrigger.Play", or only tell a text.
void CheckOperation(const std::string& operation, const Json& classes, std::vector<std::string>& faults) {
    const size_t dot = operation.find('.');
    const bool isOnlyText = dot == std::string::npos;
    if (isOnlyText) return;
    CheckMember(classes, operation.substr(0, dot), "operations", operation.substr(dot + 1), faults);
}

// Reports clips that set a field, or call an operation, which does not exist.
void CheckClasses(const Controller& controller, const Json& classes, std::vector<std::string>& faults) {
    for (const Controller::Property& property : controller.properties) {
        const bool isNewField = property.index == 0; // the others are further numbers of it
        if (isNewField) CheckMember(classes, property.component, "fields", property.field, faults);
    }
    for (const Controller::Layer& layer : controller.layers)
        for (const Controller::State& state : layer.states)
            for (const Controller::Event& event : state.events) CheckOperation(event.operation, classes, faults);
}
}

AnimatorController::AnimatorController(const Json& document, std::vector<std::string>& faults) {
    Parser(*this, document, faults).Run();
}

// Lays the document over the one that it extends, which may extend another in turn.
Json animator_content::Complete(const Json& document, const std::function<const Json*(const std::string&)>& find) {
    std::vector<const Json*> chain{&document};
    while (chain.back()->contains("extends")) {
        const std::string name = TextOf(chain.back()->at("extends"));
        const Json* extended = find(name);
        if (!extended) Fail("extends: there is no animator '", name, "'");
        const bool isInChain = std::ranges::find(chain, extended) != chain.end();
        if (isInChain) Fail("extends: '", name, "' extends itself");
        chain.push_back(extended);
    }
    Json complete = Json::object();
    for (auto each = chain.rbegin(); each != chain.rend(); ++each) Cover(complete, **each);
    complete.erase("extends");
    return complete;
}

std::vector<std::string> animator_content::Faults(const Json& document, const Json& classes) {
    std::vector<std::string> faults;
    AnimatorController controller(document, faults);
    CheckClasses(controller, classes.at("classes"), faults);
    return faults;
}
