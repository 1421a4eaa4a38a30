#pragma once

#include "Common/Stream.h"

#include <sys/uio.h>

#include <array>

namespace Common {

/// The pieces of one write, where they lie. It holds none of them.
template <size_t Capacity>
class Gather {
public:
    /// Adds as many of the pieces as there is room for; false when one is left out.
    bool add(const Stream& data) {
        for (const BufferRef& piece : data.contents().pieces()) {
            if (_count == Capacity)
                return false;
            _pieces[_count++] = {const_cast<char*>(piece.data()), piece.view().size()};
            _size += piece.view().size();
        }
        return true;
    }

    std::span<iovec> pieces() { return {_pieces.data(), _count}; }
    size_t size() const { return _size; }

private:
    std::array<iovec, Capacity> _pieces;
    size_t _count = 0;
    size_t _size = 0;
};

} // namespace Common
