#pragma once

#include "rtc/media/audio/engine/ChannelLink.h"
#include "rtc/media/audio/engine/Mixer.h"
#include "rtc/media/audio/engine/Ticker.h"

namespace qivmme::audio {

/// What the 13 interfaces share: the mixer with its channels under one lock, each channel's link to the user, and the
/// tick that moves sound from and to the devices. The user's code runs only after the lock has been released.
///
/// The `with` functions run a piece of an interface's call and give that call's answer. The piece gives nothing or a
/// VoiceError. When the system has no thread for it, it throws std::system_error and has changed nothing.
class Engine {
public:
    enum class Clock {
        Own,
        Caller, ///< a simulation calls `tick`
    };

    explicit Engine(Clock clock) : _clock(clock) {}
    ~Engine() { terminate(); }

    int start();
    void terminate();
    void tick();

    /// -1 when it fails.
    int createChannel();
    int deleteChannel(int channel);
    int receive(int channel, rtc::ByteSpan packet, const PacketSource& source = {});

    ChannelLink::EngineObserver& observer() { return _observer; }
    CallbackSlot<VoEDeviceObserver>& deviceObserver() { return _deviceObserver; }
    int speakerDelayMs() const { return _speakerDelayMs; }

    /// Gives 0 for no error, else -1.
    int answer(VoiceError error);
    VoiceError lastError() const { return _lastError; }

    template <class Piece>
    int withMixer(Piece piece) {
        std::unique_lock lock(_mutex);
        const VoiceError error = run(piece, *_mixer);
        lock.unlock();
        return answer(error);
    }

    template <class Piece>
    int withChannel(int channel, Piece piece) {
        return withMixer([&](Mixer& mixer) {
            const auto found = mixer.channels().find(channel);
            return found == mixer.channels().end() ? VoiceError::InvalidChannel : run(piece, *found->second);
        });
    }

    /// For AllChannels those of the whole engine.
    template <class Piece>
    int withStages(int channel, Piece piece) {
        if (channel == AllChannels)
            return withMixer([&](Mixer& mixer) { return piece(mixer.stages()); });
        return withChannel(channel, [&](VoiceChannel& found) { return piece(found.stages()); });
    }

    /// This piece runs without the lock.
    template <class Piece>
    int withLink(int channel, Piece piece) {
        const std::shared_ptr<ChannelLink> link = linkOf(channel);
        return answer(link ? run(piece, *link) : VoiceError::InvalidChannel);
    }

private:
    template <class Piece, class Part>
    static VoiceError run(Piece& piece, Part& part) {
        try {
            if constexpr (std::is_void_v<decltype(piece(part))>) {
                piece(part);
                return VoiceError::None;
            } else {
                return piece(part);
            }
        } catch (const std::system_error&) {
            return VoiceError::NoThread;
        }
    }

    bool isIdle();
    std::shared_ptr<ChannelLink> linkOf(int channel);
    void playOut(TappedFrames& tapped);
    void takeIn(TappedFrames& tapped);
    void expectEchoToMove();
    void deliverChannelOutputs();
    void report(VoiceEvent deviceEvent);

    const Clock _clock;
    std::atomic<VoiceError> _lastError = VoiceError::None;
    std::atomic<int> _speakerDelayMs = 0;
    ChannelLink::EngineObserver _observer;
    CallbackSlot<VoEDeviceObserver> _deviceObserver;
    /// Belongs to the ticking thread.
    bool _toldInterrupted = false;

    std::mutex _mutex;
    bool _started = false;
    int _nextChannel = 0;
    std::unique_ptr<Mixer> _mixer = std::make_unique<Mixer>();
    std::map<int, std::shared_ptr<ChannelLink>> _links;
    std::unique_ptr<Ticker> _ticker;
};

/// For a piece that checks something.
constexpr VoiceError unless(bool fine, VoiceError error) {
    return fine ? VoiceError::None : error;
}

/// For a piece that hands over a value which may not be there yet.
template <class T>
VoiceError give(const std::optional<T>& value, T& to) {
    if (value)
        to = *value;
    return unless(value.has_value(), VoiceError::NoData);
}

} // namespace qivmme::audio
