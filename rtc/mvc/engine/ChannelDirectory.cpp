#include "rtc/mvc/engine/ChannelDirectory.h"

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/mvc/engine/Codecs.h"

namespace rtc::mvc {

void ChannelDirectory::setEngine(qivmme::VoiceEngine* engine) {
    const std::lock_guard lock(_mutex);
    _engine = engine;
}

void ChannelDirectory::setChannel(MVC_STREAM_ID id, int channel) {
    const std::lock_guard lock(_mutex);
    _channels[id] = channel;
}

qivmme::VoiceEngine* ChannelDirectory::engine() const {
    const std::lock_guard lock(_mutex);
    return _engine;
}

int ChannelDirectory::channelOf(MVC_STREAM_ID id) const {
    const std::lock_guard lock(_mutex);
    const auto found = _channels.find(id);
    return found == _channels.end() ? -1 : found->second;
}

std::optional<qivmme::AudioCodec> ChannelDirectory::codecByType(uint32_t fileType) const {
    const std::lock_guard lock(_mutex);
    return _engine ? GetCodecByType(_engine->codec(), fileType, false) : std::nullopt;
}

} // namespace rtc::mvc
