#pragma once
#include "engine/net/network.h"

// The messages between players and the room server: a kind, then its values in order, low byte first. The receiver
// drops any malformed message.
namespace protocol {
constexpr uint32_t kVersion = 3;
constexpr size_t kLongestText = 64, kMostProperties = 8, kMostMembers = 8;
constexpr size_t kMostListed = 500; // rooms that players see
constexpr size_t kLongestRoom = (1 + 2 * kMostProperties) * (1 + kLongestText) + 3;
constexpr size_t kLongestToServer = 2048, kLongestToPlayer = kMostListed * kLongestRoom + 3;

enum class Ask : uint8_t { Greet, JoinLobby, Create, Join, SetProperties, Raise, Remove, Count };
enum class Say : uint8_t {
    Welcome,
    LobbyJoined,
    Rooms,
    Created,
    Joined,
    CreateFailed,
    JoinFailed,
    Entered,
    Away,
    Gone,
    Properties,
    Event,
    Count
};

// Returns how many bytes a letter in UTF-8 has when it begins with this one, or 0 when no letter does.
inline size_t LetterLength(unsigned first) {
    if (first < 0x80) return 1;
    if (first < 0xC2) return 0;
    if (first < 0xE0) return 2;
    if (first < 0xF0) return 3;
    if (first < 0xF5) return 4;
    return 0;
}

// Behind some first bytes not every second one may follow.
inline bool CanFollow(unsigned first, unsigned second) {
    switch (first) {
    case 0xE0: return second >= 0xA0; // else two bytes would do
    case 0xED: return second <= 0x9F; // else it is half a letter of UTF-16
    case 0xF0: return second >= 0x90; // else three bytes would do
    case 0xF4: return second <= 0x8F; // else it lies behind the last letter of Unicode
    default: return true;
    }
}

// Readable text in UTF-8, without control characters: names of peers end up on the screen, in logs and in records.
inline bool IsPlainText(std::string_view text) {
    const auto byte = [&](size_t at) { return at < text.size() ? static_cast<unsigned char>(text[at]) : 0u; };
    size_t at = 0;
    while (at < text.size()) {
        const unsigned first = byte(at);
        const size_t length = LetterLength(first);
        const bool isControl = first < ' ' || first == 127;
        if (length == 0 || isControl || !CanFollow(first, byte(at + 1))) return false;
        for (size_t next = 1; next < length; ++next) {
            const bool continuesLetter = (byte(at + next) & 0xC0) == 0x80;
            if (!continuesLetter) return false;
        }
        at += length;
    }
    return true;
}

class Writer {
public:
    template <class Kind> explicit Writer(Kind kind) : bytes(1, char(kind)) {}
    std::string bytes;

    template <class T> Writer& Number(T value) {
        for (size_t i = 0; i < sizeof(T); ++i) bytes += char(uint64_t(value) >> (8 * i));
        return *this;
    }
    Writer& Text(std::string_view text) {
        if (text.size() > kLongestText) {
            size_t end = kLongestText;
            while (end > 0 && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80) --end; // between two letters
            text = text.substr(0, end);
        }
        Number(uint8_t(text.size()));
        bytes += text;
        return *this;
    }
    Writer& Texts(const RoomProperties& properties) {
        Number(uint8_t(std::min(properties.size(), kMostProperties)));
        size_t count = 0;
        for (const auto& [key, value] : properties)
            if (count++ < kMostProperties) Text(key).Text(value);
        return *this;
    }
    Writer& Member(const RoomMember& member) {
        return Number(int32_t(member.number)).Number(member.user).Number(uint8_t(member.isAway)).Text(member.name);
    }
    Writer& Room(const RoomInfo& room) {
        return Text(room.name).Texts(room.properties).Number(uint8_t(room.members)).Number(uint8_t(room.most));
    }
};

// Reading past the end, or a text with control characters, makes the whole message invalid.
class Reader {
public:
    explicit Reader(std::string_view bytes) : rest_(bytes) {}

    template <class T> T Number() {
        if (rest_.size() < sizeof(T)) return Fail(), T();
        uint64_t value = 0;
        for (size_t i = 0; i < sizeof(T); ++i) value |= uint64_t(static_cast<unsigned char>(rest_[i])) << (8 * i);
        rest_.remove_prefix(sizeof(T));
        return T(value);
    }
    std::string Text() {
        size_t length = Number<uint8_t>();
        if (length > kLongestText || length > rest_.size()) return Fail(), "";
        std::string text(rest_.substr(0, length));
        rest_.remove_prefix(length);
        if (!IsPlainText(text)) Fail();
        return text;
    }
    RoomProperties Texts() {
        RoomProperties properties;
        size_t count = Number<uint8_t>();
        if (count > kMostProperties) Fail();
        for (size_t i = 0; i < count && valid_; ++i) {
            std::string key = Text();
            properties[key] = Text();
        }
        return properties;
    }
    RoomMember Member() {
        RoomMember member{Number<int32_t>(), Number<uint64_t>()};
        member.isAway = Number<uint8_t>() != 0;
        member.name = Text();
        if (member.number < 1) Fail();
        return member;
    }
    RoomInfo Room() {
        RoomInfo room{Text(), Texts()};
        room.members = Number<uint8_t>();
        room.most = Number<uint8_t>();
        return room;
    }
    std::string_view Rest() { return std::exchange(rest_, {}); }

    bool IsValid() const { return valid_; }
    bool IsComplete() const { return valid_ && rest_.empty(); }

private:
    void Fail() {
        valid_ = false;
        rest_ = {};
    }
    std::string_view rest_;
    bool valid_ = true;
};
}
