#include "rtc/src/Common/transport/ConnectionI.h"

#include "Common/Log.h"
#include "Common/Random.h"
#include "Common/Time.h"
#include "rtc/src/toolbox/SourceAddress.h"

#include <algorithm>

namespace Common {
namespace {

using Life = PairState::Life;

static_assert(std::atomic<PairState>::is_always_lock_free);

String describe(NetSender& sender) {
    String localHost, remoteHost;
    int localPort = 0, remotePort = 0;
    sender.getLocal(localHost, localPort);
    sender.getRemote(remoteHost, remotePort);
    return sender.getProtocol() + ":" + localHost + "/" + String(localPort) + "->" + remoteHost + "/" +
           String(remotePort);
}

} // namespace

ConnectionI::ConnectionI(const Handle<ConnectionManagerI>& manager, Type type, bool secure, int zipThreshold)
    : type(type), _manager(manager), _secure(secure), _zipThreshold(zipThreshold),
      _timeout(manager->connectionTimeout()), _lastActiveTicks(getCurTicks()), _lastCallSendTicks(getCurTicks()),
      _calls(getRand(UINT_MAX)) {}

ConnectionI::~ConnectionI() {
    if (!_calls.empty())
        assertPrint("_calls.size() == 0");
}

Handle<NetReceiver> ConnectionI::getNetReceiver() {
    return this;
}

String ConnectionI::getProtocol() {
    return String(_secure ? "s" : "") + (type == Tcp ? "tcp" : "udp");
}

Handle<NetSender> ConnectionI::getActiveSender() {
    const Handle<ConnectionI> child = preferredChild();
    return child ? child->getActiveSender() : _sender;
}

unsigned ConnectionI::getPairSwitches() {
    preferredChild();
    return state().switches();
}

void ConnectionI::setTimeout(int seconds) {
    _timeout = unsigned(std::clamp(seconds, 6, INT_MAX / 1000)) * 1000;
    if (const Handle<ConnectionI> child = _pairChild)
        child->setTimeout(seconds);
}

void ConnectionI::report(int level, const String& what) const {
    if (isLogged(level))
        log(level, "Common", what + ":" + toString());
}

void ConnectionI::queueEvent(Handle<EventBase> event, bool urgent) {
    _manager->events->addEvent(*this, std::move(event), urgent);
}

void ConnectionI::markActive() {
    _lastActiveTicks.store(getCurTicks(), std::memory_order_relaxed);
}

// Getting a sender

void ConnectionI::attachSender(const Handle<NetSender>& sender) {
    adopt(sender, {});
}

bool ConnectionI::connect(const String& host, int port, const String& key) {
    // An outgoing UDP connection learns only by trying whether anybody is there.
    _probe = type == Udp;
    const Handle<NetSender> sender = _manager->driver->connect(type == Tcp ? "tcp" : "udp", "", 0, host, port, this);
    if (!sender)
        log(LogError, "Common", "ConnectionI::connect connect failed:" + host + ":" + String(port));
    return sender && adopt(sender, key);
}

/// The socket may have failed, and the connection closed, before its sender is known here.
bool ConnectionI::adopt(const Handle<NetSender>& sender, const String& key) {
    _text = describe(*sender);
    if (int port = 0; !key.empty() && sender->getRemote(_peer.first, port))
        _peer.second = rtc::sourceAddressFor(_peer.first.str());
    std::unique_lock lock(_mutex);
    if (state().hasEnded()) {
        lock.unlock();
        sender->close();
        return true;
    }
    const Handle<NetSender> previous = _sender;
    _sender = sender;
    lock.unlock();
    if (previous)
        assertPrint("!_sender");
    return _manager->addConnection(this, key);
}

// State

/// Makes the change under the mutex, and then tells those whom it concerns. A connection that is lost closes.
template <class Change>
void ConnectionI::changeState(Change change) {
    using Reach = PairState::Reach;
    std::unique_lock lock(_mutex);
    PairState state = _state;
    const Reach before = state.reach();
    change(state);
    _state = state;
    const Reach after = state.reach();
    if (after == before || after == Reach::Connecting)
        return;
    const Handle<ConnectionI> parent = _pairParent;
    const Handle<ConnectionListener> listener = _listener;
    lock.unlock();

    if (parent)
        parent->onPairChanged();
    if (listener)
        _manager->events->post([self = Handle(this), listener] { self->tellListener(*listener); });
    if (after == Reach::Lost && !state.isReleased())
        close();
}

void ConnectionI::tellListener(ConnectionListener& listener) {
    guarded("ExecuterConnChangedI::execute", [&] {
        if (state().reach() == PairState::Reach::Up)
            listener.onConnected(this);
        else
            listener.onDisconnected(this);
    });
}

void ConnectionI::markConnected() {
    if (!state().isConnected())
        changeState([](PairState& state) { state.moveTo(Life::Connected); });
}

void ConnectionI::onForgotten() {
    changeState([](PairState& state) {
        state.moveTo(Life::Connected);
        state.renew();
    });
}

void ConnectionI::markLost() {
    if (state().life() >= Life::Lost)
        return;
    changeState([](PairState& state) { state.moveTo(Life::Lost); });
    failPending("agent-error:connection closed:");
}

// The pair

void ConnectionI::openPartner(const String& host, int port) {
    const Handle<ConnectionI> child = _manager->make(_secure ? "stcp" : "tcp", _zipThreshold);
    child->_timeout = _timeout.load();
    if (child->connect(host, port, createRandId()))
        setPairChild(child);
}

void ConnectionI::setPairChild(const Handle<ConnectionI>& child) {
    child->_pairParent = this;
    std::unique_lock lock(_mutex);
    if (isReleased()) {
        lock.unlock();
        return child->close();
    }
    _pairChild = child;
    lock.unlock();
    onPairChanged();
}

/// Reads the child's state instead of being told it, so that two reports can't overtake each other.
void ConnectionI::onPairChanged() {
    changeState([&](PairState& state) {
        if (_pairChild)
            state.setPartner(_pairChild->state(), getCurTicks());
    });
}

void ConnectionI::setReplied(bool replied) {
    if (state().hasRepliedItself() == replied)
        return;
    changeState([&](PairState& state) { state.setReplied(replied); });
    if (const Handle<ConnectionI> parent = _pairParent)
        parent->onPairChanged();
}

void ConnectionI::markPeerHeard() {
    if (state().hasHeard())
        return;
    changeState([](PairState& state) { state.setHeard(); });
    if (const Handle<ConnectionI> parent = _pairParent)
        parent->onPairChanged();
}

/// The pair child while it is to carry the traffic.
Handle<ConnectionI> ConnectionI::preferredChild() {
    if (const unsigned now = getCurTicks(); state().isChoiceDue(now))
        changeState([&](PairState& state) { state.choose(now); });
    return state().isOnPartner() ? _pairChild : nullptr;
}

void ConnectionI::probeChild() {
    if (const Handle<ConnectionI> child = _pairChild)
        child->_probe.store(true, std::memory_order_relaxed);
}

/// Only where there is traffic that may need it, since that has set the lost child's `_probe`.
bool ConnectionI::isPartnerDue(unsigned now) const {
    const Handle<ConnectionI> child = state().isPartnerMissed(now) ? _pairChild : nullptr;
    return child && child->isReleased() && child->_probe;
}

void ConnectionI::renewPartner(unsigned now) {
    changeState([now](PairState& state) { state.awaitPartner(now); });
    const Handle<NetSender> sender = _sender;
    String host;
    if (int port = 0; sender && sender->getRemote(host, port))
        openPartner(host, port);
}

/// The other connection of the pair, if it is up.
Handle<ConnectionI> ConnectionI::pairPartner() const {
    Handle<ConnectionI> partner = _pairChild;
    if (!partner)
        partner = _pairParent;
    return partner && partner->state().isConnected() ? partner : nullptr;
}

// The end

void ConnectionI::release() {
    end(Ending::Release);
    unbindReceivers();
}

void ConnectionI::close() {
    end(Ending::Close);
}

unsigned ConnectionI::silentMs() const {
    const unsigned lastActive = _lastActiveTicks; // before the clock, or it could lie in the future
    return getCurTicks() - lastActive;
}

bool ConnectionI::isIdle() const {
    return silentMs() >= _timeout && _calls.empty();
}

bool ConnectionI::closeIfIdle() {
    const Handle<ConnectionI> child = _pairChild, parent = _pairParent;
    if (!isIdle() || (child && !child->isIdle()) || (parent && !parent->isReleased()))
        return false;
    close();
    return true;
}

void ConnectionI::end(Ending ending) {
    const Handle<ConnectionI> self = this;
    const bool closing = ending == Ending::Close;
    bool isNew = false;
    Handle<ConnectionI> child;
    changeState([&](PairState& state) {
        isNew = closing ? !state.isClosed() : !state.isReleased();
        if (!isNew)
            return;
        markActive();
        state.moveTo(closing ? Life::Closed : Life::Released);
        child = std::move(_pairChild);
    });
    if (!isNew)
        return;
    _manager->retire(*this);
    if (ending == Ending::Release)
        queueSignal(DataReleased);
    else if (closing)
        queueEvent(makeHandle<EventBase>(EventBase::Close), false);
    if (child)
        closing ? child->close() : child->release();
}

void ConnectionI::finishClose() {
    static const Handle<NetSender> refusing = makeHandle<DummySender>();
    flushUnits();
    Handle<NetSender> sender;
    changeState([&](PairState& state) {
        state.moveTo(Life::Ended);
        sender = _sender;
        _sender = refusing;
    });

    failPending("agent-error:connection closed:");
    onClosed();
    if (sender)
        sender->close();
    _pairParent.reset();
    unbindAll();
    _replies.clear();
    dropFragments();
}

} // namespace Common
