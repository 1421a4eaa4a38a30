#include "peers/cloud/media/MediaLeg.h"

#include "Common/Time.h"

using namespace Common;

namespace peers {

void MediaLeg::attach(const Handle<Connection>& connection, const Handle<DataReceiver>& receiver) {
    if (const Handle<Connection> previous = detach(); previous && previous != connection)
        previous->release();
    _receiver = receiver;
    _connection = connection;
    connection->setDataReceiver(this, /*inProcessor=*/false);
}

Handle<Connection> MediaLeg::detach() {
    _receiver.reset();
    return std::move(_connection);
}

void MediaLeg::drop() {
    if (const Handle<Connection> connection = _connection)
        connection->release();
}

void MediaLeg::carry(Direction direction, const Stream& packet) {
    if (_dead)
        return;
    const int delayMs = _delayMs;
    if (delayMs == 0)
        return deliver(direction, packet);
    const std::lock_guard lock(_delayedMutex);
    _delayed.push_back({getCurTicks() + unsigned(delayMs), direction, packet});
}

void MediaLeg::schedule() {
    std::unique_lock lock(_delayedMutex);
    while (!_delayed.empty() && int(getCurTicks() - _delayed.front().dueTicks) >= 0) {
        const Delayed due = std::move(_delayed.front());
        _delayed.pop_front();
        lock.unlock();
        deliver(due.direction, due.packet);
        lock.lock();
    }
}

void MediaLeg::deliver(Direction direction, const Stream& packet) {
    if (direction == Direction::FromClient) {
        if (const Handle<DataReceiver> receiver = _receiver)
            receiver->onRecvData({}, packet);
    } else if (const Handle<Connection> connection = _connection) {
        connection->sendData(packet);
    }
}

} // namespace peers
