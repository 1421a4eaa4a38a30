#pragma once

#include "rtc/media/api/VideoEngine.h"
#include "rtc/media/video/Capture.h"
#include "rtc/media/video/Channel.h"

#include <system_error>
#include <type_traits>

namespace qivmme {

/// What the video engine's interfaces share: its channels and captures, the last error, and the lock that lets one call
/// in at a time. No thread of the engine takes that lock, so a call may wait for them while it holds it.
class EngineState {
public:
    struct PlayedFile {
        PictureSource& pictures;
        Renderer& renderer;
    };

    /// Runs `body` as one call of an interface. It gives a ViEError, or nothing when it can't fail. When the system has
    /// no thread for it, it throws std::system_error and has changed nothing.
    template <class Body>
    int call(Body&& body) {
        const std::lock_guard lock(_callMutex);
        try {
            return result(errorOf(body));
        } catch (const std::system_error&) {
            return result(ViENoThread);
        }
    }

    /// The same with `body(Channel&)`.
    template <class Body>
    int onChannel(int id, Body&& body) {
        return call([&] {
            const auto found = channel(id);
            return found ? errorOf(body, *found) : ViEInvalidChannel;
        });
    }

    /// The same with `body(Capture&)`.
    template <class Body>
    int onCapture(int id, Body&& body) {
        return call([&] {
            const auto found = captures.find(id);
            return found != captures.end() ? errorOf(body, *found->second) : ViEInvalidCaptureId;
        });
    }

    /// The same with `body(PictureSource&)`, for a capture or a played file.
    template <class Body>
    int onSource(int id, Body&& body) {
        return call([&] {
            PictureSource* const found = source(id);
            return found ? errorOf(body, *found) : ViEInvalidCaptureId;
        });
    }

    /// A call that registers one of a channel's observers, or without one deregisters it.
    template <class Observer>
    int setObserver(int id, CallbackSlot<Observer> ChannelObservers::*slot, Observer* observer = nullptr) {
        return onChannel(id, [&](Channel& channel) { (channel.observers().*slot).set(observer); });
    }

    /// Notes a failure, and gives the call's result.
    int result(ViEError error);
    int takeLastError() { return _lastError.exchange(ViENoError); }
    /// Null for an unknown id. This alone may be used outside a call, since packets must not wait for one.
    std::shared_ptr<Channel> channel(int id);

    /// Channels and captures draw on the same ids, since either may be rendered.
    int newId();
    /// Takes a capture or a file away from the channels that it feeds.
    void disconnectInput(int sourceId);
    /// Of a channel, a capture or a played file; null for an unknown id.
    Renderer* renderer(int id);

    CallbackSlot<VoiceEngine> voiceEngine;
    std::map<int, std::shared_ptr<Capture>> captures;
    Guarded<std::map<int, std::shared_ptr<Channel>>> channels;
    /// Whoever plays a file enters it here for as long as it plays.
    std::map<int, PlayedFile> playedFiles;
    /// Told of each channel and capture that is about to end.
    std::function<void(int id)> onEnding;

private:
    PictureSource* source(int id);

    template <class Body, class... Arguments>
    static ViEError errorOf(Body& body, Arguments&... arguments) {
        if constexpr (std::is_void_v<decltype(body(arguments...))>) {
            body(arguments...);
            return ViENoError;
        } else {
            return body(arguments...);
        }
    }

    std::mutex _callMutex;
    std::atomic<int> _lastError = ViENoError;
    int _lastId = 0;
};

/// For a call's body.
constexpr ViEError unless(bool succeeded, ViEError error) {
    return succeeded ? ViENoError : error;
}

} // namespace qivmme
