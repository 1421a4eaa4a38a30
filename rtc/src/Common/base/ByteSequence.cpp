#include "Common/ByteSequence.h"

#include <functional>

namespace Common {

int ByteSequence::compareLocked(const ByteSequence& other) const noexcept {
    if (this == &other)
        return 0;
    // In the order of their addresses, or two threads that compare the same pair could wait for each other.
    const bool mineFirst = std::less<>()(this, &other);
    const std::lock_guard first(mineFirst ? _lock : other._lock);
    const std::lock_guard second(mineFirst ? other._lock : _lock);
    const int difference = size() - other.size();
    return difference != 0 ? difference : _buffer.compare(other._buffer);
}

bool ByteSequence::byteAt(int index, unsigned char& out) const noexcept {
    const std::lock_guard guard(_lock);
    if (index < 0 || index >= size())
        return false;
    out = static_cast<unsigned char>(_buffer.at(index));
    return true;
}

// Bytes are lent with a NUL behind them too. Adding it later could move them, from under a pointer that is in use.
void ByteSequence::lend() const noexcept {
    if (!std::exchange(_lentIsCurrent, true))
        _lent = _buffer.withNul();
}

const char* ByteSequence::lendBytes(int& len, int pos) const noexcept {
    const std::lock_guard guard(_lock);
    if (pos < 0 || pos >= size()) {
        len = 0;
        return "";
    }
    lend();
    len = size() - pos;
    return _lent.data() + pos;
}

const char* ByteSequence::lendText(int& len) const {
    const std::lock_guard guard(_lock);
    len = size();
    if (len == 0)
        return "";
    lend();
    return _lent.data();
}

} // namespace Common
