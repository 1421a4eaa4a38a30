#include "rtc/src/Channel/Pacer.h"

#include "rtc/src/Channel/ChannelPacket.h"

#include <algorithm>

namespace Common::channel {
namespace {

constexpr int MinPayload = 256;
constexpr Ticks StepInterval = 500;
/// An idle sender saves up this many bytes for each kbps of the maximum: 31 ms worth.
constexpr int BurstBytesPerKbit = 4;

} // namespace

void Pacer::Debt::credit(int kbps, Ticks elapsed) {
    // A few seconds already pay off the largest debt and fill the largest credit.
    const int64_t total = int64_t{kbps} * BytesPerKbit * std::min<Ticks>(elapsed, 4000) + thousandths;
    bytes -= static_cast<int>(total / 1000);
    thousandths = static_cast<int>(total % 1000);
}

void Pacer::setPace(int pace, Ticks now) {
    _pace = pace;
    _step = -BytesPerKbit * std::min(std::max(1, pace / 21), pace - _minimum);
    _stepTime = now;
}

void Pacer::setRates(int maximum, int minimum, Ticks now) {
    const bool followsMaximum = _pace == 0 || _pace == _maximum;
    _maximum = maximum;
    _minimum = std::min(minimum, maximum);
    setPace(followsMaximum ? maximum : std::clamp(_pace, _minimum, maximum), now);
    _send.bytes = std::clamp(_send.bytes, -_pace * BytesPerKbit, _pace * BytesPerKbit);
}

void Pacer::tick(Ticks now) {
    const Ticks elapsed = now - _tickTime;
    _tickTime = now;

    _send.credit(_pace, elapsed);
    if (_step != 0 && hasSpare() && now - _stepTime >= StepInterval) {
        _send.bytes -= _step;
        setPace(_pace + _step / BytesPerKbit, now);
    }
    _send.bytes = std::max(_send.bytes, -_pace * BytesPerKbit);

    _burst.credit(_maximum, elapsed);
    _burst.bytes = std::max(_burst.bytes, -_maximum * BurstBytesPerKbit);
}

void Pacer::onSent(int bytes, Ticks now) {
    _send.bytes = std::min(_send.bytes + bytes, _pace * BytesPerKbit);
    _burst.bytes = std::min(_burst.bytes + bytes, _maximum * BytesPerKbit);
    if (const int raise = std::min(_maximum - _pace, _send.bytes / BytesPerKbit); raise > 0) {
        _send.bytes -= raise * BytesPerKbit;
        setPace(_pace + raise, now);
    }
}

int Pacer::maxPayload() const {
    return _maximum == 0 ? MaxPayload : std::clamp(_pace * 16, MinPayload, MaxPayload);
}

} // namespace Common::channel
