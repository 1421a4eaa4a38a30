#pragma once

#include "rtc/src/toolbox/Bytes.h"
#include "rtc/src/utils/MediaProfile.h"

namespace vyx {

/// One connection to an RTMP server, which a thread of its own makes and feeds. Nothing here waits for the network,
/// not even the destructor: a server that doesn't answer holds up neither the room nor the encoders.
class PushConnection {
public:
    /// The sound of a push: AAC, mono.
    static constexpr uint32_t SampleRate = 32'000;
    static constexpr uint32_t AudioKbps = 32;

    enum class State {
        Connecting,
        Connected,
        Refused, ///< it never came about
        Lost,    ///< it has ended, or the server doesn't keep up
    };

    PushConnection(const std::string& url, const DeliverLayersProfile& picture);
    ~PushConnection();

    State state() const;
    /// Both are dropped unless it is connected, and so is video before the first key frame.
    void sendAudio(rtc::ByteSpan adtsFrame, uint32_t timeMs);
    void sendVideo(rtc::ByteSpan nalUnit, uint32_t timeMs, bool endsFrame);

private:
    class Worker;

    const std::shared_ptr<Worker> _worker;
};

} // namespace vyx
