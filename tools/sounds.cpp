#include "sounds.h"

#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "yaml.h"

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <nlohmann/json.hpp>
#include <numbers>
#include <numeric>

namespace fs = std::filesystem;

namespace {
constexpr int kRate = 44100;
constexpr float kLoudness = 0.13f;    // of the loudest moment of every effect: then `volume` means the same for all
constexpr float kDeepest = 0.3f;      // how much of its power counts as heard at least
constexpr float kRumble = 45;         // hertz
constexpr float kTuneLoudness = 0.1f; // of a whole tune
constexpr int kSeam = kRate / 50;     // a loop's end melts into its beginning over 20 ms
constexpr int kOnset = kRate / 333;   // 3 ms, in which a layer grows loud: one that is loud at once begins with a tick
constexpr const char* kInstruments = "/usr/share/sounds/sf3/MuseScore_General_Lite.sf3";

constexpr size_t kLongestEffect = 8 * kRate; // what is longer is decoded while it plays

using Samples = std::vector<float>;

// Runs programs in a folder of their own, which goes when the work is done.
class Workshop {
public:
    Workshop() {
        std::string name = (fs::temp_directory_path() / "torvex-sound-XXXXXX").string();
        if (!mkdtemp(name.data())) throw std::runtime_error("can't make the folder " + name);
        folder_ = name;
    }
    ~Workshop() {
        std::error_code ignored;
        fs::remove_all(folder_, ignored);
    }
    std::string File(const char* name) const { return folder_ / name; }

    void Write(const char* name, std::string_view bytes) const {
        if (!WriteFile(File(name), bytes))
            throw std::system_error(errno, std::generic_category(), "can't write " + File(name));
    }

    // Gives back what the program wrote. It writes into a pipe: most programs don't tell when a full disk has cut their
    // file off.
    std::string Run(const std::vector<std::string>& words, const Place& place) const {
        std::string command;
        for (const std::string& word : words) command += Quoted(word) + " ";
        FILE* pipe = popen((command + "2>" + File("errors")).c_str(), "r");
        if (!pipe) throw std::system_error(errno, std::generic_category(), "can't start " + words[0]);
        std::string output, part(1 << 16, 0);
        while (const size_t count = std::fread(part.data(), 1, part.size(), pipe)) output.append(part, 0, count);
        if (pclose(pipe) != 0) Fail(place, words[0], " says: ", ReadFile(File("errors")).value_or("nothing"));
        return output;
    }

private:
    // The shell hands such a word on as it is, whatever marks stand in it.
    static std::string Quoted(std::string word) {
        for (size_t at = 0; (at = word.find('\'', at)) != std::string::npos; at += 4) word.replace(at, 1, "'\\''");
        return "'" + word + "'";
    }

    fs::path folder_;
};

Samples ToSamples(const std::string& bytes) {
    Samples samples(bytes.size() / sizeof(float));
    std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(float));
    return samples;
}

std::string ToBytes(const Samples& samples) {
    std::string bytes;
    for (float sample : samples) {
        auto value = static_cast<int16_t>(std::lround(std::clamp(sample, -1.f, 1.f) * 32767));
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    return bytes;
}

std::string ToOgg(const Samples& samples, int channels, const Workshop& shop, const Place& place) {
    shop.Write("raw", ToBytes(samples));
    // Without a fixed serial number each build would give other bytes.
    return shop.Run({"oggenc", "-Q", "--serial", "1", "-q", "4", "--raw", "-B", "16", "-C", std::to_string(channels),
                     "-R", std::to_string(kRate), "-o", "-", shop.File("raw")},
                    place);
}

enum class Keep { Deep, High };

// Keeps only what is deeper, or only what is higher than `hertz`: the more often, the steeper.
void Filter(Samples& samples, Keep kept, float hertz) {
    const float share = 1 - std::exp(-2 * std::numbers::pi_v<float> * hertz / kRate);
    float deep = 0;
    for (float& sample : samples) {
        deep += (sample - deep) * share;
        sample = kept == Keep::Deep ? deep : sample - deep;
    }
}

// Returns what the ear takes in: little of the deepest part, and less of the highest. (This is the usual A-weighting.)
Samples Heard(Samples samples) {
    for (float hertz : {20.6f, 20.6f, 107.7f, 737.9f}) Filter(samples, Keep::High, hertz);
    for (float hertz : {12194.f, 12194.f}) Filter(samples, Keep::Deep, hertz);
    return samples;
}

// Returns the loudness of the loudest 50 ms.
float LoudestMoment(const Samples& samples) {
    constexpr size_t kMoment = kRate / 20;
    double sum = 0, most = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        sum += double(samples[i]) * samples[i];
        if (i >= kMoment) sum -= double(samples[i - kMoment]) * samples[i - kMoment];
        most = std::max(most, sum);
    }
    return float(std::sqrt(most / kMoment));
}

