#pragma once
#include "engine/data/fields.h"

#include <map>
#include <memory>
#include <mutex>

namespace protocol {
class Reader;
}

using RoomProperties = std::map<std::string, std::string>;

struct RoomMember {
    int number = 0;      // the room's creator has 1; numbers are never reused in a room
    uint64_t user = 0;   // identifies a person across rooms while the server runs
    std::string name;    // chosen by the player: neither unique nor trusted
    bool isAway = false; // disconnected, but not timed out yet
};

struct RoomInfo {
    std::string name;
    RoomProperties properties;
    int members = 0;
    int most = 2;
};

struct RoomOptions {
    int most = 2;                // the most members, 1 to 8
    float patience = 10;         // seconds until a disconnected member is removed
    RoomProperties properties{}; // texts that others see in the list
};

// All callbacks run on the main thread at the start of a frame, also during a pause.
class NetworkListener {
public:
    CLASS_ENUM(Cause, Asked, NoAnswer, Refused, CutOff)
    CLASS_ENUM(Fault, Full, NotThere, NameTaken, Other)

    virtual ~NetworkListener() = default;
    virtual void Connected() {}
    virtual void ReadyForLobby() {} // after connecting and after leaving a room
    virtual void Disconnected(Cause cause) { (void)cause; }
    virtual void LobbyJoined() {}
    virtual void RoomsListed(const std::vector<RoomInfo>& rooms) { (void)rooms; } // all with a host, at each change
    virtual void RoomCreated() {}                                                 // RoomJoined follows
    virtual void RoomCreateFailed(Fault fault) { (void)fault; }
    virtual void RoomJoined() {}
    virtual void RoomJoinFailed(Fault fault) { (void)fault; }
    virtual void RoomLeft() {} // also when the host has removed this player
    virtual void MemberEntered(const RoomMember& member) { (void)member; }
    virtual void MemberLeft(const RoomMember& member) { (void)member; }
    virtual void HostChanged(const RoomMember& host) { (void)host; }
    virtual void EventReceived(int sender, int code, const std::string& bytes) {
        (void)sender, (void)code, (void)bytes;
    }
};

// The connection to other machines: a lobby that lists rooms, and events between a room's members. Requests may be made
// and listeners added from any thread. A request's result goes to the listeners; its return value only says whether it
// could be sent.
class NetworkService {
public:
    static constexpr size_t kLongestEvent = 1200; // bytes
    enum class To { Others, Host };

    NetworkService();
    virtual ~NetworkService();
    NetworkService(const NetworkService&) = delete;

    void AddListener(NetworkListener& listener);    // ignores duplicates; the next Deliver reports the known rooms
    void RemoveListener(NetworkListener& listener); // when this returns, it is called no more

    void SetName(std::string name); // for the rooms entered from now on
    // Before the first connection: by this secret the server knows a player who comes back after a crash.
    void SetKey(std::string key);
    bool Connect();
    void Disconnect();
    bool JoinLobby();
    bool CreateRoom(std::string name, RoomOptions options = {});
    bool JoinRoom(std::string name);
    bool SetProperties(const RoomProperties& properties); // host only; other keys keep their values
    // Host only: frees the member's place at once. With `forGood` that player can't come back into this room, also when
    // he has left it by now.
    bool Remove(int member, bool forGood);
    // Reliable events arrive once and in order; others may get lost, but none overtakes a later one.
    bool Raise(int code, std::string_view bytes, To to, bool reliable);
    void SendNow(); // sends raised events without waiting for the end of the frame

    virtual std::string Server() const { return "this program"; } // as in "example.org:27415"
    bool IsConnected() const;
    bool IsReady() const; // connected, and not just on the way into a room
    bool InLobby() const; // false as soon as a room is requested
    bool InRoom() const;
    int LocalNumber() const; // 0 outside of rooms
    int HostNumber() const;  // the member who has been there longest
    std::string Name() const;
    RoomInfo Room() const;
    std::vector<RoomMember> Members() const; // by number, oneself included

    void Deliver(); // for the frame loop

protected:
    // The transport to the room server. Called under the lock.
    struct Arrival {
        enum Kind { Opened, Closed, Message } kind;
        std::string bytes;
    };
    virtual bool Open() = 0;
    virtual void Close() = 0; // tells the server that the disconnect is on purpose
    virtual bool Send(std::string_view bytes, bool reliable) = 0;
    virtual void Flush() {}
    virtual bool Receive(Arrival& arrival) = 0; // false when there is nothing more

private:
    enum class State { Away, Connecting, Greeting, Ready, Lobby, Creating, Joining, Room };
    using Call = std::function<void(NetworkListener&)>;

    void TellWhatIsDue();
    void Greet();
    void LoseConnection();
    bool Ask(std::initializer_list<State> allowed, State next, std::string_view message);
    bool AskForRoom(State awaited, std::string_view message);
    void Tell(const Call& call);
    void RemoveMember(int number);
    void ComeOutOfRoom();

    // What the server says. Its word counts only where it makes sense: it may be another than ours.
    void Handle(std::string_view bytes);
    void BecomeReady(const protocol::Reader& message);
    void EnterLobby(const protocol::Reader& message);
    void ListRooms(protocol::Reader& message);
    void EnterRoom(protocol::Reader& message, State awaited);
    void FailToEnter(protocol::Reader& message, State awaited);
    void TakeProperties(protocol::Reader& message);
    void AddMember(protocol::Reader& message);
    RoomMember* ReadMember(protocol::Reader& message);
    void MarkAsAway(protocol::Reader& message);
    void LoseMember(protocol::Reader& message);
    void ReceiveEvent(protocol::Reader& message);

    void Forget(); // clears all state received from the server
    RoomMember* FindMember(int number);

    mutable std::recursive_mutex lock_; // held during callbacks, so that a removed listener can be deleted
    std::vector<NetworkListener*> listeners_;
    std::vector<Call> later_; // callbacks that are due without a message from the server
    State state_ = State::Away;
    bool wasInLobby_ = false;
    std::string name_ = "Player", key_;
    std::vector<RoomInfo> rooms_;
    bool roomsKnown_ = false;
    RoomInfo room_;
    uint32_t roomSerial_ = 0;
    int local_ = 0;
    std::vector<RoomMember> members_; // the host first
};

class Network {
public:
    static constexpr int kUsualPort = 27415; // of the room server, UDP

    static NetworkService& Service(); // over UDP, unless a test put another in its place
    static void Use(std::shared_ptr<NetworkService> service);
    // Which room server to use: call it before the first connection. The host may bring its port, as in
    // "example.org:27500"; a wrong one throws.
    static void SetServer(std::string host, int port = kUsualPort);
    static std::pair<std::string, int> ReadPlace(const std::string& text); // host and port

    static void Deliver();
    static void Stop();
};

// A room server in a thread of this program, for a player who hosts. It listens when the constructor returns, and stops
// with its object. Port 0 takes any free one. `address` is one of this machine's; without it, all of them are used.
// Throws when the port can't be had, and says why.
class RoomServerThread {
public:
    explicit RoomServerThread(int port = Network::kUsualPort, const std::string& address = "");
    ~RoomServerThread();
    int Port() const;

private:
    struct Running;
    std::unique_ptr<Running> running_;
};

// Runs until it is asked to end. For `./play --room-server`.
int RunRoomServer(int port = Network::kUsualPort, const std::string& address = "");
