#include "coop/messages/multiplayer_message.h"

#include "coop/torvex_multiplayer.h"
#include "engine/log.h"

#include <bit>
#include <cstring>
#include <locale>

// How the types of fields look on the wire: numbers with the low byte first, texts as UTF-16.
struct WireType {
    std::type_index type;
    void (*write)(std::string& packet, const void* value);
    void (*read)(std::string_view& packet, void* value);
    bool (*isSane)(const void* value);
};

namespace {
using Utf16 = std::codecvt<char16_t, char8_t, std::mbstate_t>;

std::string_view TakeBytes(std::string_view& packet, size_t count) {
    if (count > packet.size()) throw GameError(Join("a packet ends ", count - packet.size(), " bytes too early"));
    std::string_view bytes = packet.substr(0, count);
    packet.remove_prefix(count);
    return bytes;
}

static_assert(std::endian::native == std::endian::little);
template <class T> void Put(std::string& packet, const T& value) {
    packet.append(reinterpret_cast<const char*>(&value), sizeof(T));
}
template <class T> void Take(std::string_view& packet, T& value) {
    std::memcpy(&value, TakeBytes(packet, sizeof(T)).data(), sizeof(T));
}
void Take(std::string_view& packet, bool& value) {
    value = TakeBytes(packet, 1)[0] != 0;
}

// The count of a list comes from the other device: the bytes are there before anything is made for them.
std::string_view TakeList(std::string_view& packet, size_t elementSize) {
    int32_t count;
    Take(packet, count);
    if (count < 0) throw GameError("a list of negative length");
    return TakeBytes(packet, size_t(count) * elementSize);
}
template <class T> void Put(std::string& packet, const std::vector<T>& list) {
    Put(packet, int32_t(list.size()));
    packet.append(reinterpret_cast<const char*>(list.data()), list.size() * sizeof(T));
}
template <class T> void Take(std::string_view& packet, std::vector<T>& list) {
    std::string_view bytes = TakeList(packet, sizeof(T));
    list.resize(bytes.size() / sizeof(T));
    if (!list.empty()) std::memcpy(list.data(), bytes.data(), bytes.size());
}

// Returns the UTF-8 text in UTF-16. A broken one ends where it breaks.
std::u16string ToUtf16(const std::string& text) {
    std::u16string wide(text.size(), 0); // it never has more units than the text has bytes
    std::mbstate_t state{};
    const auto* start = reinterpret_cast<const char8_t*>(text.data());
    const char8_t* readTo = start;     // the call moves it
    char16_t* writtenTo = wide.data(); // this, too
    std::use_facet<Utf16>(std::locale::classic())
        .in(state, start, start + text.size(), readTo, wide.data(), wide.data() + wide.size(), writtenTo);
    wide.resize(size_t(writtenTo - wide.data()));
    return wide;
}

// Returns the UTF-16 text in UTF-8. A broken one ends where it breaks.
std::string ToUtf8(const std::u16string& wide) {
    constexpr size_t kMostBytes = 3; // for each unit; a letter of four bytes has two units
    std::string text(wide.size() * kMostBytes, 0);
    std::mbstate_t state{};
    const char16_t* readTo = wide.data(); // the call moves it
    auto* start = reinterpret_cast<char8_t*>(text.data());
    char8_t* writtenTo = start; // this, too
    std::use_facet<Utf16>(std::locale::classic())
        .out(state, wide.data(), wide.data() + wide.size(), readTo, start, start + text.size(), writtenTo);
    text.resize(size_t(writtenTo - start));
    return text;
}

void Put(std::string& packet, const std::string& text) {
    const std::u16string wide = ToUtf16(text);
    const size_t bytes = wide.size() * sizeof(char16_t);
    Put(packet, int32_t(bytes));
    packet.append(reinterpret_cast<const char*>(wide.data()), bytes);
}
void Take(std::string_view& packet, std::string& text) {
    const std::string_view bytes = TakeList(packet, 1);
    if (bytes.size() % sizeof(char16_t) != 0) throw GameError("half a letter at the end of a text");
    std::u16string wide(bytes.size() / sizeof(char16_t), 0);
    if (!wide.empty()) std::memcpy(wide.data(), bytes.data(), bytes.size());
    text = ToUtf8(wide);
}

// Far beyond every room, speed and time, and small enough to be calculated with.
constexpr float kMostAnything = 1e6f;

bool IsSane(const auto&) {
    return true;
}
bool IsSane(float value) {
    return std::abs(value) <= kMostAnything; // not so for what is no number
}
bool IsSane(Vec2 value) {
    return IsSane(value.x) && IsSane(value.y);
}
bool IsSane(const Vec3& value) {
    return IsSane(Vec2(value)) && IsSane(value.z);
}
template <class T> bool IsSane(const std::vector<T>& list) {
    return std::ranges::all_of(list, [](const T& value) { return IsSane(value); });
}

// Describes how values of type T are written into a packet, read and checked: by the Put, Take and IsSane for them.
template <class T> WireType Wire() {
    return {typeid(T), [](std::string& packet, const void* value) { Put(packet, *static_cast<const T*>(value)); },
            [](std::string_view& packet, void* value) { Take(packet, *static_cast<T*>(value)); },
            [](const void* value) { return IsSane(*static_cast<const T*>(value)); }};
}
// Messages can only have fields of these types, whose order here doesn't matter.
const WireType& WireTypeOf(const ValueType& type) {
    static const WireType types[] = {
        Wire<int32_t>(),
        Wire<float>(),
        Wire<uint64_t>(),
        Wire<bool>(),
        Wire<uint16_t>(),
        Wire<uint8_t>(),
        Wire<Vec2>(),
        Wire<Vec3>(),
        Wire<std::string>(),
        Wire<std::vector<uint8_t>>(),
        Wire<std::vector<int32_t>>(),
        Wire<std::vector<Vec2>>(),
    };
    for (const WireType& each : types)
        if (each.type == type.exact) return each;
    throw GameError(Join("Unknown field type ", type.name));
}

std::array<std::unique_ptr<const MessageKind>, Index(TorvexMultiplayer::MessageType::NumTypes)>& Kinds() {
    static std::remove_reference_t<decltype(Kinds())> kinds;
    return kinds;
}
}

