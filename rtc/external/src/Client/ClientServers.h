#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// What the cloud calls on a client that is logged in.
namespace Client {

#define CLIENT_OPERATIONS(OP)                                                                                          \
    /* The client with this id has taken the session over. */                                                          \
    OP(disconnect, (Common::String clientId), ())                                                                      \
    /* True while the client is logged in. */                                                                          \
    OP(checkAlive, (), ())                                                                                             \
    /* Relayed requests wait up to `requestPos`. With `props` it is a notification as well. */                         \
    OP(moreRequest, (long long requestPos, Common::StrStrMap props), ())
COMMON_INTERFACE(Client, Client, CLIENT_OPERATIONS);

#define MESSAGE_RECEIVER_OPERATIONS(OP)                                                                                \
    /* False when nobody is registered under the name `receiver`. */                                                   \
    OP(recvOnlineMessage, (Common::String receiver, Common::StrStrMap props, Common::Stream content), ())              \
    /* Offline messages wait up to `messagePos`. */                                                                    \
    OP(moreOfflineMessages, (long long messagePos), ())
COMMON_INTERFACE(MessageReceiver, Client, MESSAGE_RECEIVER_OPERATIONS);

} // namespace Client
