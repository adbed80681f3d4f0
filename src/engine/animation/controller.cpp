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

Curve::Curve(std::vector<Key> keys, bool loop) {
    std::stable_sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) { return a.part < b.part; });
    if (loop && keys.size() > 1) { // goes round: the neighbours of the ends are at the other end
        if (keys.front().part == 0 && keys.back().part == 1) {
            loop = keys.front().value == keys.back().value; // else it jumps back
            if (loop) keys.front().ease = keys.back().ease;
            if (loop) keys.pop_back();
        }
    }
    const int count = int(keys.size());
    auto key = [&](int i) {
        int round = i < 0 ? -1 : i >= count ? 1 : 0;
        Key found = keys[size_t(i - round * count)];
        found.part += float(round);
        return found;
    };
    // The curve flows through a key on the way, and comes to rest where it turns back.
    auto slope = [&](int i) {
        if (count < 2 || (!loop && (i <= 0 || i >= count - 1))) return 0.f;
        Key before = key(i - 1), here = key(i), after = key(i + 1);
        float h0 = here.part - before.part, h1 = after.part - here.part;
        if (here.ease != Ease::Eased || after.ease != Ease::Eased || h0 <= 0 || h1 <= 0) return 0.f;
        float d0 = (here.value - before.value) / h0, d1 = (after.value - here.value) / h1;
        return d0 * d1 <= 0 ? 0.f : 3 * (h0 + h1) / ((2 * h1 + h0) / d0 + (h1 + 2 * h0) / d1);
    };
    if (!loop || count == 1) pieces_.push_back({-1, 0, keys.front().value, 0, 0, 0});
    const int last = loop && count > 1 ? count - 1 : count - 2;
    for (int i = loop && count > 1 ? -1 : 0; i <= last; ++i) Add(key(i), key(i + 1), slope(i), slope(i + 1));
    if (!loop && count > 1) pieces_.push_back({keys.back().part, 0, keys.back().value, 0, 0, 0});
}

void Curve::Add(const Key& from, const Key& to, float slopeFrom, float slopeTo) {
    float length = to.part - from.part, way = to.value - from.value;
    if (length <= 0) return;
    Piece piece{from.part, 1 / length, from.value, 0, 0, 0};
    if (to.ease == Ease::Steady) {
        piece.b = way;
    } else if (to.ease == Ease::Overshoot) { // a tenth too far, then back
        piece.b = 4.70158f * way;
        piece.c = -6.40316f * way;
        piece.d = 2.70158f * way;
    } else if (to.ease == Ease::Eased) {
        float m0 = slopeFrom * length, m1 = slopeTo * length;
        piece.b = m0;
        piece.c = 3 * way - 2 * m0 - m1;
        piece.d = m0 + m1 - 2 * way;
    }
    pieces_.push_back(piece);
}

float Curve::At(float part) const {
    size_t i = pieces_.size() - 1;
    while (i > 0 && pieces_[i].from > part) --i;
    const Piece& piece = pieces_[i];
    float u = (part - piece.from) * piece.perLength;
    return piece.a + u * (piece.b + u * (piece.c + u * piece.d));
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
    return json.is_null() ? std::vector<Json>() : json.is_array() ? json.get<std::vector<Json>>() : std::vector{json};
}

// Takes a word like "overshoot" off the end of a value.
std::optional<Ease> TakeEase(Json& value) {
    constexpr std::pair<const char*, Ease> kNames[] = {
        {"eased", Ease::Eased}, {"steady", Ease::Steady}, {"stepped", Ease::Stepped}, {"overshoot", Ease::Overshoot}};
    std::string word;
    if (value.is_array() && value.size() > 1 && value.back().is_string())
        word = value.back();
    else if (value.is_string())
        word = value.get<std::string>();
    size_t blank = word.rfind(' ');
    if (value.is_string() && blank == std::string::npos) return {};
    for (auto [name, ease] : kNames) {
        if (word.substr(blank + 1) != name) continue;
        if (value.is_array()) {
            value.erase(value.size() - 1);
            if (value.size() == 1) value = Json(value[0]);
        } else {
            word.resize(blank);
            auto number = ParseNumber(word);
            value = number ? Json(*number) : Json(word);
        }
        return ease;
    }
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
        Try("parameters", [&] { ReadParameters(Part(document_, "parameters")); });
        Try("poses", [&] {
            for (const auto& [name, pose] : MapOf(Part(document_, "poses")).items())
                for (const auto& [part, value] : MapOf(pose).items()) posedParts_.insert(part);
        });
        ReadLayer(document_, "");
        int index = 0;
        for (const Json& layer : ListOf(Part(document_, "layers"))) {
            std::string path = Join("layers/", index++, "/");
            Try(path, [&] { ExpectKeys(MapOf(layer), {"name", "only", "start", "any", "states"}); });
            if (layer.is_object()) ReadLayer(layer, path);
        }
    }

