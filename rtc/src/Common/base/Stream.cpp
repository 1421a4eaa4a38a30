#include "Common/Stream.h"

#include "Common/Util.h"

#include <algorithm>
#include <ostream>

namespace Common {

void Stream::swap(Stream& other) noexcept {
    Stream mine = *this;
    *this = other;
    other = std::move(mine);
}

Stream Stream::slice(int pos, int len) const {
    return Stream(inspect([&](const BufferRef& bytes) { return bytes.slice(pos, len, BufferRef::Headroom); }));
}

void Stream::putTail(const void* data, int len) {
    change([&](BufferRef& bytes) { bytes.append(toView(data, len)); });
}

void Stream::putTail(const Stream& other) {
    const BufferRef tail = other.buffer();
    change([&](BufferRef& bytes) { bytes.append(tail); });
}

char* Stream::getTailBuf(int len) {
    return len > 0 ? change([&](BufferRef& bytes) { return bytes.appendSpace(len); }) : nullptr;
}

char* Stream::getHeadBuf(int len) {
    return len > 0 ? change([&](BufferRef& bytes) { return growHead(bytes, len); }) : nullptr;
}

char* Stream::growHead(BufferRef& bytes, int len) {
    char* space = bytes.prependSpace(len);
    if (_readPos != NoCursor)
        _readPos += len;
    return space;
}

void Stream::cutHead(int len) noexcept {
    if (len <= 0)
        return;
    change([&](BufferRef& bytes) {
        bytes.cutHead(len);
        _readPos -= len;
        dropLostCursor();
    });
}

void Stream::cutTail(int len) noexcept {
    change([&](BufferRef& bytes) {
        bytes.cutTail(len);
        dropLostCursor();
    });
}

void Stream::linearize() {
    change([](BufferRef& bytes) { bytes.linearize(); });
}

void Stream::dropLostCursor() noexcept {
    if (_readPos < 0 || _readPos > size() || empty())
        _readPos = NoCursor;
}

bool Stream::setReadPos(int pos) noexcept {
    return inspect([&](const BufferRef& bytes) {
        _readPos = pos >= 0 && pos < bytes.size() ? pos : NoCursor;
        return _readPos != NoCursor;
    });
}

int Stream::remaining() const noexcept {
    return inspect([&](const BufferRef&) { return unread(); });
}

bool Stream::getBool(bool& out) noexcept {
    unsigned char byte = 0;
    if (!getByte(byte))
        return false;
    out = byte != 0;
    return true;
}

bool Stream::getStream(Stream& out, int len) {
    bool complete = true;
    out = Stream(inspect([&](const BufferRef& bytes) {
        complete = len >= 0 && len <= unread();
        const int count = complete || len > BufferRef::CopyLimit ? std::min(len, unread()) : 0;
        if (count <= 0)
            return BufferRef();
        BufferRef part = bytes.slice(_readPos, count, BufferRef::Headroom);
        _readPos += count;
        return part;
    }));
    return complete;
}

std::ostream& operator<<(std::ostream& out, const Stream& stream) {
    const BufferRef bytes = stream.buffer();
    const char* separator = "";
    for (const unsigned char byte : bytes.view())
        out << std::exchange(separator, " ") << formatString("%02X", byte);
    return out;
}

} // namespace Common
