#include "rtc/src/Common/net/NetPoll.h"

#include "Common/Exception.h"
#include "Common/Time.h"
#include "rtc/src/Common/net/NetLog.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>

#include <array>
#include <cerrno>

namespace Common {
namespace {

constexpr net_poll::Key WakeUpKey = 0;
constexpr int SuspendMs = 100;
constexpr int MaxEvents = 64;

} // namespace

net_poll::net_poll(int capacity)
    : _epoll(epoll_create1(EPOLL_CLOEXEC)), _wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)),
      _capacity(std::max(capacity, 0)) {
    if (!control(EPOLL_CTL_ADD, WakeUpKey, _wakeUp.get(), false))
        throw Exception("net_poll_create failed");
}

int net_poll::add(int fd, NetListener& owner, bool wantWrite, Key& key) {
    const std::lock_guard lock(_mutex);
    if (_sealed || _items.size() >= _capacity)
        return _sealed ? ESHUTDOWN : EMFILE;
    if (!control(EPOLL_CTL_ADD, ++_lastKey, fd, wantWrite))
        return errno;
    key = _lastKey;
    _items.emplace(key, Item{fd, wantWrite, WeakRef(owner)});
    return 0;
}

void net_poll::remove(Key key) {
    const std::lock_guard lock(_mutex);
    if (const auto item = _items.extract(key))
        control(EPOLL_CTL_DEL, key, item.mapped().fd, false);
}

void net_poll::setWantWrite(Key key, bool wantWrite) {
    const std::lock_guard lock(_mutex);
    const auto item = _items.find(key);
    if (item != _items.end() && std::exchange(item->second.wantWrite, wantWrite) != wantWrite)
        control(EPOLL_CTL_MOD, key, item->second.fd, wantWrite);
}

void net_poll::suspend(Key key) {
    const std::lock_guard lock(_mutex);
    const auto item = _items.find(key);
    if (item != _items.end() && control(EPOLL_CTL_DEL, key, item->second.fd, false))
        _suspended.push_back({key, getCurTicks()});
}

void net_poll::resumeDue() {
    for (; !_suspended.empty() && getCurTicks() - _suspended.front().ticks >= SuspendMs; _suspended.pop_front()) {
        const std::lock_guard lock(_mutex);
        if (const auto item = _items.find(_suspended.front().key); item != _items.end())
            control(EPOLL_CTL_ADD, item->first, item->second.fd, item->second.wantWrite);
    }
}

void net_poll::serve() {
    resumeDue();
    std::array<epoll_event, MaxEvents> events;
    const int count = epoll_wait(_epoll.get(), events.data(), MaxEvents, _suspended.empty() ? -1 : SuspendMs);
    for (int i = 0; i < count; ++i) {
        const Key key = events[i].data.u64;
        const uint32_t happened = events[i].events;
        if (key == WakeUpKey) {
            eventfd_t wakeUps;
            eventfd_read(_wakeUp.get(), &wakeUps);
        } else if (const Handle<NetListener> owner = ownerOf(key)) {
            if (happened & (EPOLLIN | EPOLLERR | EPOLLHUP))
                guarded("receiver", [&] { owner->onRead(); });
            if (happened & EPOLLOUT)
                owner->onWrite();
        }
    }
}

void net_poll::wake() {
    eventfd_write(_wakeUp.get(), 1);
}

std::vector<Handle<NetListener>> net_poll::owners() {
    std::vector<Handle<NetListener>> result;
    const std::lock_guard lock(_mutex);
    for (const auto& entry : _items)
        if (Handle<NetListener> owner = entry.second.owner.lock())
            result.push_back(std::move(owner));
    return result;
}

void net_poll::seal() {
    const std::lock_guard lock(_mutex);
    _sealed = true;
}

bool net_poll::control(int operation, Key key, int fd, bool wantWrite) {
    epoll_event event{.events = wantWrite ? EPOLLIN | EPOLLOUT : uint32_t{EPOLLIN}, .data = {.u64 = key}};
    return epoll_ctl(_epoll.get(), operation, fd, &event) == 0;
}

Handle<NetListener> net_poll::ownerOf(Key key) {
    const std::lock_guard lock(_mutex);
    const auto item = _items.find(key);
    return item == _items.end() ? Handle<NetListener>() : item->second.owner.lock();
}

} // namespace Common
