#include "rtc/sessions/rse/conference/RseConfReqQueue.h"

#include "rtc/sessions/msf/MsfLog.h"

using rtc::rseLog;

namespace Lumarc {

void RseConfReqQueue::Add(RseConfReq request) {
    rseLog.info("Add %s.", request.name);
    _waiting.push_back(std::move(request));
    sendNext();
}

void RseConfReqQueue::AddFirst(RseConfReq request) {
    rseLog.info("Add %s.", request.name);
    _waiting.push_front(std::move(request));
    sendNext();
}

void RseConfReqQueue::Proc(bool isError, const rtc::Json& reply) {
    const auto request = std::exchange(_inFlight, std::nullopt);
    if (!request)
        return rseLog.error("Proc no request.");
    rseLog.info("Proc %s.", request->name);
    if (const auto& outcome = isError ? request->onFailed : request->onCompleted)
        outcome(reply);
    sendNext();
}

void RseConfReqQueue::open() {
    _isOpen = true;
    sendNext();
}

void RseConfReqQueue::close() {
    _isOpen = false;
}

void RseConfReqQueue::sendNext() {
    if (!_isOpen || _inFlight || _waiting.empty())
        return;
    _inFlight = std::move(_waiting.front());
    _waiting.pop_front();
    rseLog.info("Proc invoke %s.", _inFlight->name);
    _inFlight->invoke();
}

} // namespace Lumarc
