#pragma once
#include "engine/log.h"

#include <nlohmann/json.hpp>

#include <memory>
#include <stdexcept>

using Json = nlohmann::json;

// A place in a content file, for messages.
struct Place {
    std::shared_ptr<const std::string> file;
    int line = 0; // 0 when the whole file is meant
};

// What is wrong with the content: where, and what to do about it.
struct ContentFault : std::runtime_error {
    using runtime_error::runtime_error;
};
std::string Message(const Place& place, const std::string& text);
template <class... Parts> [[noreturn]] void Fail(const Place& place, const Parts&... parts) {
    throw ContentFault(Message(place, Join(parts...)));
}

// Collects faults, so that one build shows all of them.
class Faults {
public:
    std::vector<std::string> list;

    template <class Work> void Try(Work&& work) {
        try {
            work();
        } catch (const ContentFault& fault) {
            if (std::find(list.begin(), list.end(), fault.what()) == list.end()) list.emplace_back(fault.what());
        }
    }
};

// One value of a YAML file. The parser in use takes a key given twice, and 010 for 8, without a word; this doesn't.
class Yaml {
public:
    enum class Kind { Empty, Text, List, Map };

    Kind kind = Kind::Empty;
    Place place;
    std::string text;
    bool isQuoted = false;
    std::vector<std::string> keys; // of a map, beside its items
    std::vector<Yaml> items;

    static std::vector<Yaml> Parse(const std::string& text, const std::string& file); // one for each document
    static std::vector<Yaml> Read(const std::string& path);
    static Yaml Word(std::string text, const Place& place) { return {Kind::Text, place, std::move(text)}; }

    void MoveTo(const Place& newPlace) { // with all that is in it
        place = newPlace;
        for (Yaml& item : items) item.MoveTo(newPlace);
    }

    const Yaml* Find(std::string_view key) const;
    const Yaml& At(std::string_view key) const;
    // Faults unless every key is one of these.
    void ExpectKeys(std::initializer_list<std::string_view> known) const;

    const Yaml& Expect(Kind wanted) const;
    double Number() const;
    int Whole() const;
    bool Flag() const;
    const std::string& Text() const;
    Json ToJson() const; // as it stands

    std::string Describe() const; // for messages: what stands here
private:
    bool IsNumber() const;
    bool IsFlag() const { return kind == Kind::Text && !isQuoted && (text == "true" || text == "false"); }
};

// ". Did you mean 'speed'?" or, when nothing comes near, the names to choose from.
std::string Suggest(std::string_view wrong, const std::vector<std::string>& names);
