#include "engine/net/network.h"

#include "engine/data/preferences.h"
#include "engine/log.h"
#include "engine/net/protocol.h"
#include "engine/net/udp.h"

#include <random>

using protocol::Reader;
using protocol::Say;
using protocol::Writer;
using Lock = std::lock_guard<std::recursive_mutex>;

namespace {
constexpr int kMostInAFrame = 2000; // messages: a flood must not stop the picture
constexpr size_t kKeyLength = 32;

std::string MakeKey() {
    std::random_device chance;
    std::string key;
    while (key.size() < kKeyLength) key += "0123456789abcdef"[chance() % 16];
    return key;
}
}

NetworkService::NetworkService() : key_(MakeKey()) {}
NetworkService::~NetworkService() = default;

// Tells the listener of all that happens from now on, and with the next `Deliver` of the rooms that are known already.
void NetworkService::AddListener(NetworkListener& listener) {
    Lock lock(lock_);
    if (std::find(listeners_.begin(), listeners_.end(), &listener) != listeners_.end()) return;
    listeners_.push_back(&listener);
    const bool hasMissedRooms = state_ == State::Lobby && roomsKnown_; // the others have been told of them
    if (!hasMissedRooms) return;
    later_.push_back([this, late = &listener](NetworkListener& each) { // called for all of them
        if (&each == late) each.RoomsListed(rooms_);
    });
}

void NetworkService::RemoveListener(NetworkListener& listener) {
    Lock lock(lock_);
    std::erase(listeners_, &listener);
}

void NetworkService::SetName(std::string name) {
    Lock lock(lock_);
    name_ = protocol::IsPlainText(name) ? std::move(name) : ""; // the server would drop all that has another one
}

void NetworkService::SetKey(std::string key) {
    Lock lock(lock_);
    key_ = std::move(key);
}

// Begins to connect, and returns whether that was possible. Listeners are told how it ends.
bool NetworkService::Connect() {
    Lock lock(lock_);
    if (state_ != State::Away || !Open()) return false;
    state_ = State::Connecting;
    return true;
}

void NetworkService::Disconnect() {
    Lock lock(lock_);
    if (state_ == State::Away) return;
    Close();
    Forget();
    later_.push_back([](NetworkListener& each) { each.Disconnected(NetworkListener::Cause::Asked); });
}

// Sends a request that makes sense only in some states, and then waits in the state `next`.
bool NetworkService::Ask(std::initializer_list<State> allowed, State next, std::string_view message) {
    Lock lock(lock_);
    const bool isAllowed = std::ranges::find(allowed, state_) != allowed.end();
    if (!isAllowed || !Send(message, /*reliable=*/true)) return false;
    state_ = next;
    return true;
}

bool NetworkService::JoinLobby() {
    return Ask({State::Ready}, State::Ready, Writer(protocol::Ask::JoinLobby).bytes);
}

// Asks the server for a room, and waits for it in the state `awaited`: Creating or Joining.
bool NetworkService::AskForRoom(State awaited, std::string_view message) {
    Lock lock(lock_);
    const bool isInLobby = state_ == State::Lobby;
    if (!Ask({State::Ready, State::Lobby}, awaited, message)) return false;
    wasInLobby_ = isInLobby; // where the player goes back to if there is no room for him
    return true;
}
bool NetworkService::CreateRoom(std::string name, RoomOptions options) {
    Writer message(protocol::Ask::Create);
    message.Text(Name()).Text(name).Texts(options.properties);
    message.Number(uint8_t(std::clamp(options.most, 1, int(protocol::kMostMembers))));
    message.Number(uint32_t(std::clamp(options.patience, 0.f, 60.f) * 1000));
    return AskForRoom(State::Creating, message.bytes);
}
bool NetworkService::JoinRoom(std::string name) {
    return AskForRoom(State::Joining, Writer(protocol::Ask::Join).Text(Name()).Text(name).bytes);
}

bool NetworkService::SetProperties(const RoomProperties& properties) {
    Lock lock(lock_);
    if (HostNumber() != local_) return false;
    return Ask({State::Room}, State::Room, Writer(protocol::Ask::SetProperties).Texts(properties).bytes);
}

