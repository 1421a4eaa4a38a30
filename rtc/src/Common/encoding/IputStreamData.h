#pragma once

#include "Common/IputStream.h"
#include "rtc/src/Common/encoding/Failures.h"

namespace Common {

/// Reads the binary form. It works on a bare BufferRef, so a value costs no lock.
class IputStreamData final : public IputStream {
public:
    /// `encoded` begins with the form byte.
    explicit IputStreamData(BufferRef encoded) : _bytes(std::move(encoded)) {}

    int getType() const override { return StreamBinary; }
    Stream getStream() const override {
        Stream whole(_bytes);
        whole.setReadPos(0);
        return whole;
    }

private:
    const char* take(int len) override { return _bytes.peek(advance(len), len, _number); }
    BufferRef takeBuffer(int len, int headroom) override { return _bytes.slice(advance(len), len, headroom); }

    int advance(int len) {
        if (len < 0 || len > _bytes.size() - _position)
            throwReadFailed();
        return std::exchange(_position, _position + len);
    }

    const BufferRef _bytes;
    int _position = 1;
    char _number[sizeof(long long)];
};

} // namespace Common
