#pragma once

#include "rtc/src/Channel/Units.h"

namespace Common::channel {

/// Says when a body may be sent. The maximum rate is a hard limit; below it the pace follows what is really sent, up
/// at once and down in steps, so that it is the rate which the path is known to have carried. Rates are in kbps.
/// Until setRates() nothing is held back.
class Pacer {
public:
    explicit Pacer(Ticks now) : _stepTime(now), _tickTime(now) {}

    void setRates(int maximum, int minimum, Ticks now);
    /// Credits the time that has passed.
    void tick(Ticks now);
    void onSent(int bytes, Ticks now);

    bool maySend() const { return _burst.bytes <= 0 && _send.bytes <= (_maximum - _pace) * BytesPerKbit; }
    /// So little has been sent that the pace is about to fall.
    bool hasSpare() const { return _send.bytes < _step; }
    /// How much could be sent just to keep the pace up; 0 unless hasSpare() and no burst is being paid off.
    int spareBytes() const { return hasSpare() && _burst.bytes < 0 ? -_send.bytes : 0; }

    int pace() const { return _pace; }
    bool isAtMaximum() const { return _pace >= _maximum; }
    /// Slow paths get small packets.
    int maxPayload() const;

private:
    /// Bytes sent ahead of a rate.
    struct Debt {
        int bytes = 0;
        int thousandths = 0;

        void credit(int kbps, Ticks elapsed);
    };

    void setPace(int pace, Ticks now);

    int _maximum = 0;
    int _minimum = 0;
    int _pace = 0;
    int _step = 0; ///< the (negative) send debt at which the pace falls, and by as much
    Ticks _stepTime;
    Ticks _tickTime;
    Debt _send;  ///< against the pace
    Debt _burst; ///< against the maximum
};

} // namespace Common::channel
