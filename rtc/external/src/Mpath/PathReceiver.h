#pragma once

#include "rtc/external/src/Mpath/PathReport.h"

#include <bitset>
#include <unordered_map>

namespace Mpath {

/// The receiving end of one path: drops duplicates, joins halves, and measures loss and delay. It has no lock.
class PathReceiver {
public:
    /// True when `body` is to be used: it is then a whole packet's or a report's. `intervalMs` is the time between
    /// two of our reports.
    bool accept(const MpathHeader& header, Common::Stream& body, unsigned now, int intervalMs);

    /// Over the last three intervals; not valid when the path has been silent for longer. Without `sendDelay`.
    PathReport measure(unsigned now, int intervalMs) const;

    /// Since the sequence numbers last jumped.
    long long bytesReceived() const { return _bytesReceived; }

private:
    static constexpr unsigned WindowSize = 2048;

    /// The packets of a tenth of an interval.
    struct Section {
        unsigned startTicks = 0;
        unsigned delaySum = 0;
        unsigned count = 0; ///< 0 while unused
        unsigned firstSequence = 0;
        unsigned lastSequence = 0;
    };

    struct Half {
        PacketType type;
        Common::Stream data;
    };

    unsigned offsetOf(unsigned sequence) const { return (sequence - _windowBase) & SequenceMask; }
    void restartAt(const MpathHeader& header, unsigned now);
    bool markReceived(unsigned sequence);
    unsigned relativeDelay(unsigned sentMs, unsigned now);
    void addToSection(unsigned sequence, unsigned delay, unsigned now, int intervalMs);
    bool join(const MpathHeader& header, Common::Stream& body);
    int lossPercent(unsigned first, unsigned last) const;

    std::bitset<WindowSize> _received; // by sequence number modulo its size
    unsigned _windowBase = 0;
    unsigned _highest = 0;
    std::unordered_map<unsigned, Half> _halves; // by sequence number, all inside the window

    // The sender's and our clock at the packet with the shortest transit time.
    unsigned _localReference = 0;
    unsigned _remoteReference = 0;

    std::array<Section, 32> _sections; // a ring; the one after the current is always unused
    std::size_t _current = 0;
    long long _bytesReceived = 0;
};

} // namespace Mpath
