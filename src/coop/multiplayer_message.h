#pragma once
#include "engine/data/fields.h"

struct MessageKind;

// What the devices of an online session tell each other. A message is its fields and one line that gives its code:
//
//     struct GamePauseMessage : Message<GamePauseMessage> {
//         bool pauseActive = false;
//         FIELDS(pauseActive)
//         static void Send(bool paused) { SendValues(paused); }
//         void Process() override;
//     };
//     MESSAGE(GamePauseMessage, 63) // in the .cpp
//
// There is one object of each. It is both what is sent and what came in last, so a field that a sender leaves alone
// goes out as it is.
class MultiplayerMessage {
public:
    virtual ~MultiplayerMessage() = default;

    // Acts on what has just come in. Whatever the other device names by an index is looked up with .at(): an error in
    // here is logged, and the game goes on.
    virtual void Process() {}

    void Write(); // into the packet that leaves next
    // These take what they read off the front, and throw when a packet is cut short.
    static int ReadCode(std::string_view& packet);
    void Read(std::string_view& packet, int from);

    const MessageKind* kind = nullptr;

protected:
    static MultiplayerMessage& Current(int code);

    int sender = 0; // number of the member of the room who sent it
};

template <class T, class Base = MultiplayerMessage> struct Message : Base {
    using Parent = Base;
    static inline int code = -1; // without MESSAGE

    static T& instance() { return static_cast<T&>(MultiplayerMessage::Current(code)); }
    static void Send() { instance().Write(); }

protected:
    // Takes a value for each field, in their order.
    template <class... Values> static void SendValues(const Values&... values) {
        Setter<Values...> setter{{values...}};
        instance().DescribeFields(setter);
        instance().Write();
    }

private:
    template <class... Values> struct Setter {
        std::tuple<const Values&...> values;
        template <class... Members> void List(const char*, T*, bool, Members&... members) {
            std::apply([&](const auto&... value) { ((members = Members(value)), ...); }, values);
        }
    };
};

// Who acts on a message. The others read it, and that is all.
enum class ActsOn { Both, Client, Host };

struct MessageKind {
    int code;
    std::string_view name;
    ActsOn who;
    std::unique_ptr<MultiplayerMessage> (*make)();
    FieldTable fields; // as they follow each other on the wire: those of the class, then those of its base
    std::vector<const struct WireType*> types;

    static std::vector<std::unique_ptr<MultiplayerMessage>> MakeAll(); // by code; none for one that means nothing
    static int Register(MessageKind kind);
};

template <class T> void ListWireFields(FieldTable& table, T& sample) {
    table.AddOwn<T>(sample);
    if constexpr (!std::same_as<typename T::Parent, MultiplayerMessage>)
        ListWireFields<typename T::Parent>(table, sample);
}
template <class T> int RegisterMessage(std::string_view name, int code, ActsOn who = ActsOn::Both) {
    MessageKind kind{code, name, who};
    kind.make = [] { return std::unique_ptr<MultiplayerMessage>(std::make_unique<T>()); };
    T sample;
    ListWireFields<T>(kind.fields, sample);
    return MessageKind::Register(std::move(kind));
}
#define MESSAGE(Class, ...) static const int codeOf##Class = Class::code = RegisterMessage<Class>(#Class, __VA_ARGS__);
