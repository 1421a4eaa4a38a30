#pragma once

#include "Common/Connection.h"
#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/Message/Message.h"
#include "rtc/external/src/User/User.h"

#include <list>

namespace peers {

using Common::Handle, Common::String, Common::StrStrMap;
using Call = Handle<Common::ServerCall>;

/// One device's login to an account. It outlasts its connections, up to a logout or another device's taking over.
struct CloudSession {
    struct Relayed {
        Account::Request request;
        Call origin; ///< waits for the client's reply
    };

    String id;
    String clientId;
    int generation = 0; ///< of its queue of requests
    String accountId = {};
    String token = {};
    StrStrMap properties = {};
    Handle<Common::Connection> connection = {};

    int lastRequest = 0;
    std::map<int, Relayed> requests = {};

    bool isOnline() const { return connection && !connection->isReleased(); }
    /// Empty unless online.
    Handle<Common::ObjectAgent> clientAgent() const;
    long long requestPosition() const { return static_cast<long long>(generation) << 32 | lastRequest; }
    /// Queues the request and announces it.
    void relay(Account::Request request, const Call& origin);
};

/// The messages from one other user.
struct MessageBox {
    std::vector<rtc::Message::MsgEntry> messages; ///< a message's id is its index
    long long readMark = -1;
    long long updated = 0; ///< in ms since 1970
};

/// Where the cloud authorises by code: the nonce is asked for, the code is made for it, and the password is given for
/// the code.
struct Authorisation {
    String nonce{};
    String code{};
    String password{};
    long long end = 0; ///< in seconds since 1970
};

struct CloudAccount {
    String userId;
    String password;
    rtc::User::RelationVec identities;
    StrStrMap properties = {};
    std::list<CloudSession> sessions = {};            ///< the newest last
    std::vector<Common::Stream> offlineMessages = {}; ///< a message's position is its index
    std::map<String, MessageBox> boxes = {};
    /// The one that is being made, and the last one that was completed.
    Authorisation pending = {};
    Authorisation granted = {};

    CloudSession* findSession(const String& id);
    void endSession(const String& id);
    /// Keeps the message and announces it; returns its position.
    long long store(const Account::OfflineMessage& message);
    void announceOfflineMessages(const CloudSession& session) const;
};

/// Empty when there is no such entry.
String valueOf(const StrStrMap& entries, const String& key);
/// The entries whose keys begin with `prefix`.
StrStrMap withPrefix(const StrStrMap& entries, const String& prefix);

} // namespace peers