private:
    // Returns an empty record for a part that is missing.
    static const Json& Part(const Json& json, const char* key) {
        static const Json empty = Json::object();
        auto found = json.find(key);
        return found == json.end() || found->is_null() ? empty : *found;
    }

    template <class Work> void Try(const std::string& path, Work&& work) {
        try {
            work();
        } catch (const std::exception& error) {
            faults_.push_back(path.empty() ? error.what() : path + ": " + error.what());
        }
    }

    static void ExpectKeys(const Json& json, std::initializer_list<std::string_view> known) {
        for (const auto& [key, value] : json.items())
            if (std::find(known.begin(), known.end(), key) == known.end()) {
                std::string list;
                for (std::string_view each : known) list += (list.empty() ? "" : ", ") + std::string(each);
                Fail("'", key, "' means nothing here; known are ", list);
            }
    }

    void ReadParameters(const Json& parameters) {
        for (const auto& [name, value] : MapOf(parameters).items()) {
            AnimatorParameter parameter{name};
            using ParameterKind = AnimatorParameter::Kind;
            if (value.is_boolean())
                parameter.kind = ParameterKind::Bool, parameter.authored = value.get<bool>();
            else if (value.is_number())
                parameter.kind = value.is_number_float() ? ParameterKind::Float : ParameterKind::Int,
                parameter.authored = value.get<float>();
            else if (value == "trigger")
                parameter.kind = ParameterKind::Trigger;
            else
                Fail(name, " must begin as a number, true, false or 'trigger'");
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
        only_.clear();
        Try(path + "only", [&] {
            for (const Json& part : ListOf(json.value("only", Json()))) only_.insert(TextOf(part));
        });
        Try(path + "name", [&] { layer.name = json.value("name", ""); });
        const Json& states = Part(json, "states");
        if (!states.is_object()) return faults_.push_back(path + "states: expected names with their states");
        for (const auto& [name, state] : states.items()) {
            layer.states.emplace_back().name = name;
            layer.states.back().hash = AnimatorName(name).hash;
        }
        for (Controller::State& state : layer.states)
            Try(path + "states/" + state.name, [&] { ReadState(state, Part(states, state.name.c_str())); });
        for (Controller::State& state : layer.states)
            Try(path + "states/" + state.name + "/next",
                [&] { ReadWays(state.ways, layer, Part(states, state.name.c_str()).value("next", Json())); });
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
        for (const auto& [part, properties] : MapOf(Part(json, "parts")).items())
            for (const auto& [property, keys] : MapOf(properties).items()) try {
                    AddTracks(state, part, property, ReadKeys(keys));
                } catch (const GameError& error) {
                    Fail("parts/", part, "/", property, ": ", error.what());
                }
        for (const auto& [time, list] : MapOf(Part(json, "events")).items())
            for (const Json& event : ListOf(list)) state.events.push_back(ReadEvent(ReadTime(time), event));
        std::stable_sort(state.events.begin(), state.events.end(),
                         [](const auto& a, const auto& b) { return a.part < b.part; });
    }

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
        std::map<std::pair<std::string, std::string>, std::vector<ValueKey>> moved;
        std::vector<ValueKey> keys = ReadKeys(json);
        std::vector<Json> poses;
        for (const ValueKey& key : keys) poses.push_back(FindPose(TextOf(key.value)));
        for (size_t i = 0; i < keys.size(); ++i)
            for (const auto& [part, properties] : poses[i].items())
                for (const auto& [property, value] : properties.items()) moved[{part, property}];
        for (auto& [where, list] : moved) {
            const auto& [part, property] = where;
            for (size_t i = 0; i < keys.size(); ++i) {
                const Json& named = Part(poses[i], part.c_str());
                if (named.contains(property))
                    list.push_back({keys[i].part, named[property], keys[i].ease});
                else if (property == "turn" || property == "move" || property == "scale")
                    list.push_back({keys[i].part, property == "scale" ? 1 : 0, keys[i].ease});
            }
            AddTracks(state, part, property, std::move(list));
        }
    }

    // Returns a pose as {part: {property: value}}.
    Json FindPose(std::string name) const {
        bool swapped = name.ends_with(" swapped");
        if (swapped) name.resize(name.size() - 8);
        const Json& table = Part(document_, "poses");
        if (!table.contains(name)) Fail("there is no pose '", name, "'");
        Json pose = Json::object();
        for (const auto& [part, value] : table[name].items())
            pose[swapped ? OtherSide(part) : part] = value.is_object() ? value : Json{{"turn", value}};
        return pose;
    }
    std::string OtherSide(const std::string& part) const {
        constexpr std::string_view kFar = "-far";
        std::string other = part.ends_with(kFar) ? part.substr(0, part.size() - kFar.size()) : part + std::string(kFar);
        return posedParts_.contains(other) ? other : part;
    }

    void AddTracks(Controller::State& state, const std::string& part, const std::string& property,
                   std::vector<ValueKey> keys) {
        if (!only_.empty() && !only_.contains(part)) return;
        using Property = Controller::Property;
        if (property == "turn") return AddNumbers(state, {Property{part, Kind::Turn}}, keys);
        if (property == "show") return AddNumbers(state, {Property{part, Kind::Show}}, keys);
        if (property == "move")
            return AddNumbers(state, {{part, Kind::MoveX}, {part, Kind::MoveY}, {part, Kind::MoveZ}}, keys);
        if (property == "scale") {
            for (ValueKey& key : keys)
                if (key.value.is_number()) key.value = Json{key.value, key.value};
            return AddNumbers(state, {{part, Kind::ScaleX}, {part, Kind::ScaleY}}, keys);
        }
        if (property == "alpha") return AddNumbers(state, {{part, Kind::Number, "", "color", 3}}, keys);

        std::string component, field = property == "tint" ? "color" : property;
        if (size_t dot = property.find('.'); dot != std::string::npos) {
            component = property.substr(0, dot);
            field = property.substr(dot + 1);
        } else if (property != "tint" && property != "sprite") {
            Fail("write turn, move, scale, tint, alpha, show, sprite or Component.field");
        }
        if (field == "enabled") return AddNumbers(state, {{part, Kind::Enabled, component, field}}, keys);
        for (ValueKey& key : keys)
            if (auto color = ParseColor(key.value); !color.empty()) key.value = color;
        auto isNumber = [](const Json& value) { return value.is_number() || value.is_boolean(); };
        bool numbers = true;
        for (const ValueKey& key : keys)
            numbers = numbers && (isNumber(key.value) || (key.value.is_array() && !key.value.empty() &&
                                                          std::all_of(key.value.begin(), key.value.end(), isNumber)));
        if (numbers) {
            std::vector<Property> parts;
            for (int i = 0; i < 4; ++i) parts.push_back({part, Kind::Number, component, field, i});
            return AddNumbers(state, parts, keys);
        }
        std::vector<Curve::Key> steps;
        for (const ValueKey& key : keys) {
            auto& values = controller_.values;
            auto known = std::find(values.begin(), values.end(), key.value);
            steps.push_back({key.part, float(known - values.begin()), Ease::Stepped});
            if (known == values.end()) values.push_back(key.value);
        }
        AddTrack(state, {part, Kind::Value, component, field}, std::move(steps));
    }

    // Keys with one number or a list of them, onto as many properties as there are numbers.
    void AddNumbers(Controller::State& state, const std::vector<Controller::Property>& properties,
                    const std::vector<ValueKey>& keys) {
        auto count = [](const Json& value) { return value.is_array() ? value.size() : 1; };
        size_t most = 0;
        for (const ValueKey& key : keys) most = std::max(most, count(key.value));
        if (most > properties.size()) Fail("expected at most ", properties.size(), " numbers");
        for (size_t i = 0; i < most; ++i) {
            std::vector<Curve::Key> curve;
            for (const ValueKey& key : keys) {
                const Json& value = key.value.is_array() && i < key.value.size() ? key.value[i] : key.value;
                // A single 0 stands for a pose that leaves the part where it was drawn.
                if (value.is_array()) Fail("all keys need as many numbers");
                float number = value.is_boolean() ? float(value.get<bool>()) : NumberOf(value);
                Ease ease = value.is_boolean() ? Ease::Stepped : key.ease.value_or(Ease::Eased);
                curve.push_back({key.part, number, ease});
            }
            AddTrack(state, properties[i], std::move(curve));
        }
    }

    void AddTrack(Controller::State& state, const Controller::Property& property, std::vector<Curve::Key> keys) {
        auto& known = controller_.properties;
        int index = int(std::find(known.begin(), known.end(), property) - known.begin());
        if (index == int(known.size())) known.push_back(property);
        std::erase_if(state.tracks,
                      [&](const auto& track) { return track.property == index; }); // a part beats the pose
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
        for (const Json& text : ListOf(json)) {
            std::map<std::string, std::string> pieces;
            std::string* piece = &pieces["to"];
            for (const std::string& word : Words(TextOf(text)))
                if (word == "after" || word == "when" || word == "fade")
                    piece = &pieces[word];
                else
                    *piece += (piece->empty() ? "" : " ") + word;
            Controller::Way way{FindState(layer, pieces["to"])};
            auto number = [&](const char* word) {
                auto value = ParseNumber(pieces[word]);
                if (!value || *value < 0) Fail("'", word, "' needs a number in ", text);
                return *value;
            };
            if (pieces.contains("after")) way.after = number("after");
            if (pieces.contains("fade")) way.fade = number("fade");
            if (!pieces.contains("when")) {
                if (way.after < 0) way.after = 1;
            } else {
                std::string rest = pieces["when"] + " and ";
                for (size_t end; (end = rest.find(" and ")) != std::string::npos; rest.erase(0, end + 5))
                    way.conditions.push_back(ReadCondition(rest.substr(0, end)));
            }
            for (const auto& condition : way.conditions)
                if (controller_.parameters[size_t(condition.parameter)].kind == AnimatorParameter::Kind::Trigger)
                    way.usesTrigger = true;
            ways.push_back(std::move(way));
        }
    }

    Controller::Condition ReadCondition(const std::string& text) const {
        using Compare = Controller::Condition::Compare;
        constexpr std::pair<const char*, Compare> kSigns[] = {{"==", Compare::Equal},  {"!=", Compare::Unequal},
                                                              {"<=", Compare::AtMost}, {">=", Compare::AtLeast},
                                                              {"<", Compare::Less},    {">", Compare::Greater}};
        if (text.starts_with("not ")) return {FindParameter(text.substr(4)), Compare::Equal, 0};
        for (auto [sign, compare] : kSigns) {
            size_t at = text.find(Join(" ", sign, " "));
            if (at == std::string::npos) continue;
            auto value = ParseNumber(text.substr(at + 2 + std::string_view(sign).size()));
            if (!value) Fail("'", text, "' must compare with a number");
            return {FindParameter(text.substr(0, at)), compare, *value};
        }
        return {FindParameter(text), Compare::Unequal, 0};
    }

    Controller& controller_;
    const Json& document_;
    std::vector<std::string>& faults_;
    std::set<std::string> posedParts_, only_;
};

