#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// Accounts, and the sessions in which they are logged in.
namespace Account {

using Common::LongStreamMap, Common::Stream, Common::String, Common::StrIntMap, Common::StrStrMap;

/// A call that the cloud relays to the client, to be run there.
struct Request {
    String command;
    Stream params; ///< as a request carries them, from the stream's type on
    StrStrMap callParams;

    auto fields() { return std::tie(command, params, callParams); }
};

/// What was sent to the client while it was away.
struct OfflineMessage {
    String receiver; ///< the name under which a message receiver is registered
    StrStrMap props;
    Stream content;

    auto fields() { return std::tie(receiver, props, content); }
};

using RequestMap = std::map<int, Request>;
using StrStrMapMap = std::map<String, StrStrMap>;

// The client's own session, "#Session/<user id>/<session id>".
#define CLIENT_SESSION_OPERATIONS(OP)                                                                                  \
    /* The relayed requests from `pos` on, by their numbers. */                                                        \
    OP(recvRequests, (long long pos, int maxCount), (RequestMap requests, long long requestPos))                       \
    OP(sendReply, (int number, int result, Stream reply), (long long requestPos))                                      \
    /* Each of `messages` holds one OfflineMessage, under its position. */                                             \
    OP(readOfflineMessages, (long long pos, int maxCount), (LongStreamMap messages, long long messagePos))             \
    OP(setProps, (StrStrMap props), ())
COMMON_INTERFACE(ClientSession, Account, CLIENT_SESSION_OPERATIONS);

// What anyone may ask about an account, at "#AccountEntry". The maps have one entry for each of its sessions.
#define ACCOUNT_ENTRY_OPERATIONS(OP)                                                                                   \
    OP(getAccountStatus, (String account), (StrIntMap statuses))                                                       \
    OP(getSessionStatus, (String account, String session), (int status))                                               \
    OP(getAccountPubProps, (String account), (StrStrMapMap props))                                                     \
    OP(getSessionPubProps, (String account, String session), (StrStrMap props))
COMMON_INTERFACE(AccountEntry, Account, ACCOUNT_ENTRY_OPERATIONS);

} // namespace Account