// Brings the samples to the wanted loudness. Peaks bend instead of breaking, which gives effects their punch.
void Level(Samples& samples, float loudness, float wanted) {
    if (loudness <= 0) return;
    for (float& sample : samples) {
        sample *= wanted / loudness;
        float over = std::abs(sample) - 0.6f;
        if (over > 0) sample = std::copysign(0.6f + 0.36f * std::tanh(over / 0.36f), sample);
    }
}

// Takes the beginning of a sound away and lets its end lead into what is left.
Samples CutLoop(const Samples& samples) {
    Samples loop(samples.begin() + kSeam, samples.end());
    for (size_t i = 0; i < kSeam; ++i) {
        const float share = float(i + 1) / kSeam;
        float& end = loop[loop.size() - kSeam + i];
        end = end * (1 - share) + samples[i] * share;
    }
    return loop;
}

// A layer that is loud at once would begin with a tick.
void SoftenBeginning(Samples& layer) {
    const auto isHeard = [](float sample) { return sample != 0; };
    const auto start = size_t(std::ranges::find_if(layer, isHeard) - layer.begin());
    const size_t end = std::min(start + kOnset, layer.size());
    for (size_t i = start; i < end; ++i) layer[i] *= float(i - start) / kOnset;
}

// Makes one layer of an effect, which is a line of words for sox.
Samples MakeLayer(const Yaml& line, const Workshop& shop) {
    // -R: else the noise would be another one in each build
    std::vector<std::string> words = {"sox", "-R", "-V1", "-r", std::to_string(kRate), "-n", "-c",
                                      "1",   "-t", "f32", "-"};
    std::istringstream text(line.Text());
    for (std::string word; text >> word;) words.push_back(word);
    Samples layer = ToSamples(shop.Run(words, line.place));

    // A sound swings about zero. What doesn't comes of a mistake in the words.
    const float mean = std::accumulate(layer.begin(), layer.end(), 0.f) / float(std::max<size_t>(layer.size(), 1));
    if (std::abs(mean) > 0.1f) Fail(line.place, "sox makes no sound of this; a sweep is written 200-60, not 200/60");
    SoftenBeginning(layer);
    return layer;
}

// Adds a sound to what is heard already. Both begin at the same moment.
void MixIn(Samples& mixed, const Samples& sound) {
    if (mixed.size() < sound.size()) mixed.resize(sound.size());
    for (size_t i = 0; i < sound.size(); ++i) mixed[i] += sound[i];
}

// Makes one variant of an effect. `layers` is one line for sox, or a list of lines that are heard at once.
Samples MakeEffect(const Yaml& layers, bool isLoop, const Workshop& shop) {
    Samples effect;
    if (layers.kind == Yaml::Kind::List)
        for (const Yaml& line : layers.items) MixIn(effect, MakeLayer(line, shop));
    else
        MixIn(effect, MakeLayer(layers, shop));
    // No speaker of a player gives back the rumble of noise, but it would bend all the rest.
    for (int i = 0; i < 2; ++i) Filter(effect, Keep::High, kRumble);
    // A deep sound can't be made as loud as others without breaking.
    const float loudness = std::max(LoudestMoment(Heard(effect)), LoudestMoment(effect) * kDeepest);
    if (loudness <= 0) Fail(layers.place, "nothing can be heard of this");
    Level(effect, loudness, kLoudness);
    if (!isLoop) return effect;
    if (effect.size() < 4 * kSeam) Fail(layers.place, "this is too short for a loop");
    return CutLoop(effect);
}

