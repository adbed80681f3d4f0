#pragma once
#include "engine/data/fields.h"

#include <map>
#include <memory>
#include <mutex>

using RoomProperties = std::map<std::string, std::string>;

struct RoomMember {
    int number = 0;      // the creator has 1; no number comes again in a room
    uint64_t user = 0;   // the same person has the same one in every room, while the room server runs
    std::string name;    // as the person chose it: nothing to rely on
    bool isAway = false; // cut off, and not given up yet
};

struct RoomInfo {
    std::string name;
    RoomProperties properties;
    int members = 0;
    int most = 2;
};

struct RoomOptions {
    int most = 2;                // members, 1 to 8
    float patience = 10;         // seconds until somebody who was cut off counts as gone
    RoomProperties properties{}; // texts that others see in the list
};

// Everything is told on the main thread, at the start of a frame, pause or not.
class NetworkListener {
public:
    CLASS_ENUM(Cause, Asked, NoAnswer, Refused, CutOff)
    CLASS_ENUM(Fault, Full, NotThere, NameTaken, Other)

    virtual ~NetworkListener() = default;
    virtual void Connected() {}
    virtual void ReadyForLobby() {} // after connecting and after leaving a room
    virtual void Disconnected(Cause cause) { (void)cause; }
    virtual void LobbyJoined() {}
    virtual void LobbyLeft() {}
    virtual void RoomsListed(const std::vector<RoomInfo>& rooms) { (void)rooms; } // all there are, at each change
    virtual void RoomCreated() {}                                                 // RoomJoined follows
    virtual void RoomCreateFailed(Fault fault) { (void)fault; }
    virtual void RoomJoined() {}
    virtual void RoomJoinFailed(Fault fault) { (void)fault; }
    virtual void RoomLeft() {}
    virtual void MemberEntered(const RoomMember& member) { (void)member; }
    virtual void MemberLeft(const RoomMember& member) { (void)member; }
    virtual void HostChanged(const RoomMember& host) { (void)host; }
    virtual void PropertiesChanged() {}
    virtual void EventReceived(int sender, int code, const std::string& bytes) {
        (void)sender, (void)code, (void)bytes;
    }
};

// The way to players on other machines: a lobby with a list of rooms, and in a room events from one to the other.
// Requests and listeners may come from any thread; each request is answered to the listeners. What a request returns
// only says whether it could be asked now.
class NetworkService {
public:
    static constexpr size_t kLongestEvent = 1200; // bytes
    enum class To { Others, Host };

    NetworkService();
    virtual ~NetworkService();
    NetworkService(const NetworkService&) = delete;

    void AddListener(NetworkListener& listener); // a second time changes nothing; it is told the rooms that are known
    void RemoveListener(NetworkListener& listener); // when this returns, it is called no more

    void SetName(std::string name); // for the rooms entered from now on
    bool Connect();
    void Disconnect();
    bool JoinLobby();
    bool LeaveLobby();
    bool CreateRoom(std::string name, RoomOptions options = {});
    bool JoinRoom(std::string name);
    bool LeaveRoom();
    bool SetProperties(const RoomProperties& properties); // the host's right; leaves others as they are
    // Reliable events arrive once and in order; others may get lost, but none overtakes a later one.
    bool Raise(int code, std::string_view bytes, To to, bool reliable);
    void SendNow(); // what was raised, without waiting for the end of the frame

    bool IsConnected() const;
    bool IsReady() const; // connected, and not just on the way into a room or out of one
    bool InLobby() const; // not any more from the moment when a room is asked for
    bool InRoom() const;
    int LocalNumber() const; // 0 outside of rooms
    int HostNumber() const;  // the member who has been there longest
    std::string Name() const;
    RoomInfo Room() const;
    std::vector<RoomMember> Members() const; // by number, oneself included

    void Deliver(); // for the frame loop

protected:
    // The way to the room server. Called under the lock.
    struct Arrival {
        enum Kind { Opened, Closed, Message } kind;
        std::string bytes;
    };
    virtual bool Open() = 0;
    virtual void Close() = 0; // a farewell, so that the server knows that it was on purpose
    virtual bool Send(std::string_view bytes, bool reliable) = 0;
    virtual void Flush() {}
    virtual bool Receive(Arrival& arrival) = 0; // false when there is nothing more

private:
    enum class State { Away, Connecting, Greeting, Ready, Lobby, Creating, Joining, Room, Leaving };
    using Call = std::function<void(NetworkListener&)>;

    bool Ask(State from, State orFrom, State to, std::string_view message);
    bool AskForRoom(State how, std::string_view message);
    void Tell(const Call& call);
    void Handle(std::string_view bytes);
    void EnterRoom(std::string_view message, bool created);
    void RemoveMember(int number);
    void Forget(); // everything about the server
    RoomMember* FindMember(int number);

    mutable std::recursive_mutex lock_; // held during callbacks, so that a removed listener can be deleted
    std::vector<NetworkListener*> listeners_;
    std::vector<Call> later_; // what is to be told without a word from the server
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
    static NetworkService& Service(); // over UDP, unless a test put another in its place
    static void Use(std::shared_ptr<NetworkService> service);
    static void SetServer(std::string host, int port = 0); // before the first connection; 0 is the usual port

    static void Deliver();
    static void Stop();
};

// Runs until it is asked to end. For `./play --room-server`; port 0 is the usual one.
int RunRoomServer(int port = 0);
