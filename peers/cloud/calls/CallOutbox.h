#pragma once

#include "rtc/external/src/CallEx/CallEx.h"

#include <atomic>
#include <deque>
#include <functional>
#include <memory>

namespace peers {

/// The call server's requests to one user. A client runs its requests side by side, so each is kept back here until
/// the one before has been answered. It has no lock.
class CallOutbox {
public:
    using Done = Common::Handle<Common::AgentAsync>;
    using Request = std::function<void(const CallEx::CallClientExAgent& client, const Done& done)>;

    explicit CallOutbox(const Common::Handle<Common::ObjectAgent>& client) : _client(client) {}

    /// Nothing waits for a request that `mayStayOpen`.
    void add(Request request, bool mayStayOpen = false);
    /// Sends what is due; call it often.
    void schedule();

private:
    const CallEx::CallClientExAgent _client;
    std::deque<std::pair<Request, bool>> _waiting;
    const std::shared_ptr<std::atomic<bool>> _awaitsAnswer = std::make_shared<std::atomic<bool>>(false);
};

} // namespace peers
