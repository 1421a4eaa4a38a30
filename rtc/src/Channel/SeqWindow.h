#pragma once

#include "rtc/src/Channel/Units.h"

#include <deque>
#include <optional>
#include <utility>

namespace Common::channel {

/// Packets by sequence number, from first() on, with holes. A packet stays where it is until it is dropped.
template <class Packet>
class SeqWindow {
public:
    explicit SeqWindow(Seqno first) : _first(first) {}

    Seqno first() const { return _first; }

    const Packet* find(Seqno seqno) const {
        const size_t index = indexOf(seqno);
        return index < _slots.size() && _slots[index] ? &*_slots[index] : nullptr;
    }
    Packet* find(Seqno seqno) { return const_cast<Packet*>(std::as_const(*this).find(seqno)); }

    /// `seqno` must not lie before first().
    Packet& put(Seqno seqno, Packet&& packet) {
        const size_t index = indexOf(seqno);
        while (_slots.size() <= index)
            _slots.emplace_back();
        return _slots[index].emplace(std::move(packet));
    }

    void dropFirst() {
        if (!_slots.empty())
            _slots.pop_front();
        ++_first;
    }

private:
    size_t indexOf(Seqno seqno) const { return static_cast<Seqno>(seqno - _first); }

    Seqno _first;
    std::deque<std::optional<Packet>> _slots;
};

} // namespace Common::channel
