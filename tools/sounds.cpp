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

    // Gives back what the program wrote. Every word reaches it as it is, whatever marks stand in it. It writes into a
    // pipe: most programs don't tell when a full disk has cut their file off.
    std::string Run(const std::vector<std::string>& words, const Place& place) const {
        std::string command;
        for (std::string word : words) {
            for (size_t at = 0; (at = word.find('\'', at)) != std::string::npos; at += 4) word.replace(at, 1, "'\\''");
            command += "'" + word + "' ";
        }
        FILE* pipe = popen((command + "2>" + File("errors")).c_str(), "r");
        if (!pipe) throw std::system_error(errno, std::generic_category(), "can't start " + words[0]);
        std::string output, part(1 << 16, 0);
        while (const size_t count = std::fread(part.data(), 1, part.size(), pipe)) output.append(part, 0, count);
        if (pclose(pipe) != 0) Fail(place, words[0], " says: ", ReadFile(File("errors")).value_or("nothing"));
        return output;
    }

private:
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

// Takes away what is deeper than `hertz`, or keeps only that: the more often, the steeper.
void Filter(Samples& samples, float hertz, bool isDeepKept) {
    const float share = 1 - std::exp(-2 * std::numbers::pi_v<float> * hertz / kRate);
    float deep = 0;
    for (float& sample : samples) {
        deep += (sample - deep) * share;
        sample = isDeepKept ? deep : sample - deep;
    }
}

