#pragma once

#include "rtc/media/api/VoiceTypes.h"

#include <functional>
#include <memory>
#include <span>

namespace qivmme {

/// Takes mono sound at about the pace at which it is to be heard, from one thread at a time. Destroying it ends it.
class SoundFeed {
public:
    virtual ~SoundFeed() = default;
    /// Blocks may have any length. At most two seconds wait; beyond that the oldest sound is dropped.
    virtual void write(std::span<const int16_t> samples) = 0;
};

/// Destroying it ends the calls of its listener, and waits for one that is running.
class SoundTap {
public:
    virtual ~SoundTap() = default;
};

enum class TapPoint {
    Microphone, ///< as it is sent, with files and feeds
    Playout,
    Call, ///< both, mixed
};

/// Sound from and to the engine's neighbours, such as a film that is played or recorded. Each call takes AllChannels
/// too, and gives null when it fails. Feeds and taps may outlive their channel and the engine.
class VoEExternalMedia {
public:
    /// Gets 10 ms of mono sound at a time on the engine's thread, silence too.
    using Listener = std::function<void(std::span<const int16_t> samples)>;

    virtual ~VoEExternalMedia() = default;

    /// Adds to what the channel plays.
    virtual std::unique_ptr<SoundFeed> OpenPlayoutFeed(int channel, int sampleRate) = 0;
    /// Adds to what the channel sends, or takes the microphone's place.
    virtual std::unique_ptr<SoundFeed> OpenMicrophoneFeed(int channel, int sampleRate, bool mixWithMicrophone) = 0;
    virtual std::unique_ptr<SoundTap> OpenTap(int channel, TapPoint point, int sampleRate, Listener listener) = 0;
};

} // namespace qivmme
