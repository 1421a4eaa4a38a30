#pragma once

#include "Common/Agent.h"

#include <cstdint>
#include <memory>
#include <string_view>

// The cloud's services, as the access session's client reaches them. With the service's own header included:
//
//     if (const auto rooms = Arc_AcGetAgent(ArcRoomEntry))
//         rooms->query(number, roomId, agent, props);
//
// The client keeps an agent on its current router and token only until it is given back, so whoever begins a call
// keeps the agent until that ends.

// clang-format off
namespace Account { struct AccountEntryAgent; }
namespace CallEx { struct CallServerExAgent; }
namespace Group { struct GroupAgent; }
namespace rtc::Message { struct MessageAgent; }
namespace SipRouter { struct SipRouterAgent; }
namespace Status { struct StatusEntryAgent; }
namespace rtc::User { struct UserAgent; struct UserEntryAgent; }
namespace UserStorage { struct UserStoragePubAgent; }
namespace VYX { struct VYXEAgent; struct VYXIAgent; }
// clang-format on

/// A service's id with the type of its agent.
template <class Agent>
struct ARC_SERVICE {
    uint32_t id;
};

/// Needs no sign-in, only provisioning.
inline constexpr ARC_SERVICE<rtc::User::UserEntryAgent> ArcUserEntry{0};
inline constexpr ARC_SERVICE<rtc::User::UserAgent> ArcUser{1};
inline constexpr ARC_SERVICE<Account::AccountEntryAgent> ArcAccountEntry{2};
inline constexpr ARC_SERVICE<CallEx::CallServerExAgent> ArcCallServer{3};
inline constexpr ARC_SERVICE<SipRouter::SipRouterAgent> ArcSipRouter{4};
inline constexpr ARC_SERVICE<VYX::VYXEAgent> ArcRoomEntry{5};
inline constexpr ARC_SERVICE<rtc::Message::MessageAgent> ArcMessage{6};
/// Needs the room's agent name.
inline constexpr ARC_SERVICE<VYX::VYXIAgent> ArcRoom{7};
inline constexpr ARC_SERVICE<UserStorage::UserStoragePubAgent> ArcUserStorage{8};
/// Reaches the group of the user who has signed in.
inline constexpr ARC_SERVICE<Group::GroupAgent> ArcGroup{9};
inline constexpr ARC_SERVICE<Status::StatusEntryAgent> ArcStatus{10};

/// Takes the agent off the client's list. An ARC_AGENT does this in its destructor.
void Arc_AcPutAgent(uint32_t id, const Common::Agent& agent);

namespace rtc::arc {

Common::Handle<Common::ObjectAgent> createAgent(uint32_t id, std::string_view name);

struct PutAgent {
    uint32_t id = 0;

    void operator()(const Common::Agent* agent) const {
        Arc_AcPutAgent(id, *agent);
        delete agent;
    }
};

} // namespace rtc::arc

/// It may be destroyed on any thread, and after the session has closed.
template <class Agent>
using ARC_AGENT = std::unique_ptr<const Agent, rtc::arc::PutAgent>;

/// A new agent; null without a session, or without what the service needs.
template <class Agent>
ARC_AGENT<Agent> Arc_AcGetAgent(ARC_SERVICE<Agent> service, std::string_view name = {}) {
    const auto agent = rtc::arc::createAgent(service.id, name);
    return {agent ? new Agent(agent) : nullptr, {service.id}};
}
