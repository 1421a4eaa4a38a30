#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The room service, which keeps the conferences.
namespace VYX {

using Common::String, Common::StrSet, Common::StrStrMap;

// Its entry, "#VYXE". `agent` names the object of a room.
#define VYXE_OPERATIONS(OP)                                                                                            \
    /* `props` has "password", "title", "video", "capacity" and so on; our `members` are always none. */               \
    OP(create, (StrSet members, StrStrMap props), (long long number, String roomId, String agent))                     \
    /* When it fails, `props` has the "reason", such as "not-exist". */                                                \
    OP(query, (long long number), (String roomId, String agent, StrStrMap props))                                      \
    OP(reserve, (StrSet members, StrStrMap props, long long start, long long duration), (long long number))            \
    OP(cancelReserve, (long long number, StrStrMap props), ())                                                         \
    OP(add, (String name, StrStrMap props), (String roomId, String agent, StrStrMap roomProps))
COMMON_INTERFACE(VYXE, VYX, VYXE_OPERATIONS);

/// Only a reply of version 1 has the room's information; version 0 leaves the caller's map as it is.
struct JoinWire : Common::PlainWire {
    static constexpr short HighestVersion = 1;

    static void writeReply(Common::OputStream& out, short version, const String& endpoint, const String& ticket,
                           const StrStrMap& roomInfo) {
        encode(out, std::tie(endpoint, ticket));
        if (version >= 1)
            encode(out, roomInfo);
    }
    static void readReply(Common::IputStream& in, short version, String& endpoint, String& ticket,
                          StrStrMap& roomInfo) {
        decode(in, std::tie(endpoint, ticket));
        if (version >= 1)
            decode(in, roomInfo);
    }
};

// One room.
#define VYXI_OPERATIONS(OP)                                                                                            \
    /* A media session connects to the object `endpoint` and hands it the `ticket`. */                                 \
    OP(join, (String roomId, StrStrMap props), (String endpoint, String ticket, StrStrMap roomInfo), JoinWire)         \
    /* The user gets the `notice`: the conference's properties with "notify" and "fromuri". */                         \
    OP(invite, (String roomId, StrStrMap notice, String userUri), ())                                                  \
    OP(kickoff, (String roomId, StrStrMap notice, String userUri), ())                                                 \
    OP(notify, (String roomId, StrStrMap notice, String userUri), ())
COMMON_INTERFACE(VYXI, VYX, VYXI_OPERATIONS);

} // namespace VYX