// Returns what the ear takes in: little of the deepest part, and less of the highest. (This is the usual A-weighting.)
Samples Heard(Samples samples) {
    for (float hertz : {20.6f, 20.6f, 107.7f, 737.9f}) Filter(samples, hertz, false);
    for (float hertz : {12194.f, 12194.f}) Filter(samples, hertz, true);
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

// Makes one variant of an effect: all its layers at once, each a line of words for sox.
Samples MakeEffect(const Yaml& layers, bool isLoop, const Workshop& shop) {
    Samples mixed;
    auto add = [&](const Yaml& line) {
        // -R: else the noise would be another one in each build
        std::vector<std::string> words = {"sox", "-R", "-V1", "-r", std::to_string(kRate), "-n", "-c",
                                          "1",   "-t", "f32", "-"};
        std::istringstream text(line.Text());
        for (std::string word; text >> word;) words.push_back(word);
        Samples layer = ToSamples(shop.Run(words, line.place));
        float mean = std::accumulate(layer.begin(), layer.end(), 0.f) / float(std::max<size_t>(layer.size(), 1));
        if (std::abs(mean) > 0.1f)
            Fail(line.place, "sox makes no sound of this; a sweep is written 200-60, not 200/60");
        const auto start =
            size_t(std::ranges::find_if(layer, [](float sample) { return sample != 0; }) - layer.begin());
        for (size_t i = start; i < std::min(start + kOnset, layer.size()); ++i) layer[i] *= float(i - start) / kOnset;
        if (mixed.size() < layer.size()) mixed.resize(layer.size());
        for (size_t i = 0; i < layer.size(); ++i) mixed[i] += layer[i];
    };
    if (layers.kind == Yaml::Kind::List)
        for (const Yaml& line : layers.items) add(line);
    else
        add(layers);
    // No speaker of a player gives back the rumble of noise, but it would bend all the rest.
    for (int i = 0; i < 2; ++i) Filter(mixed, kRumble, false);
    // A deep sound can't be made as loud as others without breaking.
    const float loudness = std::max(LoudestMoment(Heard(mixed)), LoudestMoment(mixed) * kDeepest);
    if (loudness <= 0) Fail(layers.place, "nothing can be heard of this");
    Level(mixed, loudness, kLoudness);
    if (isLoop) {
        if (mixed.size() < 4 * kSeam) Fail(layers.place, "this is too short for a loop");
        return CutLoop(mixed);
    }
    return mixed;
}

// What mftext tells of a tune: its last tick and the microseconds of a quarter note.
struct Midi {
    double lastTick = 0, quarter = 500000;
};
Midi WriteMidi(const std::string& tune, const Workshop& shop, const Place& place) {
    shop.Write("tune.abc", tune);
    std::string said = shop.Run({"abc2midi", shop.File("tune.abc"), "-o", shop.File("tune.mid")}, place);
    for (const char* complaint : {"Error", "Warning"}) // such as a bar that is too long
        if (size_t at = said.find(complaint); at != std::string::npos) Fail(place, said.substr(at));
    std::istringstream lines(shop.Run({"mftext", shop.File("tune.mid")}, place));
    Midi midi;
    for (std::string line; std::getline(lines, line);) {
        if (line.find("end of track") != std::string::npos)
            midi.lastTick = std::max(midi.lastTick, std::atof(line.c_str() + std::strlen("Time=")));
        if (size_t tempo = line.find("quarter-note="); tempo != std::string::npos)
            midi.quarter = std::atof(line.c_str() + tempo + std::strlen("quarter-note="));
    }
    return midi;
}

// What rings on after the tune's end is heard over its beginning.
Samples MakeTune(const std::string& path, const Workshop& shop, std::set<std::string>& used) {
    constexpr double kTicks = 480; // in a quarter note, as abc2midi writes them
    const Place place{std::make_shared<const std::string>(path)};
    const std::optional<std::string> tune = ReadFile(path);
    if (!tune) Fail(place, "the file can't be read");
    used.insert(path);
    const size_t form = tune->find("\nP:") + 3;
    if (form < 3) Fail(place, "the line with the form is missing, such as P:AABA");
    // The last tick lies a little beyond the last bar. What a second time adds is the exact length.
    std::string again = *tune;
    again.insert(form, tune->substr(form, tune->find_first_of("\r\n%", form) - form));
    const Midi twice = WriteMidi(again, shop, place), once = WriteMidi(*tune, shop, place);
    const auto length =
        2 * size_t(std::llround((twice.lastTick - once.lastTick) / kTicks * once.quarter / 1e6 * kRate));
    // Only the instruments that play are unpacked, which halves time and memory.
    Samples samples = ToSamples(
        shop.Run({"fluidsynth", "-ni", "-q", "-r", std::to_string(kRate), "-g", "0.5", "-T", "raw", "-O", "float", "-o",
                  "synth.dynamic-sample-loading=1", "-F", "-", kInstruments, shop.File("tune.mid")},
                 place));
    if (length == 0 || samples.size() < length) Fail(place, "this tune has no notes in its last bars");
    for (size_t i = length; i < samples.size(); ++i) samples[i % length] += samples[i];
    samples.resize(length);
    double sum = 0;
    for (float sample : samples) sum += double(sample) * sample;
    Level(samples, float(std::sqrt(sum / double(samples.size()))), kTuneLoudness);
    return samples;
}

Json Range(const Yaml& value) {
    if (value.kind != Yaml::Kind::List || value.items.size() != 2)
        Fail(value.place, "expected two numbers: [0.9, 1.1]");
    return {value.items[0].Number(), value.items[1].Number()};
}

void MakeSound(const Yaml& sound, const std::string& folder, BundleWriter& to, std::set<std::string>& used) {
    sound.ExpectKeys(
        {"sound", "layers", "variants", "tune", "volume", "pitch", "distance", "loop", "fade", "parameters"});
    const std::string& name = sound.At("sound").Text();
    if (!name.starts_with("event:/")) Fail(sound.place, "a sound's name begins with event:/");
    Workshop shop;
    const Yaml* tune = sound.Find("tune");
    bool isLoop = tune || (sound.Find("loop") && sound.Find("loop")->Flag());
    Json description = {{"loop", isLoop}, {"placed", !tune && !name.starts_with("event:/UserInterface/")}};
    for (const char* key : {"volume", "fade"})
        if (const Yaml* value = sound.Find(key)) description[key] = value->Number();
    if (const Yaml* value = sound.Find("pitch")) description["pitch"] = Range(*value);
    if (const Yaml* value = sound.Find("distance")) description["distances"] = Range(*value);
    if (const Yaml* parameters = sound.Find("parameters"))
        for (size_t i = 0; i < parameters->Expect(Yaml::Kind::Map).keys.size(); ++i) {
            const Yaml& from = parameters->items[i];
            from.ExpectKeys({"range", "volume", "pitch", "groups"});
            Json parameter = {{"name", parameters->keys[i]}};
            for (const char* key : {"range", "volume", "pitch"})
                if (const Yaml* value = from.Find(key)) parameter[key] = Range(*value);
            if (const Yaml* groups = from.Find("groups")) parameter["groups"] = groups->Whole();
            description["parameters"].push_back(parameter);
        }

    std::vector<Samples> variants;
    if (tune)
        variants.push_back(MakeTune(folder + "/" + tune->Text(), shop, used));
    else if (const Yaml* list = sound.Find("variants"))
        for (const Yaml& layers : list->Expect(Yaml::Kind::List).items)
            variants.push_back(MakeEffect(layers, isLoop, shop));
    else
        variants.push_back(MakeEffect(sound.At("layers"), isLoop, shop));
    const size_t channels = tune ? 2 : 1;
    bool isStreamed = std::any_of(variants.begin(), variants.end(),
                                  [&](const Samples& samples) { return samples.size() > kLongestEffect * channels; });
    description["streamed"] = isStreamed;
    for (size_t i = 0; i < variants.size(); ++i) {
        description["lengths"].push_back(double(variants[i].size()) / double(channels) / kRate);
        to.Add(
            "sound", Join(name, "#", i),
            std::string_view(isStreamed ? ToOgg(variants[i], int(channels), shop, sound.place) : ToBytes(variants[i])));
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
