#include "rtc/external/src/Client/core/OfflineMessages.h"

#include <climits>

using Account::ClientSessionAgent;

namespace Client {
namespace {

constexpr int BatchSize = 100;
constexpr unsigned OlderNoticeDelay = 6000; // until then an older position is a notice that was overtaken
constexpr unsigned CallInterval = 3000;

long long after(long long position) {
    return position < LLONG_MAX ? position + 1 : position;
}

} // namespace

void OfflineMessages::setPosition(long long position) {
    if (position == _next)
        return;
    _waiting.clear();
    _next = position;
    setEnd(after(position));
    _isEndGuessed = true;
    logDebug("setOfflineMessagePos:" + String(position));
}

void OfflineMessages::updateLast(long long last) {
    if (std::exchange(_isEndGuessed, false)) {
        // A store that ends before the position is a new one, with other messages. A read from the old position would
        // skip them.
        if (after(last) < _next) {
            _next = -1;
            _call.cancel();
        }
    } else if (last < _end && _lastNotice.elapsed() < OlderNoticeDelay) {
        return;
    }
    setEnd(after(last));
    _core.checkStatus();
}

void OfflineMessages::setEnd(long long end) {
    _end = end;
    _next = std::min(_next, end);
    _lastNotice.restart();
    _lastCall = Stopwatch::due();
    _failures.reset();
}

void OfflineMessages::check() {
    if (_next == _end || _call.isOutstanding() || !_lastCall.restartAfter(CallInterval))
        return;
    _call.start([agent = ClientSessionAgent(_session.agent()),
                 from = _next](auto& done) { agent.readOfflineMessages_begin(done, from, BatchSize); },
                std::bind_front(&OfflineMessages::onReply, this));
    logDebug("readOfflineMessages_begin");
}

void OfflineMessages::onReply(int result, const Handle<IputStream>& reply) {
    Common::LongStreamMap messages;
    long long last = 0;
    if (!ClientSessionAgent::readOfflineMessages_end(result, reply, messages, last)) {
        logWarning("readOfflineMessages failed:" + Common::getLastReason());
        if (_failures.applies())
            _failures.add();
        return;
    }
    logDebug("readOfflineMessages successed:" + String(last));
    logDebug("recvMessage success:" + String(messages.size()) + ":" + String(int(last)));
    _failures.reset();
    if (!messages.empty()) {
        _next = std::max(_next, after(messages.rbegin()->first));
        // Before the next batch is asked for, which could otherwise overtake this one.
        for (const auto& [position, encoded] : messages)
            receive(encoded);
        tellPosition();
    } else if (!_isEndGuessed) {
        _next = after(last);
    }
    updateLast(last);
}

void OfflineMessages::receive(const Stream& encoded) {
    Account::OfflineMessage message;
    try {
        Common::decode(*IputStream::create(encoded), message);
    } catch (const Common::Exception&) {
        return; // it would be no better the next time
    }
    if (deliver(message))
        return;
    logWarning("recvOfflineMessage no receiver:" + message.receiver);
    _waiting.push_back(message);
}

bool OfflineMessages::deliver(const Account::OfflineMessage& message) {
    const Handle<MessageReceiver> receiver = _receivers.find(message.receiver);
    if (!receiver)
        return false;
    _core.afterUnlock([receiver, message] {
        logDebug("onOfflineMessage:" + message.receiver);
        receiver->onOfflineMessage(message.receiver, message.props, message.content);
    });
    return true;
}

void OfflineMessages::onReceiverAdded() {
    if (std::erase_if(_waiting, [this](const auto& message) { return deliver(message); }) > 0)
        tellPosition();
}

/// A position that isn't stored is read again after a restart, when a missing receiver may be there.
void OfflineMessages::tellPosition() {
    if (!_waiting.empty())
        return;
    _core.tellListener([position = _next](ClientListener& listener) {
        logDebug("onOfflineMessagePosChanged:" + String(position));
        listener.onOfflineMessagePosChanged(position);
    });
}

void OfflineMessages::cancel() {
    _call.cancel();
    _failures.reset();
    _waiting.clear();
}

void OfflineMessages::forget() {
    _waiting.clear();
    _isEndGuessed = false;
    _next = -1;
    setEnd(0);
}

} // namespace Client
