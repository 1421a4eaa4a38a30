#pragma once

#include "rtc/mvd/core/Vie.h"

#include <optional>

namespace rtc::mvd {

/// What video needs of the voice component: its engine, for lip sync and the sound of films, and its channels.
class VoiceLink {
public:
    explicit VoiceLink(qivmme::ViEBase& base) : _base(base) {}

    /// Gives the video engine the voice engine that runs at the moment, or takes it away.
    int AudioSyncEnable(bool on);
    std::optional<int> channelOf(uint32_t voiceStream) const;
    /// The codec of a type of sound file.
    std::optional<qivmme::AudioCodec> recordingCodec(uint32_t fileType) const;

private:
    qivmme::ViEBase& _base;
    qivmme::VoiceEngine* _bound = nullptr;
};

} // namespace rtc::mvd
