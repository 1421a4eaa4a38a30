#include "peers/cloud/services/Records.h"

#include "Common/Random.h"
#include "rtc/external/src/Client/ClientServers.h"

using namespace Common;

namespace peers {

Handle<ObjectAgent> CloudSession::clientAgent() const {
    return isOnline() ? connection->createAgent("Client", false) : nullptr;
}

void CloudSession::relay(Account::Request request, const Call& origin) {
    // By this the client knows a request that it fetches for the second time, and doesn't run it again.
    request.callParams["__magic"] = createRandId();
    const StrStrMap notification = withPrefix(request.callParams, "Notify.");
    requests[++lastRequest] = {std::move(request), origin};
    if (const Client::ClientAgent client = clientAgent())
        client.moreRequest_begin(nullptr, requestPosition(), notification);
}

CloudSession* CloudAccount::findSession(const String& id) {
    const auto found =
        std::find_if(sessions.begin(), sessions.end(), [&](const auto& known) { return known.id == id; });
    return found == sessions.end() ? nullptr : &*found;
}

void CloudAccount::endSession(const String& id) {
    sessions.remove_if([id](const CloudSession& session) { return session.id == id; });
}

long long CloudAccount::store(const Account::OfflineMessage& message) {
    const Handle<OputStream> encoded = OputStream::create();
    encode(*encoded, message);
    offlineMessages.push_back(encoded->getStream());
    for (const CloudSession& session : sessions)
        announceOfflineMessages(session);
    return std::ssize(offlineMessages) - 1;
}

void CloudAccount::announceOfflineMessages(const CloudSession& session) const {
    if (const Client::MessageReceiverAgent client = offlineMessages.empty() ? nullptr : session.clientAgent())
        client.moreOfflineMessages_begin(nullptr, std::ssize(offlineMessages) - 1);
}

String valueOf(const StrStrMap& entries, const String& key) {
    const auto entry = entries.find(key);
    return entry == entries.end() ? String() : entry->second;
}

StrStrMap withPrefix(const StrStrMap& entries, const String& prefix) {
    StrStrMap found = entries;
    std::erase_if(found, [&](const auto& entry) { return !entry.first.startsWith(prefix); });
    return found;
}

} // namespace peers
