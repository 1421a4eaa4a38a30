#pragma once

#include "Common/Descriptor.h"
#include "Common/Handle.h"
#include "rtc/src/Common/net/WeakRef.h"

#include <cstdint>
#include <deque>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace Common {

/// A socket object as the poll set knows it.
class NetListener : public virtual Shared {
public:
    /// The socket is readable or has failed. One read is enough: what is left is reported again, after every other
    /// ready socket has had its turn.
    virtual void onRead() = 0;
    virtual void onWrite() {}
    /// Closes the socket and queues `onConnClose` for its receivers.
    virtual void closeOnError() = 0;
};

/// The sockets that the poll thread waits for. It knows their owners without keeping them alive. Any thread may use it.
class net_poll {
public:
    /// Names a socket in the set. Unlike descriptors, keys are never used again, so a late event finds no stranger.
    using Key = uint64_t;

    /// Throws when the system refuses.
    explicit net_poll(int capacity);

    /// Starts watching a socket, whose owner somebody must hold; `key` is set before its first event.
    /// Returns 0 or an error number.
    int add(int fd, NetListener& owner, bool wantWrite, Key& key);
    /// To be called before the descriptor is closed.
    void remove(Key key);
    void setWantWrite(Key key, bool wantWrite);
    /// Leaves a socket alone for a moment, so that a failure that persists doesn't spin the thread. Poll thread only.
    void suspend(Key key);

    /// Sleeps until sockets are ready or `wake` is called, and calls their owners. Poll thread only.
    void serve();
    void wake();

    std::vector<Handle<NetListener>> owners();
    /// Refuses new sockets from now on.
    void seal();

private:
    struct Item {
        int fd;
        bool wantWrite;
        WeakRef<NetListener> owner;
    };
    struct Suspension {
        Key key;
        unsigned ticks;
    };

    bool control(int operation, Key key, int fd, bool wantWrite);
    void resumeDue();
    Handle<NetListener> ownerOf(Key key);

    const Descriptor _epoll;
    const Descriptor _wakeUp;
    const size_t _capacity;
    std::deque<Suspension> _suspended;

    std::mutex _mutex;
    std::unordered_map<Key, Item> _items;
    Key _lastKey = 0;
    bool _sealed = false;
};

} // namespace Common