// Translates a tune from ABC notation into a MIDI file in the shop's folder, and returns its path.
std::string WriteMidi(const std::string& tune, const char* name, const Workshop& shop, const Place& place) {
    shop.Write("tune.abc", tune);
    const std::string midi = shop.File(name);
    const std::string said = shop.Run({"abc2midi", shop.File("tune.abc"), "-o", midi}, place);
    for (const char* complaint : {"Error", "Warning"}) // such as a bar that is too long
        if (size_t at = said.find(complaint); at != std::string::npos) Fail(place, said.substr(at));
    return midi;
}

struct MidiTiming {
    double lastTick = 0, quarter = 500000; // microseconds of a quarter note
};

// Picks the timing out of the lines in which mftext describes the file, such as "Time=960  Meta event, end of track".
MidiTiming ReadTiming(const std::string& midi, const Workshop& shop, const Place& place) {
    MidiTiming timing;
    std::istringstream lines(shop.Run({"mftext", midi}, place));
    for (std::string line; std::getline(lines, line);) {
        if (line.find("end of track") != std::string::npos)
            timing.lastTick = std::max(timing.lastTick, std::atof(line.c_str() + std::strlen("Time=")));
        if (size_t tempo = line.find("quarter-note="); tempo != std::string::npos)
            timing.quarter = std::atof(line.c_str() + tempo + std::strlen("quarter-note="));
    }
    return timing;
}

// Returns the tune with all its parts played twice: P:AABA becomes P:AABAAABA.
std::string PlayedTwice(const std::string& tune, const Place& place) {
    const std::string key = "\nP:";
    const size_t line = tune.find(key);
    if (line == std::string::npos) Fail(place, "the line with the form is missing, such as P:AABA");
    const size_t form = line + key.size(), end = tune.find_first_of("\r\n%", form);
    std::string twice = tune;
    twice.insert(form, tune.substr(form, end - form));
    return twice;
}

// Returns the number of samples in a tune for two ears. Its MIDI file ends a little beyond the last bar. So the exact
// length is what a second time adds to the first.
size_t LengthOf(const MidiTiming& once, const MidiTiming& twice) {
    constexpr double kTicks = 480; // in a quarter note, as abc2midi writes them
    return 2 * size_t(std::llround((twice.lastTick - once.lastTick) / kTicks * once.quarter / 1e6 * kRate));
}

// Returns the loudness of the whole, and not of a moment.
float MeanLoudness(const Samples& samples) {
    double sum = 0;
    for (float sample : samples) sum += double(sample) * sample;
    return float(std::sqrt(sum / double(samples.size())));
}

// Plays a tune from a file in ABC notation, cut so that it can begin again at once when it has ended.
Samples MakeTune(const std::string& path, const Workshop& shop, std::set<std::string>& used) {
    const Place place{std::make_shared<const std::string>(path)};
    const std::optional<std::string> tune = ReadFile(path);
    if (!tune) Fail(place, "the file can't be read");
    used.insert(path);
    const std::string twice = WriteMidi(PlayedTwice(*tune, place), "twice.mid", shop, place);
    const std::string once = WriteMidi(*tune, "once.mid", shop, place);
    const size_t length = LengthOf(ReadTiming(once, shop, place), ReadTiming(twice, shop, place));

    // Only the instruments that play are unpacked, which halves time and memory.
    Samples samples =
        ToSamples(shop.Run({"fluidsynth", "-ni", "-q", "-r", std::to_string(kRate), "-g", "0.5", "-T", "raw", "-O",
                            "float", "-o", "synth.dynamic-sample-loading=1", "-F", "-", kInstruments, once},
                           place));
    if (length == 0 || samples.size() < length) Fail(place, "this tune has no notes in its last bars");
    // What rings on after the tune's end is heard over its beginning.
    for (size_t i = length; i < samples.size(); ++i) samples[i % length] += samples[i];
    samples.resize(length);
    Level(samples, MeanLoudness(samples), kTuneLoudness);
    return samples;
}

