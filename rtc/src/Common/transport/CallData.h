#pragma once

#include "Common/Stream.h"

#include <cstdint>
#include <functional>

// Call data is all that crosses a connection except raw data. It travels in units of a type byte and a payload; a long
// payload takes several.
namespace Common {

/// The low half of the type byte.
enum DataType : uint8_t {
    DataRequest = 0,
    DataReply = 1,
    DataCheckAlive = 2,
    DataFragment = 3, ///< the next piece of a long payload
    DataReleased = 4,
    DataReset = 5, ///< the peer has forgotten the calls that we wait for
    DataAlive = 14,
};
constexpr uint8_t DataMaskType = 0x0F;
constexpr uint8_t DataFlagZipped = 0x10;
constexpr uint8_t DataFlagFirstFragment = 0x20;

constexpr int MaxUnitPayload = 65536;
constexpr int MaxCallData = 0x3FFFBFF;

/// Hands `send` the type byte and the payload of each unit, and whether another follows; it stops with false at the
/// first that is refused.
bool splitCallData(uint8_t typeByte, Stream payload, const std::function<bool(uint8_t, Stream&, bool)>& send);

/// Puts the units of one direction together again.
class Reassembly {
public:
    enum Step {
        Complete,
        Incomplete,
        // After these, nothing is under way any more.
        TooBig,   ///< more than was announced, or a further piece without a first
        TooSmall, ///< a first piece without its length
        InvalidLength,
    };

    /// Whether a unit of this type would give up a payload that is under way.
    bool isInterruptedBy(uint8_t typeByte) const;
    /// On `Complete` the two arguments have become the call data: its type with `DataFlagZipped`, and its payload.
    Step add(uint8_t& typeByte, Stream& payload);
    void clear();

private:
    Step begin(uint8_t typeByte, Stream& piece);
    Step extend(uint8_t& typeByte, Stream& piece);

    uint8_t _typeByte = 0;
    int _length = 0;
    Stream _data;
};

} // namespace Common
