#pragma once

#include "Common/OputStream.h"

namespace Common {

/// Writes the binary form. It works on a bare Buffer, so a value costs no lock.
class OputStreamData final : public OputStream {
public:
    OputStreamData() { *_bytes.appendSpace(1) = StreamBinary; }

    int getType() const override { return StreamBinary; }
    Stream getStream() const override { return Stream(_bytes); }

private:
    char* extend(int len) override { return _bytes.appendSpace(len); }

    Buffer _bytes;
};

} // namespace Common
