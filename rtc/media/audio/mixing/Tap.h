#pragma once

#include "rtc/media/api/VoEExternalMedia.h"
#include "rtc/media/rtp/CallbackSlot.h"
#include "rtc/media/sound/Resampler.h"

namespace qivmme::audio {

/// Somebody who listens to a point in the engine: a neighbour, or a recording.
class Tap final : public SoundTap {
public:
    /// The engine's end, which may outlive the tap.
    using Line = CallbackSlot<Tap>;
    /// Gives false when it wants to hear no more.
    using Listener = std::function<bool(SampleSpan)>;

    Tap(int sampleRate, Listener listener) : _resampler(SampleRate, sampleRate), _listener(std::move(listener)) {
        _line->set(this);
    }
    ~Tap() override { _line->set(nullptr); }

    std::weak_ptr<Line> line() const { return _line; }
    void hear(const Frame& frame) {
        if (_listens)
            _listens = _listener(_resampler.convert(frame));
    }
    /// From any thread.
    bool listens() const { return _listens; }

private:
    Resampler _resampler;
    const Listener _listener;
    std::atomic<bool> _listens = true;
    const std::shared_ptr<Line> _line = std::make_shared<Line>();
};

/// A frame for a tap, to be handed over once the engine's lock has been released.
struct TappedFrame {
    std::shared_ptr<Tap::Line> line;
    Frame frame;

    void deliver() const {
        line->call([this](Tap& tap) { tap.hear(frame); });
    }
};
using TappedFrames = std::vector<TappedFrame>;

/// The taps at one point, of which one may be its recording.
class Taps {
public:
    void add(const Tap& tap) { _lines.push_back(tap.line()); }
    bool empty() const { return _lines.empty(); }

    /// Gives the recording that it replaces, which must end outside the engine's lock.
    [[nodiscard]] std::unique_ptr<Tap> replaceRecording(std::unique_ptr<Tap> recording) {
        if (recording)
            add(*recording);
        _recording.swap(recording);
        return recording;
    }

    /// False too when it has ended by itself.
    bool isRecording() const { return _recording && _recording->listens(); }

    void write(const Frame& frame, TappedFrames& tapped) {
        std::erase_if(_lines, [](const auto& line) { return line.expired(); });
        for (const auto& weakLine : _lines)
            if (auto line = weakLine.lock())
                tapped.push_back({std::move(line), frame});
    }

private:
    std::vector<std::weak_ptr<Tap::Line>> _lines;
    std::unique_ptr<Tap> _recording;
};

} // namespace qivmme::audio
