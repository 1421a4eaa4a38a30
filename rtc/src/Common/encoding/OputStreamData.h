#pragma once

#include "Common/OputStream.h"

namespace Common {

/// Writes the binary form. It works on a bare BufferRef, so a value costs no lock.
class OputStreamData final : public OputStream {
public:
    OputStreamData() { *_bytes.appendSpace(1) = StreamBinary; }

    int getType() const override { return StreamBinary; }
    Stream getStream() const override { return Stream(_bytes); }

private:
    /// Enough for a small request with its call parameters, which then never has to move.
    static constexpr std::size_t FirstRoom = 256;

    char* extend(int len) override { return _bytes.appendSpace(len); }
    void append(const BufferRef& bytes) override { _bytes.append(bytes); }

    BufferRef _bytes{{}, BufferRef::Headroom, FirstRoom};
};

} // namespace Common