bool NetworkService::Remove(int member, bool forGood) {
    const Writer message = Writer(protocol::Ask::Remove).Number(int32_t(member)).Number(uint8_t(forGood));
    return Ask({State::Room}, State::Room, message.bytes);
}

// Sends an event to the others in the room, or to its host alone.
bool NetworkService::Raise(int code, std::string_view bytes, To to, bool reliable) {
    Lock lock(lock_);
    if (state_ != State::Room || bytes.size() > kLongestEvent) return false;
    Writer message(protocol::Ask::Raise);
    message.Number(roomSerial_).Number(uint8_t(to == To::Host)).Number(uint8_t(code));
    message.bytes += bytes;
    return Send(message.bytes, reliable);
}

void NetworkService::SendNow() {
    Lock lock(lock_);
    if (state_ != State::Away) Flush();
}

bool NetworkService::IsConnected() const {
    Lock lock(lock_);
    return state_ >= State::Ready;
}
bool NetworkService::IsReady() const {
    Lock lock(lock_);
    return state_ == State::Ready || state_ == State::Lobby || state_ == State::Room;
}
bool NetworkService::InLobby() const {
    Lock lock(lock_);
    return state_ == State::Lobby;
}
bool NetworkService::InRoom() const {
    Lock lock(lock_);
    return state_ == State::Room;
}
int NetworkService::LocalNumber() const {
    Lock lock(lock_);
    return local_;
}
int NetworkService::HostNumber() const {
    Lock lock(lock_);
    return members_.empty() ? 0 : members_[0].number;
}
std::string NetworkService::Name() const {
    Lock lock(lock_);
    return name_;
}
RoomInfo NetworkService::Room() const {
    Lock lock(lock_);
    return room_;
}
std::vector<RoomMember> NetworkService::Members() const {
    Lock lock(lock_);
    return members_;
}

// Handles all that has come in since the last frame.
void NetworkService::Deliver() {
    TellWhatIsDue();
    for (int i = 0; i < kMostInAFrame; ++i) {
        Lock lock(lock_); // let go between two messages
        Arrival arrival;
        if (!Receive(arrival)) return Flush();
        switch (arrival.kind) {
        case Arrival::Opened: Greet(); break;
        case Arrival::Closed: LoseConnection(); break;
        case Arrival::Message: Handle(arrival.bytes); break;
        }
    }
}

void NetworkService::TellWhatIsDue() {
    Lock lock(lock_);
    const std::vector<Call> due = std::exchange(later_, {}); // a listener may cause new ones
    for (const Call& call : due) Tell(call);
}

// The server answers with a welcome, or closes the connection to a game of another version.
void NetworkService::Greet() {
    if (state_ != State::Connecting) return;
    state_ = State::Greeting;
    Send(Writer(protocol::Ask::Greet).Number(protocol::kVersion).Text(key_).bytes, /*reliable=*/true);
}

// The connection is gone, or never came about. How far the greeting had come says why.
void NetworkService::LoseConnection() {
    using Cause = NetworkListener::Cause;
    if (state_ == State::Away) return;
    Cause cause = Cause::CutOff;
    if (state_ == State::Connecting) cause = Cause::NoAnswer;
    if (state_ == State::Greeting) cause = Cause::Refused;
    Forget();
    Tell([=](NetworkListener& each) { each.Disconnected(cause); });
}

void NetworkService::Tell(const Call& call) {
    for (NetworkListener* listener : std::vector(listeners_)) {
        const bool isStillListening = std::ranges::find(listeners_, listener) != listeners_.end();
        if (!isStillListening) continue; // an earlier one has removed it
        try {
            call(*listener);
        } catch (const std::exception& error) {
            LogError("a listener to the network: ", error.what());
        }
    }
}

// Clears all that is known from the server.
void NetworkService::Forget() {
    state_ = State::Away;
    wasInLobby_ = roomsKnown_ = false;
    rooms_.clear();
    members_.clear();
    room_ = {};
    local_ = 0;
}

RoomMember* NetworkService::FindMember(int number) {
    for (RoomMember& member : members_)
        if (member.number == number) return &member;
    return nullptr;
}

