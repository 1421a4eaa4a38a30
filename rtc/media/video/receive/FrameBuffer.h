#pragma once

#include "rtc/media/video/receive/PartialFrame.h"
#include "rtc/media/video/receive/PlayoutClock.h"
#include "rtc/src/toolbox/Sequence.h"

namespace qivmme {

/// Holds received packets until they make a frame that the decoder can take and whose time has come. What depends on a
/// lost frame is withheld; so a loss above the lowest temporal level costs a few frames and no key frame. It is given
/// the time and has no lock.
///
/// A decoder that falls behind skips to the newest due frame that it can take, and so comes down to the lower levels.
/// If it falls further still, a key frame is wanted, and it goes on with what it has until that is there to skip to.
class FrameBuffer {
public:
    /// Beyond these the oldest frames go.
    static constexpr size_t MaxPackets = 4096;
    static constexpr int64_t MaxAgeMs = 3000;
    /// How long a due frame may wait for the decoder before frames are skipped, and before a key frame is wanted.
    static constexpr int64_t SkipAfterMs = 300;
    static constexpr int64_t KeyFrameAfterMs = 1000;

    struct DueFrame {
        ReceivedFrame frame;
        /// When it would have been due without the extra delay.
        int64_t scheduledMs = 0;
    };

    void add(VideoPacket packet, int64_t nowMs);
    /// The next frame for the decoder, if its time has come. Those before it are given up.
    std::optional<DueFrame> take(int64_t nowMs);
    std::optional<int64_t> nextDueMs() const;

    /// For waiting for the sound.
    void setExtraDelay(int ms) { _extraDelayMs = ms; }
    void onDecodeError();
    /// Whether the stream has been stuck for so long that no repair is to be expected, or the decoder is far behind.
    bool needsKeyFrame(int patienceMs, int64_t nowMs) const;
    size_t packetCount() const { return _packetCount; }

private:
    /// The extended time stamp, and the spatial layer.
    using Position = std::pair<int64_t, int>;

    struct Entry {
        PartialFrame packets;
        int64_t lastPacketMs = 0;
        std::optional<DueFrame> whole;
    };
    using Entries = std::map<Position, Entry>;

    bool isNewStream(const VideoPacket& packet) const;
    int64_t dueMs(const Entry& entry) const { return entry.whole->scheduledMs + _extraDelayMs; }
    int64_t waitedMs(const Entry& entry, int64_t nowMs) const;
    Entries::const_iterator firstDecodable() const;
    /// The first decodable frame, or a later one if that has waited for long.
    Entries::const_iterator nextToDecode(int64_t nowMs) const;
    void dropOldest();

    Entries _entries;
    size_t _packetCount = 0;
    std::optional<uint32_t> _sender;
    VideoCodecType _codec = VideoCodecType::None;
    const Coding* _coding = nullptr;
    rtc::Unwrapper<uint32_t> _timestamps;
    std::optional<Position> _lastTaken;
    /// None before the first packet.
    std::unique_ptr<ReferenceTracker> _references;
    PlayoutClock _clock;
    int _extraDelayMs = 0;
};

} // namespace qivmme
