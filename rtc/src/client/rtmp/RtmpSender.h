#pragma once

#include "rtc/src/client/rtmp/FlvPacker.h"

#include <memory>
#include <mutex>
#include <string>

namespace vyx {

/// Publishes H.264 and AAC to an RTMP server. Any thread may use it, and nothing waits for the network: a thread of its
/// own connects, sends the metadata, and then sends what it is given.
class RtmpSender {
public:
    enum class State {
        Connecting,
        Connected,
        /// The connection could not be made.
        Failed,
        /// The connection has ended, the server has fallen 4 MiB behind, or the system had no thread for it. Another
        /// sender may do better.
        Lost,
    };

    RtmpSender(const std::string& url, const PushMetadata& metadata);
    /// Returns at once. The thread sends what is queued, closes the connection and ends. When it is still connecting,
    /// nothing is published.
    ~RtmpSender();

    State state() const;

    /// These are false for what FlvPacker refuses, and once the connection has failed or is lost.
    bool SendH264Data(rtc::ByteSpan unit, uint32_t timestampMs, bool endOfFrame);
    bool SendAACData(rtc::ByteSpan frame, uint32_t timestampMs);

private:
    class Outbox;

    bool isUsable() const;

    const std::shared_ptr<Outbox> _outbox;
    std::mutex _packerMutex;
    FlvPacker _packer;
};

} // namespace vyx