// Adds a kind to the list. Each MESSAGE line calls this as the program starts, before main. Returns the kind's code
// only because the call has to fill a constant to run at that time.
int MessageKind::Register(MessageKind kind) {
    for (const Field& field : kind.fields.fields) kind.types.push_back(&WireTypeOf(*field.type));
    std::unique_ptr<const MessageKind>& place = Kinds().at(size_t(kind.code));
    if (place) throw GameError(Join(place->name, " and ", kind.name, " have the same code"));
    place = std::make_unique<MessageKind>(std::move(kind));
    return place->code;
}
// Makes one message of each kind, at the place that is its code.
std::vector<std::unique_ptr<MultiplayerMessage>> MessageKind::MakeAll() {
    std::vector<std::unique_ptr<MultiplayerMessage>> messages(Kinds().size());
    for (const auto& kind : Kinds()) {
        if (!kind) continue;
        messages[size_t(kind->code)] = kind->make();
        messages[size_t(kind->code)]->kind = kind.get();
    }
    return messages;
}

// Returns the message of the kind with this code. There is only one, which is filled again each time that such a
// message is sent or received. Whoever answers one with another of the same kind first copies what he still needs.
MultiplayerMessage& MultiplayerMessage::OnlyOneOfKind(int code) {
    const Ref<TorvexMultiplayer>& hub = TorvexMultiplayer::instance;
    if (hub) return *hub->messagesByCode.at(size_t(code));
    static const auto messagesWithoutHub = MessageKind::MakeAll(); // the game may fill some, but they go nowhere
    return *messagesWithoutHub.at(size_t(code));
}

// Sends the message with the next packet. While a client waits for the host's run, the message is dropped instead: the
// client can't follow before it has that, and the run brings all that has changed.
void MultiplayerMessage::Write() {
    const Ref<TorvexMultiplayer>& hub = TorvexMultiplayer::instance;
    const bool canBeFollowed = hub && !hub->clientNeedsInitialWorldData;
    if (canBeFollowed) WriteAlsoToWaitingClient();
}

// Appends the message to the packet that is being written: its code, and then its fields in their order.
void MultiplayerMessage::WriteAlsoToWaitingClient() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::instance;
    std::string& packet = hub.StartMessage();
    Put(packet, kind->code);
    for (size_t i = 0; i < kind->types.size(); ++i) kind->types[i]->write(packet, kind->fields.fields[i].In(this));
    hub.EndMessage();
}

int MultiplayerMessage::ReadCode(std::string_view& packet) {
    int32_t code;
    Take(packet, code);
    return code;
}
void MultiplayerMessage::Read(std::string_view& packet, int from) {
    for (size_t i = 0; i < kind->types.size(); ++i) kind->types[i]->read(packet, kind->fields.fields[i].In(this));
    sender = from;
}
void MultiplayerMessage::ExpectSane() const {
    for (size_t i = 0; i < kind->types.size(); ++i) {
        const Field& field = kind->fields.fields[i];
        if (!kind->types[i]->isSane(field.In(this))) throw GameError(Join(field.name, " is out of range"));
    }
}