Json Range(const Yaml& value) {
    if (value.kind != Yaml::Kind::List || value.items.size() != 2)
        Fail(value.place, "expected two numbers: [0.9, 1.1]");
    return {value.items[0].Number(), value.items[1].Number()};
}

// By a parameter the game changes a sound at each playing, such as a grenade's bounce by its force.
Json DescribeParameter(const std::string& name, const Yaml& parameter) {
    parameter.ExpectKeys({"range", "volume", "pitch", "groups"});
    Json description = {{"name", name}};
    for (const char* key : {"range", "volume", "pitch"})
        if (const Yaml* value = parameter.Find(key)) description[key] = Range(*value);
    if (const Yaml* groups = parameter.Find("groups")) description["groups"] = groups->Whole();
    return description;
}

// Returns what the sound's document says about how the game plays it.
Json DescribePlaying(const Yaml& sound) {
    Json description = Json::object();
    for (const char* key : {"volume", "fade"})
        if (const Yaml* value = sound.Find(key)) description[key] = value->Number();
    if (const Yaml* value = sound.Find("pitch")) description["pitch"] = Range(*value);
    if (const Yaml* value = sound.Find("distance")) description["distances"] = Range(*value);
    if (const Yaml* parameters = sound.Find("parameters")) {
        parameters->Expect(Yaml::Kind::Map);
        for (size_t i = 0; i < parameters->keys.size(); ++i)
            description["parameters"].push_back(DescribeParameter(parameters->keys[i], parameters->items[i]));
    }
    return description;
}

// The game plays one of an effect's variants at random.
std::vector<Samples> MakeVariants(const Yaml& sound, bool isLoop, const Workshop& shop) {
    const Yaml* list = sound.Find("variants");
    if (!list) return {MakeEffect(sound.At("layers"), isLoop, shop)};
    std::vector<Samples> variants;
    for (const Yaml& layers : list->Expect(Yaml::Kind::List).items)
        variants.push_back(MakeEffect(layers, isLoop, shop));
    return variants;
}

void MakeSound(const Yaml& sound, const std::string& folder, BundleWriter& to, std::set<std::string>& used) {
    sound.ExpectKeys(
        {"sound", "layers", "variants", "tune", "volume", "pitch", "distance", "loop", "fade", "parameters"});
    const std::string& name = sound.At("sound").Text();
    if (!name.starts_with("event:/")) Fail(sound.place, "a sound's name begins with event:/");
    const Yaml* tune = sound.Find("tune");
    const bool isLoop = tune || (sound.Find("loop") && sound.Find("loop")->Flag());
    const bool isOfScreens = name.starts_with("event:/UserInterface/");
    Json description = DescribePlaying(sound);
    description["loop"] = isLoop;
    description["placed"] = !tune && !isOfScreens; // heard from where it is in the room

    const Workshop shop;
    const std::vector<Samples> variants = tune ? std::vector<Samples>{MakeTune(folder + "/" + tune->Text(), shop, used)}
                                               : MakeVariants(sound, isLoop, shop);

    const int channels = tune ? 2 : 1;
    const auto isLong = [&](const Samples& samples) { return samples.size() > kLongestEffect * size_t(channels); };
    const bool isStreamed = std::ranges::any_of(variants, isLong);
    description["streamed"] = isStreamed;
    for (size_t i = 0; i < variants.size(); ++i) {
        description["lengths"].push_back(double(variants[i].size()) / channels / kRate);
        const std::string bytes = isStreamed ? ToOgg(variants[i], channels, shop, sound.place) : ToBytes(variants[i]);
        to.Add("sound", Join(name, "#", i), std::string_view(bytes));
    }
    to.Add("sound", name, description);
}
}

void MakeSounds(const std::string& path, BundleWriter& to, Faults& faults, std::set<std::string>& used) {
    used.insert(path);
    faults.Try([&] {
        for (const Yaml& sound : Yaml::Read(path))
            if (sound.Find("sound")) faults.Try([&] { MakeSound(sound, fs::path(path).parent_path(), to, used); });
    });
}
