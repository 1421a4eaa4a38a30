#pragma once

#include "rtc/media/api/VoENetEqStats.h"
#include "rtc/media/audio/codecs/Codec.h"
#include "rtc/media/audio/jitter/StallMemory.h"
#include "rtc/media/audio/jitter/TimeStretcher.h"
#include "rtc/media/audio/jitter/TransitWindow.h"

#include <map>

namespace qivmme::audio {

/// Turns the packets of one sender, however they arrive, into an even stream of frames with as little delay as the
/// network allows. Its only clock is the count of the frames taken from it, so it follows a speaker that runs fast or
/// slow, or takes frames in bursts, just as it follows the network. All times are in samples.
///
/// The sound is played as far behind its time stamps as nearly all recent packets arrived, with a margin while
/// packets queue. When the next packet isn't there the buffer conceals and waits for it, until a later one is due.
/// Delay beyond the target is taken out of the speech a pitch period at a time.
class JitterBuffer {
public:
    static constexpr int MaxDelayMs = 1000;
    static constexpr int DefaultCapacity = 200;

    enum class Kind {
        Original,
        Redundant, ///< a second copy of a packet that is missing
        Recovery,  ///< the packet after a missing one, for Decoder::recover
    };

    struct Packet {
        /// Of its first sample, on the sender's clock.
        int64_t time = 0;
        std::shared_ptr<Decoder> decoder;
        rtc::Bytes payload;
        Kind kind = Kind::Original;
        /// The sender has sent no packet after it that has come.
        bool newest = true;
    };

    /// False for a payload that its decoder refuses.
    bool insert(Packet packet);
    Frame nextFrame();
    /// For another sender, or after a break in playing. The limits and the counts stay.
    void reset();

    void setMinimumDelayMs(int ms) { _minimumDelay = int64_t{ms} * SamplesPerMs; }
    void setCapacity(int packets) { _capacity = packets; }
    int capacity() const { return _capacity; }

    /// On the sender's clock, of the sample that comes out next. None until a packet has been played.
    std::optional<int64_t> position() const;
    /// How long the quickest packets wait.
    int delayMs() const;
    JitterStatistics statistics() const;

private:
    struct Waiting {
        Packet packet;
        int duration = 0;
    };

    bool breaksTimeline(const Packet& packet) const;
    /// How far the sound is behind its time stamps, and how far it should be.
    int64_t offset() const;
    int64_t targetOffset() const;

    bool nextPacketFollows() const;
    bool nextPacketIsDue() const;
    void decodeNextPacket();
    void conceal();
    void adjustDelay();
    void dropBacklog();

    int64_t _minimumDelay = 0;
    int _capacity = DefaultCapacity;

    int64_t _clock = 0;
    TransitWindow _transits;
    StallMemory _stalls;
    std::map<int64_t, Waiting> _waiting;
    /// What has been decoded or concealed and not yet taken, and the time of the sound that should follow it.
    Samples _sound;
    std::optional<int64_t> _nextTime;
    std::shared_ptr<Decoder> _lastDecoder;
    int64_t _concealedInARow = 0;

    TimeStretcher _stretcher;
    bool _shrinking = false;
    int64_t _lastAdjustment = 0;

    JitterStatistics _counts;
    int64_t _stretched = 0;
    int64_t _compressed = 0;
};

} // namespace qivmme::audio
