#pragma once
#include "engine/data/fields.h"

struct MessageKind;

// Base of the messages of an online session. A message is a struct with fields, plus one line that gives its code:
//
//     struct GamePauseMessage : Message<GamePauseMessage> {
//         bool pauseActive = false;
//         FIELDS(pauseActive)
//         static void Send(bool paused) { SendValues(paused); }
//         void Process() override;
//     };
//     MESSAGE(GamePauseMessage, 63) // in the .cpp
//
// The code is the message's place in TorvexMultiplayer::MessageType. A new one is listed there first, right before
// NumTypes, or the game ends as soon as it starts.
//
// Each message type has one instance, used for both sending and receiving. A field that the sender does not set
// therefore keeps its last value.
class MultiplayerMessage {
public:
    virtual ~MultiplayerMessage() = default;

    // Handles the message that was just read. Look up indices from the other device with .at(): an exception here is
    // logged, and the game goes on.
    virtual void Process() {}

    // Returns the id of the object that the message is about, or 0. A client that hasn't found that object yet keeps
    // the message for later.
    virtual int Awaits() const { return 0; }

    void Write(); // appends the message to the next outgoing packet, unless a client waits for the run
    void WriteAlsoToWaitingClient();
    // These remove what they read from the front of `packet`, and throw when it is too short.
    static int ReadCode(std::string_view& packet);
    void Read(std::string_view& packet, int from);
    void ExpectSane() const; // throws when a field holds no number, or one beyond anything in the game

    const MessageKind* kind = nullptr;

protected:
    static MultiplayerMessage& OnlyOneOfKind(int code);

    int sender = 0; // number of the member of the room who sent it
};

template <class T, class Base = MultiplayerMessage> struct Message : Base {
    using Parent = Base;
    static inline int code = -1; // stays -1 until MESSAGE registers the class

    static T& instance() { return static_cast<T&>(MultiplayerMessage::OnlyOneOfKind(code)); }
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

// Which side calls a message's Process. The other side only reads the message.
enum class ActsOn { Both, Client, Host };

struct MessageKind {
    int code;
    std::string_view name;
    ActsOn who;
    std::unique_ptr<MultiplayerMessage> (*make)();
    FieldTable fields; // as they follow each other on the wire: those of the class, then those of its base
    std::vector<const struct WireType*> types;

    static std::vector<std::unique_ptr<MultiplayerMessage>> MakeAll(); // indexed by code; null for unused codes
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
// Registers a message under its code, at the top of the source file that belongs to the message's header.
#define MESSAGE(Class, ...) static const int codeOf##Class = Class::code = RegisterMessage<Class>(#Class, __VA_ARGS__);