// Does what the server's message says. Its first byte is its kind.
void NetworkService::Handle(std::string_view bytes) {
    if (bytes.empty()) return;
    Reader message(bytes.substr(1));
    switch (Say(bytes[0])) {
    case Say::Welcome: return BecomeReady(message);
    case Say::LobbyJoined: return EnterLobby(message);
    case Say::Rooms: return ListRooms(message);
    case Say::Created: return EnterRoom(message, State::Creating);
    case Say::Joined: return EnterRoom(message, State::Joining);
    case Say::CreateFailed: return FailToEnter(message, State::Creating);
    case Say::JoinFailed: return FailToEnter(message, State::Joining);
    case Say::Entered: return AddMember(message);
    case Say::Away: return MarkAsAway(message);
    case Say::Gone: return LoseMember(message);
    case Say::Properties: return TakeProperties(message);
    case Say::Event: return ReceiveEvent(message);
    case Say::Count: return;
    }
}

void NetworkService::BecomeReady(const Reader& message) {
    if (!message.IsComplete() || state_ != State::Greeting) return;
    state_ = State::Ready;
    Tell([](NetworkListener& each) { each.Connected(); });
    Tell([](NetworkListener& each) { each.ReadyForLobby(); });
}

void NetworkService::EnterLobby(const Reader& message) {
    if (!message.IsComplete() || state_ != State::Ready) return;
    state_ = State::Lobby;
    roomsKnown_ = false;
    Tell([](NetworkListener& each) { each.LobbyJoined(); });
}

void NetworkService::TakeProperties(Reader& message) {
    RoomProperties properties = message.Texts();
    if (!message.IsComplete() || state_ != State::Room) return;
    room_.properties = std::move(properties);
}

void NetworkService::ListRooms(Reader& message) {
    std::vector<RoomInfo> rooms(std::min<size_t>(message.Number<uint16_t>(), protocol::kMostListed));
    for (RoomInfo& room : rooms)
        if (message.IsValid()) room = message.Room();
    const bool isInLobby = state_ == State::Lobby || state_ == State::Creating || state_ == State::Joining;
    if (!message.IsComplete() || !isInLobby) return;
    rooms_ = std::move(rooms);
    roomsKnown_ = true;
    if (state_ == State::Lobby) Tell([&](NetworkListener& each) { each.RoomsListed(rooms_); });
}

// The room that was asked for in the state `awaited`, which is Creating or Joining, is open for this player.
void NetworkService::EnterRoom(Reader& message, State awaited) {
    const uint32_t serial = message.Number<uint32_t>();
    const int local = message.Number<int32_t>();
    RoomInfo room = message.Room();
    std::vector<RoomMember> members(std::min<size_t>(message.Number<uint8_t>(), protocol::kMostMembers));
    for (RoomMember& member : members) member = message.Member();
    if (!message.IsComplete() || state_ != awaited) return;
    const auto isSelf = [&](const RoomMember& member) { return member.number == local; };
    if (std::ranges::count_if(members, isSelf) != 1) return;

    state_ = State::Room;
    roomSerial_ = serial;
    local_ = local;
    room_ = std::move(room);
    members_ = std::move(members);
    if (awaited == State::Creating) Tell([](NetworkListener& each) { each.RoomCreated(); });
    Tell([](NetworkListener& each) { each.RoomJoined(); });
}

// The server refuses the room that was asked for in the state `awaited`, which is Creating or Joining.
void NetworkService::FailToEnter(Reader& message, State awaited) {
    using Fault = NetworkListener::Fault;
    const Fault fault = Fault(std::min(int(message.Number<uint8_t>()), int(Fault::Other)));
    if (!message.IsComplete() || state_ != awaited) return;
    state_ = wasInLobby_ ? State::Lobby : State::Ready;
    if (awaited == State::Creating)
        Tell([=](NetworkListener& each) { each.RoomCreateFailed(fault); });
    else
        Tell([=](NetworkListener& each) { each.RoomJoinFailed(fault); });
}

void NetworkService::AddMember(Reader& message) {
    const RoomMember member = message.Member();
    if (!message.IsComplete() || state_ != State::Room || FindMember(member.number)) return;
    if (members_.size() >= protocol::kMostMembers) return;
    members_.push_back(member);
    room_.members = int(members_.size());
    Tell([&](NetworkListener& each) { each.MemberEntered(member); });
}