// Lays one document over another.
void Cover(Json& under, const Json& over) {
    for (const auto& [key, value] : over.items())
        if (value.is_null() && under.contains(key))
            under.erase(key);
        else if (value.is_object() && under.contains(key) && under[key].is_object())
            Cover(under[key], value);
        else
            under[key] = value;
}

void CheckClasses(const Controller& controller, const Json& classes, std::vector<std::string>& faults) {
    // `list`: "fields", "operations", or none for the class alone.
    auto check = [&](const std::string& component, const std::string& name, const std::string& list) {
        if (component.empty()) return;
        if (!classes.contains(component)) {
            faults.push_back(Join("there is no component class '", component, "'"));
            return;
        }
        if (list.empty()) return;
        const Json& known = classes[component][list];
        bool found = known.contains(name);
        for (const Json& each : known) found = found || (each.is_object() && each.value("field", "") == name);
        if (!found) faults.push_back(Join(component, " has no '", name, "' among its ", list));
    };
    for (const auto& property : controller.properties)
        if (property.index == 0)
            check(property.component, property.field, property.kind == Kind::Enabled ? "" : "fields");
    for (const auto& layer : controller.layers)
        for (const auto& state : layer.states)
            for (const auto& event : state.events)
                if (size_t dot = event.operation.find('.'); dot != std::string::npos)
                    check(event.operation.substr(0, dot), event.operation.substr(dot + 1), "operations");
}
}

AnimatorController::AnimatorController(const Json& document, std::vector<std::string>& faults) {
    Parser(*this, document, faults).Run();
}

Json animator_content::Complete(const Json& document, const std::function<const Json*(const std::string&)>& find) {
    std::vector<const Json*> chain{&document};
    while (chain.back()->contains("extends")) {
        std::string name = TextOf(chain.back()->at("extends"));
        chain.push_back(find(name));
        if (!chain.back()) Fail("extends: there is no animator '", name, "'");
        if (std::count(chain.begin(), chain.end(), chain.back()) > 1) Fail("extends: '", name, "' extends itself");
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
