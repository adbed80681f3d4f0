/*
 * Turns YAML text into trees of Yaml values, one per document, and gives checked access to them.
 * yaml-cpp reports each scalar, list and map as an event; Reader puts the finished values together
 * on a stack, and Parse hands out its documents. The accessors then check a value's kind or
 * spelling when it is asked for. What doesn't fit ends in Fail, which throws a ContentFault naming
 * the file and, where known, the line.
 */
#include "yaml.h"

#include "engine/data/files.h"

#include <nlohmann/json.hpp>
#include <yaml-cpp/eventhandler.h>
#include <yaml-cpp/exceptions.h>
#include <yaml-cpp/parser.h>

#include <charconv>
#include <numeric>
#include <regex>
#include <sstream>

namespace {
class Reader final : public YAML::EventHandler {
public:
    Reader(std::shared_ptr<const std::string> file) : file_(std::move(file)) {}
    std::vector<Yaml> documents;

    void OnDocumentStart(const YAML::Mark&) override {}
    void OnDocumentEnd() override {}
    void OnNull(const YAML::Mark& mark, YAML::anchor_t) override { Put(Make(mark, Yaml::Kind::Empty)); }
    void OnAlias(const YAML::Mark& mark, YAML::anchor_t) override {
        Fail({file_, mark.line + 1},
             "'*' repeats another value here, which content doesn't do: use extends, or quotes");
    }
    // yaml-cpp gives a scalar without a tag of its own the tag "!" if it was quoted and "?" if it
    // was plain. Only this tells "10" in quotes, a text, from a bare 10.
    void OnScalar(const YAML::Mark& mark, const std::string& tag, YAML::anchor_t, const std::string& text) override {
        Yaml value = Make(mark, Yaml::Kind::Text);
        value.text = text;
        value.isQuoted = tag == "!";
        Put(std::move(value));
    }
    void OnSequenceStart(const YAML::Mark& mark, const std::string&, YAML::anchor_t,
                         YAML::EmitterStyle::value) override {
        open_.push_back({Make(mark, Yaml::Kind::List), {}});
    }
    void OnMapStart(const YAML::Mark& mark, const std::string&, YAML::anchor_t, YAML::EmitterStyle::value) override {
        open_.push_back({Make(mark, Yaml::Kind::Map), {}});
    }
    void OnSequenceEnd() override { Close(); }
    void OnMapEnd() override { Close(); }

private:
    // A list or map whose end hasn't been read yet. While `key` is empty, the next thing a map
    // receives is a key.
    struct Open {
        Yaml value;
        std::optional<std::string> key; // of a map's next value
    };
    std::shared_ptr<const std::string> file_;
    // Innermost last. A list or map joins its parent only when it ends, so it is complete by then.
    std::vector<Open> open_;

