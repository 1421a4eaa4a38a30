#pragma once

#include "rtc/mvc/MvcTypes.h"

#include <map>
#include <mutex>
#include <optional>

namespace qivmme {
struct AudioCodec;
class VoiceEngine;
} // namespace qivmme

namespace rtc::mvc {

/// What the video component may know of the voice engine. It has a lock of its own: video asks while it holds its
/// module lock, and a voice listener that holds the voice lock may call into video.
class ChannelDirectory {
public:
    /// Null when it is about to go.
    void setEngine(qivmme::VoiceEngine* engine);
    /// -1 when the stream has none any more.
    void setChannel(MVC_STREAM_ID id, int channel);

    qivmme::VoiceEngine* engine() const;
    int channelOf(MVC_STREAM_ID id) const;
    std::optional<qivmme::AudioCodec> codecByType(uint32_t fileType) const;

private:
    mutable std::mutex _mutex;
    qivmme::VoiceEngine* _engine = nullptr;
    std::map<MVC_STREAM_ID, int> _channels;
};

} // namespace rtc::mvc
