#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <optional>
#include <string>

namespace rtc::rse {

/// A named value on one of a call's two data streams:
///
///     12 34 56 78 | version 1 | name length (8 bits) | value length (16 bits) | name 00 | value 00
///
/// The lengths count the zero bytes. A value of length 0 is left out altogether.
struct DataPacket {
    std::string name;
    std::optional<std::string> value{};

    /// Logs why a packet is none.
    static std::optional<DataPacket> decode(ByteSpan packet);

    bool operator==(const DataPacket&) const = default;
};

} // namespace rtc::rse