    Yaml Make(const YAML::Mark& mark, Yaml::Kind kind) const {
        Yaml value;
        value.kind = kind;
        // The parser counts lines from 0, while a Place counts from 1 and keeps 0 for the whole
        // file.
        value.place = {file_, mark.line + 1};
        return value;
    }
    void Close() {
        // The value must leave the stack before Put, which takes the last open entry as the
        // parent.
        Yaml value = std::move(open_.back().value);
        open_.pop_back();
        Put(std::move(value));
    }
    // Puts a value into the list or map that is being read. Of a map the parser tells key and value in turn.
    void Put(Yaml value) {
        // With nothing open, the value is a whole document. For "a: [1, 2]" the map opens, "a"
        // becomes its key, the list opens and takes 1 and 2, and the list's end puts it into the
        // map under "a".
        if (open_.empty()) return documents.push_back(std::move(value));
        Open& parent = open_.back();
        const bool isKey = parent.value.kind == Yaml::Kind::Map && !parent.key;
        if (isKey) {
            ExpectNewKey(parent.value, value);
            parent.key = value.text;
            return;
        }
        // The name is added only together with its value, so in a map keys[i] always belongs to
        // items[i]. A list has no key, and only its items grow.
        if (parent.key) parent.value.keys.push_back(*parent.key);
        parent.key.reset();
        parent.value.items.push_back(std::move(value));
    }
    // Earlier pairs are already complete when a key arrives, so Find sees each of them.
    static void ExpectNewKey(const Yaml& map, const Yaml& key) {
        if (key.kind != Yaml::Kind::Text) Fail(key.place, "a key must be a plain word");
        if (const Yaml* first = map.Find(key.text))
            Fail(key.place, "'", key.text, "' stands here a second time (first in line ", first->place.line,
                 "): remove one of them");
    }
};

// Returns how many letters must be added, removed or changed to make one word of the other (the Levenshtein distance).
size_t CountTypos(std::string_view written, std::string_view meant) {
    // Typos between what is read so far of `written`, and each beginning of `meant`.
    std::vector<size_t> typos(meant.size() + 1);
    // Before any letter is read, reaching the first j letters of `meant` takes j additions.
    std::iota(typos.begin(), typos.end(), 0);
    for (size_t i = 0; i < written.size(); ++i) {
        const std::vector<size_t> before = typos; // without the letter i
        typos[0] = i + 1;
        for (size_t j = 0; j < meant.size(); ++j) {
            const bool isSame = std::tolower(written[i]) == std::tolower(meant[j]);
            // The cheapest of three ways counts: letter i stands for letter j, letter i is too
            // many, or letter j was left out. For "ab" and "b" the row goes from 0 1 to 1 1 and
            // then 2 1, so the result is 1.
            const size_t changed = before[j] + (isSame ? 0 : 1);
            const size_t extra = before[j + 1] + 1, missing = typos[j] + 1;
            typos[j + 1] = std::min({changed, extra, missing});
        }
    }
    return typos.back();
}
}

std::string Message(const Place& place, const std::string& text) {
    std::string file = place.file ? *place.file : "content";
    return place.line ? Join(file, ":", place.line, ": ", text) : Join(file, ": ", text);
}

std::vector<Yaml> Yaml::Parse(const std::string& text, const std::string& file) {
    // All places of the file share this one string, which lives as long as any of them.
    auto name = std::make_shared<const std::string>(file);
    Reader reader(name);
    std::istringstream stream(text);
    try {
        YAML::Parser parser(stream);
        while (parser.HandleNextDocument(reader)) {
        }
    } catch (const YAML::ParserException& error) {
        // Only the parser's own errors are reworded here. A ContentFault thrown by Reader passes
        // through with its own place.
        Fail({name, error.mark.line + 1}, "this can't be read: ", error.msg,
             ". Check indentation, brackets and quotes");
    }
    return std::move(reader.documents);
}

std::vector<Yaml> Yaml::Read(const std::string& path) {
    std::optional<std::string> text = ReadFile(path);
    if (!text) Fail({std::make_shared<const std::string>(path)}, "the file can't be read");
    return Parse(*text, path);
}

// Returns null for a missing key, and also for a value that isn't a map, since that has no keys.
// The pointer leads into `items` and holds only while these stay unchanged.
const Yaml* Yaml::Find(std::string_view key) const {
    for (size_t i = 0; i < keys.size(); ++i)
        if (keys[i] == key) return &items[i];
    return nullptr;
}

const Yaml& Yaml::At(std::string_view key) const {
    Expect(Kind::Map);
    const Yaml* found = Find(key);
    if (!found) Fail(place, "'", key, "' is missing here");
    return *found;
}

void Yaml::ExpectKeys(std::initializer_list<std::string_view> known) const {
    Expect(Kind::Map);
    for (size_t i = 0; i < keys.size(); ++i)
        if (std::find(known.begin(), known.end(), keys[i]) == known.end())
            Fail(items[i].place, "'", keys[i], "' means nothing here", Suggest(keys[i], {known.begin(), known.end()}));
}

const Yaml& Yaml::Expect(Kind wanted) const {
    // In the order of Kind, whose number picks the word; a change to one needs the same change to
    // the other.
    constexpr const char* kWords[] = {"nothing", "a single value", "a list", "names with values"};
    if (kind != wanted) Fail(place, "expected ", kWords[int(wanted)], ", found ", Describe());
    return *this;
}

