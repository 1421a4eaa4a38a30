#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The cloud's front door: the entry provisions a client, a router logs it in and keeps it so.
namespace AccessRouter {

using Common::String, Common::StrStrMap, Common::StrVec;

#define ACCESS_ENTRY_OPERATIONS(OP)                                                                                    \
    /* `routers` are object ids. */                                                                                    \
    OP(getConfigs, (String appKey), (String domain, StrStrMap configs, StrVec routers))
COMMON_INTERFACE(AccessEntry, AccessRouter, ACCESS_ENTRY_OPERATIONS);

// A request position has a generation in its high half and the number of the next relayed request in its low half.
#define ACCESS_ROUTER_OPERATIONS(OP)                                                                                   \
    /* The challenge for login1. */                                                                                    \
    OP(allocRandom, (), (String random))                                                                               \
    /* `account` is "[name@domain]", `proof` the MD5 of the challenge and the password, in hexadecimal. */             \
    OP(login1, (String account, String sessionId, String proof, StrStrMap props),                                      \
       (String userId, String token, String sessionRouter, long long requestPos))                                      \
    /* Logs in again, by the token alone. */                                                                           \
    OP(login2, (String token), (long long requestPos))                                                                 \
    /* These two go to the session router. */                                                                          \
    OP(logout, (), ())                                                                                                 \
    OP(keepAlive, (), ())
COMMON_INTERFACE(AccessRouter, AccessRouter, ACCESS_ROUTER_OPERATIONS);

} // namespace AccessRouter
