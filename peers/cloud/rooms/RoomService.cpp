#include "peers/cloud/rooms/RoomService.h"

using Common::Exception;

namespace peers {
namespace {

constexpr long long DefaultCapacity = 4;

std::string roomIdOf(long long number) {
    return "room" + std::to_string(number);
}

String agentOf(long long number) {
    return "#VYXI/" + String(number);
}

/// What anybody may know who has the number.
StrStrMap publicPart(StrStrMap props) {
    props.erase("password");
    props.erase("cdnaddr");
    return props;
}

} // namespace

RoomService::RoomService(const Handle<CloudState>& state, MediaService& media)
    : CloudService(state), _host(std::make_unique<RoomHost>(media)) {}

void RoomService::shutDown() {
    std::unique_lock lock(state().mutex);
    _rooms.clear();
    const std::unique_ptr<RoomHost> host = std::move(_host);
    // The host's thread takes this lock too, and the host's end waits for that thread.
    lock.unlock();
}

void RoomService::close(long long number) {
    const std::lock_guard lock(state().mutex);
    _rooms.erase(roomIdOf(number));
    _host->closeRoom(roomIdOf(number));
}

void RoomService::kick(long long number, const std::string& member) {
    _host->kick(roomIdOf(number), member);
}

std::vector<std::string> RoomService::members(long long number) {
    return _host->members(roomIdOf(number));
}

StrStrMap RoomService::properties(long long number) {
    const std::lock_guard lock(state().mutex);
    const auto found = _rooms.find(roomIdOf(number));
    return found == _rooms.end() ? StrStrMap() : found->second;
}

bool RoomService::create(const Call&, const Common::StrSet&, const StrStrMap& props, long long& number, String& roomId,
                         String& agent) {
    if (!_host)
        throw Exception("terminated-error");
    number = ++_lastNumber;
    roomId = roomIdOf(number);
    agent = agentOf(number);
    _rooms[roomId] = props;
    _host->openRoom(roomId.str(),
                    {.title = valueOf(props, "title").str(),
                     .password = valueOf(props, "password").str(),
                     .data = valueOf(props, "userdata").str(),
                     .mode = valueOf(props, "viewmode") == "2" ? 2u : 1u,
                     .capacity = size_t(std::max(valueOf(props, "capacity").toLong(DefaultCapacity), 0LL)),
                     .qualityGrade = valueOf(props, "vidquality").toInt(0)});
    return true;
}

bool RoomService::query(const Call&, const long long& number, String& roomId, String& agent, StrStrMap& props) {
    const auto found = _rooms.find(roomIdOf(number));
    if (found == _rooms.end()) {
        props["reason"] = "not-exist";
        return false;
    }
    roomId = found->first;
    agent = agentOf(number);
    props = publicPart(found->second);
    return true;
}

// Whether there is a place left is the room's to say, when the member arrives there.
bool RoomService::join(const Call& call, const String& roomId, const StrStrMap& props, String& endpoint, String& ticket,
                       StrStrMap& roomInfo) {
    roomInfo = publicPart(unlock(roomId, props));
    const CloudState::Login login = state().loginOf(call);
    const auto isLoggedIn = [&cloud = state(), userId = login.account.userId, sessionId = login.session.id,
                             generation = login.session.generation] {
        const std::lock_guard lock(cloud.mutex);
        CloudAccount* account = cloud.findUser(userId);
        const CloudSession* session = account ? account->findSession(sessionId) : nullptr;
        return session && session->generation == generation;
    };
    const RoomHost::Admission admission = _host->admit(roomId.str(), login.session.accountId.str(), isLoggedIn);
    endpoint = admission.endpoint;
    ticket = admission.ticket;
    return true;
}

bool RoomService::invite(const Call& call, const String& roomId, const StrStrMap& notice, const String& userUri) {
    unlock(roomId, notice);
    passOn(call, "VYXInvite", notice, userUri);
    return true;
}

bool RoomService::notify(const Call& call, const String& roomId, const StrStrMap& notice, const String& userUri) {
    unlock(roomId, notice);
    passOn(call, "VYXNotify", notice, userUri);
    return true;
}

const StrStrMap& RoomService::unlock(const String& roomId, const StrStrMap& props) const {
    const auto found = _rooms.find(roomId);
    if (found == _rooms.end())
        throw Exception("object-error");
    if (valueOf(props, "password") != valueOf(found->second, "password"))
        throw Exception("pwd-error");
    return found->second;
}

void RoomService::passOn(const Call& call, const char* message, StrStrMap notice, const String& userUri) const {
    CloudAccount* account = state().findAccount(userUri);
    if (!account)
        throw Exception("account-error");
    notice["fromuri"] = callerOf(call).accountId;
    if (!account->sessions.empty() && account->sessions.back().isOnline())
        state().pushMessage(*account, message, notice, {});
    else
        account->store({message, notice, {}});
}

} // namespace peers