// Returns true for numbers as JSON writes them: no plus or point in front, no leading zeros.
bool Yaml::IsNumber() const {
    if (kind != Kind::Text || isQuoted || text.empty()) return false;
    const char *from = text.data(), *end = from + text.size(), *digits = from + (*from == '-');
    // Refuses a lone "-", and "1." or ".5", which end or begin with a point.
    if (digits == end || !std::isdigit(*digits) || !std::isdigit(end[-1])) return false;
    if (*digits == '0' && digits + 1 < end && std::isdigit(digits[1])) return false;
    double value;
    // The whole text must be used up: in "1.2.3" reading stops after 1.2, so it is no number.
    return std::from_chars(from, end, value).ptr == end;
}

double Yaml::Number() const {
    if (!IsNumber()) {
        std::string hint =
            kind == Kind::Text && text.size() > 1 && text[0] == '0' ? ". Write it without leading zeros" : "";
        Fail(place, "expected a number such as 10 or 0.5, found ", Describe(), hint);
    }
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

int Yaml::Whole() const {
    double value = Number();
    // 10.0 and 1e3 pass, as only the value counts; 0.5 would be cut to 0 and fails.
    if (value != int(value)) Fail(place, "expected a whole number, found ", Describe());
    return int(value);
}

bool Yaml::Flag() const {
    if (!IsFlag()) Fail(place, "expected true or false, found ", Describe());
    return text == "true";
}

// Takes any scalar, so a bare 10 or true comes back as it was written.
const std::string& Yaml::Text() const {
    if (kind != Kind::Text) Fail(place, "expected a text, found ", Describe());
    return text;
}

Json Yaml::ToJson() const {
    if (kind == Kind::Empty) return nullptr;
    if (kind == Kind::List) {
        Json list = Json::array();
        for (const Yaml& item : items) list.push_back(item.ToJson());
        return list;
    }
    if (kind == Kind::Map) {
        Json map = Json::object();
        for (size_t i = 0; i < keys.size(); ++i) map[keys[i]] = items[i].ToJson();
        return map;
    }
    if (IsFlag()) return Flag();
    if (!IsNumber()) {
        // Bare words such as +3, .5, 010, 1.2.3 or yes could be taken in more than one way, so
        // they fault instead of silently becoming texts. In quotes they pass.
        static const std::regex doubtful(R"([-+]?\.?[0-9][0-9.]*|yes|no|on|off|Yes|No|On|Off|True|False)");
        if (!isQuoted && std::regex_match(text, doubtful))
            Fail(place, "'", text, "' may be meant as a number, a switch or a text: write it as 10, true or \"", text,
                 "\"");
        return text;
    }
    double value = Number();
    // 10 becomes an integer, while 10.0 and 1e3 stay floating-point because of how they are
    // written.
    if (value == double(int64_t(value)) && text.find_first_of(".eE") == std::string::npos) return int64_t(value);
    return value;
}

std::string Yaml::Describe() const {
    if (kind == Kind::Empty) return "nothing";
    if (kind == Kind::List) return "a list";
    if (kind == Kind::Map) return "names with values";
    return isQuoted ? "the text \"" + text + "\"" : "'" + text + "'";
}

std::string Suggest(std::string_view wrong, const std::vector<std::string>& names) {
    const std::string* best = nullptr;
    // Allows a third of the word's length in typos, but at least 2: up to 2 for "sped", 4 for a
    // word of 12 letters. `least` then sinks with each better name, and of equally near ones the
    // first wins.
    size_t least = std::max<size_t>(2, wrong.size() / 3) + 1;
    for (const std::string& name : names)
        if (const size_t typos = CountTypos(wrong, name); typos < least) {
            least = typos;
            best = &name;
        }
    if (best) return ". Did you mean '" + *best + "'?";
    if (names.empty()) return "";
    std::string all;
    for (size_t i = 0; i < std::min<size_t>(names.size(), 20); ++i) all += (i ? ", " : "") + names[i];
    return ". There is: " + all + (names.size() > 20 ? ", ..." : "");
}