// Returns the member of this room whom a message is about, or null.
RoomMember* NetworkService::ReadMember(Reader& message) {
    const int number = message.Number<int32_t>();
    if (!message.IsComplete() || state_ != State::Room) return nullptr;
    return FindMember(number);
}

void NetworkService::MarkAsAway(Reader& message) {
    if (RoomMember* member = ReadMember(message)) member->isAway = true;
}

// A member has left for good. When it is this player himself, the host has removed him.
void NetworkService::LoseMember(Reader& message) {
    const RoomMember* member = ReadMember(message);
    if (!member) return;
    if (member->number == local_)
        ComeOutOfRoom();
    else
        RemoveMember(member->number);
}

void NetworkService::ReceiveEvent(Reader& message) {
    const uint32_t serial = message.Number<uint32_t>();
    const int sender = message.Number<int32_t>();
    const int code = message.Number<uint8_t>();
    const std::string event(message.Rest());
    const bool isForThisRoom = state_ == State::Room && serial == roomSerial_; // not for one that was left
    if (!message.IsValid() || !isForThisRoom || event.size() > kLongestEvent) return;
    if (sender == local_ || !FindMember(sender)) return;
    Tell([&](NetworkListener& each) { each.EventReceived(sender, code, event); });
}

void NetworkService::ComeOutOfRoom() {
    Forget();
    state_ = State::Ready; // only the room is gone, not the connection
    Tell([](NetworkListener& each) { each.RoomLeft(); });
    Tell([](NetworkListener& each) { each.ReadyForLobby(); });
}

void NetworkService::RemoveMember(int number) {
    const int formerHost = HostNumber();
    const RoomMember gone = *FindMember(number);
    std::erase_if(members_, [&](const RoomMember& member) { return member.number == number; });
    room_.members = int(members_.size());
    Tell([&](NetworkListener& each) { each.MemberLeft(gone); });
    const bool hasNewHost = !members_.empty() && HostNumber() != formerHost;
    if (!hasNewHost) return;
    const RoomMember host = members_[0];
    Tell([&](NetworkListener& each) { each.HostChanged(host); });
}

namespace {
struct Current {
    std::mutex lock;
    std::shared_ptr<NetworkService> service;
    std::string host = "127.0.0.1";
    int port = Network::kUsualPort;
} current;

std::shared_ptr<NetworkService> Get() {
    std::lock_guard lock(current.lock);
    return current.service;
}

// Each server gets a key of its own, or the owner of one could pass as this player on another.
std::string KeyFor(const std::string& server) {
    const std::string name = "KeyFor " + server;
    std::string key = Preferences::GetText(name, "");
    if (key.size() == kKeyLength) return key;
    key = MakeKey();
    Preferences::SetText(name, key);
    Preferences::SaveInBackground();
    return key;
}
}

NetworkService& Network::Service() {
    std::lock_guard lock(current.lock);
    if (!current.service) {
        current.service = udp::MakeService(current.host, current.port);
        current.service->SetKey(KeyFor(current.service->Server()));
    }
    return *current.service;
}
void Network::Use(std::shared_ptr<NetworkService> service) {
    std::lock_guard lock(current.lock);
    current.service.swap(service);
}
// Splits "example.org:5000" into the server's name and its port. Without a port it is the usual one.
std::pair<std::string, int> Network::ReadPlace(const std::string& text) {
    const size_t colon = text.find(':');
    if (colon == text.npos) return {text, kUsualPort};
    int port = 0;
    const char* end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data() + colon + 1, end, port);
    const bool isPort = error == std::errc() && rest == end && port >= 1 && port <= 65535;
    if (!isPort)
        throw GameError(Join("'", text.substr(colon + 1),
                             "' is no port: it is a number up to 65535, as in example.org:", kUsualPort));
    return {text.substr(0, colon), port};
}
void Network::SetServer(std::string host, int port) {
    if (host.find(':') != host.npos) std::tie(host, port) = ReadPlace(host);
    std::lock_guard lock(current.lock);
    current.host = std::move(host);
    current.port = port;
}
void Network::Deliver() {
    if (auto service = Get()) service->Deliver();
}
void Network::Stop() {
    if (auto service = Get()) service->Disconnect();
    Use(nullptr);
}
