#include "peers/cloud/calls/CallOutbox.h"

namespace peers {

void CallOutbox::add(Request request, bool mayStayOpen) {
    _waiting.emplace_back(std::move(request), mayStayOpen);
    schedule();
}

void CallOutbox::schedule() {
    while (!_waiting.empty() && !*_awaitsAnswer) {
        const auto [request, mayStayOpen] = std::move(_waiting.front());
        _waiting.pop_front();
        if (mayStayOpen) {
            request(_client, nullptr);
            continue;
        }
        *_awaitsAnswer = true;
        request(_client, Common::makeAsync([awaits = _awaitsAnswer](int, const auto&) { *awaits = false; }));
    }
}

} // namespace peers
