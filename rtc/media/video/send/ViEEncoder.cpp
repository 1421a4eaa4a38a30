#include "rtc/media/video/send/ViEEncoder.h"

#include "rtc/media/api/Trace.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme {
namespace {

constexpr size_t MaxWaitingCodedPictures = 64;
constexpr int64_t FarBehindMs = 2000;
constexpr int64_t CatchUpLogIntervalMs = 10'000;

} // namespace

bool ViEEncoder::start() {
    if (_thread.joinable())
        return false;
    const std::lock_guard lock(_mutex);
    // First, since the system may refuse it. It waits for the lock.
    _thread = std::thread(&ViEEncoder::ChannelEncodeProcess, this);
    _link.setSending(true);
    _running = true;
    _stage.requestKeyFrame();
    restartSchedule();
    return true;
}

void ViEEncoder::stop() {
    if (!_thread.joinable())
        return;
    {
        const std::lock_guard lock(_mutex);
        _running = false;
        _waitingPicture.reset();
        _waitingCoded.clear();
        _codedInput = {};
    }
    _changed.notify_one();
    _thread.join();
    _link.setSending(false);
    _layers = {};
    _announced = {};
}

void ViEEncoder::setCodec(const VideoCodec& codec, bool newChoice) {
    const std::lock_guard lock(_mutex);
    _stage.setCodec(codec, newChoice);
    if (Compositor::isLayout(codec.svc.layoutMode))
        _compositor.configure(static_cast<Compositor::Layout>(codec.svc.layoutMode), codec.width, codec.height);
    restartSchedule();
}

void ViEEncoder::ConnectSource(int id, bool main) {
    const std::lock_guard lock(_mutex);
    if (!_compositor.hasSources())
        restartSchedule();
    _codedInput = {};
    _compositor.ConnectSource(id, main);
}

void ViEEncoder::DisconnectSource(int id) {
    const std::lock_guard lock(_mutex);
    _compositor.DisconnectSource(id);
}

void ViEEncoder::restartSchedule() {
    _startTime = rtc::monotonicMs();
    _frameCount = 0;
    _changed.notify_one();
}

bool ViEEncoder::isComposing() const {
    return _stage.codec() && Compositor::isLayout(_stage.codec()->svc.layoutMode) && _compositor.hasSources();
}

void ViEEncoder::storePicture(int sourceId, const Picture& picture) {
    std::unique_lock lock(_mutex);
    if (isComposing()) {
        _compositor.put(sourceId, picture.frame);
    } else if (_running) {
        _waitingPicture = picture;
        lock.unlock();
        _changed.notify_one();
    }
}

void ViEEncoder::deliverCoded(rtc::ByteSpan unit, MdlVideoCaptureEncoder& description) {
    const std::lock_guard lock(_mutex);
    if (!_running || !_stage.codec() || !CodedInput::suits(_stage.codec()->type))
        return;
    auto frames = _codedInput.add(unit, description, _stage.levels(), rtc::monotonicMs());
    if (_codedInput.takeKeyFrameRequest())
        _stage.requestKeyFrame();
    if (_stage.takeKeyFrameRequest())
        description.flags |= MdlVideoCaptureEncoder::KeyFrameWanted;
    if (frames.empty())
        return;
    if (_waitingCoded.size() == MaxWaitingCodedPictures) {
        // The pictures after a dropped one can't be decoded, so every layer begins anew.
        _codedInput = {};
        return;
    }
    // A picture of the source before this one would be encoded into the midst of the new stream.
    _waitingPicture.reset();
    _waitingCoded.push_back(std::move(frames));
    _changed.notify_one();
}

void ViEEncoder::ChannelEncodeProcess() {
    pthread_setname_np(pthread_self(), "EncodingThread");
    std::unique_lock lock(_mutex);
    while (_running) {
        const auto coded = std::exchange(_waitingCoded, {});
        auto picture = std::exchange(_waitingPicture, std::nullopt);
        if (coded.empty() && !picture) {
            if (isComposing())
                picture = composeWhenDue(lock);
            else
                _changed.wait(lock);
        }
        lock.unlock();
        for (const std::vector<EncodedFrame>& frames : coded)
            send(frames, 0);
        // The receivers now follow the source's stream, so our own must begin with a key frame again.
        if (!coded.empty())
            _layers = {};
        if (picture)
            encodePicture(std::move(*picture));
        lock.lock();
    }
}

std::optional<Picture> ViEEncoder::composeWhenDue(std::unique_lock<std::mutex>& lock) {
    const int64_t nowMs = rtc::monotonicMs();
    const int64_t elapsed = nowMs - _startTime;
    const int64_t expected = (_frameCount + 1) * 1000 / _stage.codec()->maxFrameRate;
    if (elapsed < expected) {
        _changed.wait_for(lock, std::chrono::milliseconds(expected - elapsed));
        return {};
    }
    ++_frameCount;
    if (elapsed >= expected + FarBehindMs) {
        if (_lastCatchUpLog == 0 || nowMs - _lastCatchUpLog > CatchUpLogIntervalMs) {
            _lastCatchUpLog = nowMs;
            Trace::add(TraceWarning, TraceModule::Video, _channel, "%s can't catch up: realMs %lld, elapseMs %lu",
                       "ChannelEncodeProcess", static_cast<long long>(elapsed), static_cast<unsigned long>(expected));
        }
        // What a sleep of the machine or too slow an encoder has missed isn't made up for.
        restartSchedule();
    }
    return Picture{_compositor.MergeFrame(nowMs)};
}

void ViEEncoder::encodePicture(Picture picture) {
    const bool hasRtp = !_observers.nalTransport.isSet();
    const auto job = withStage([&](EncodeStage& stage) { return stage.plan(picture, hasRtp); });
    if (!job)
        return;
    I420Frame& frame = picture.frame;
    if (job->brightness)
        _brightness.apply(frame);
    if (job->contrast)
        enhanceContrast(frame);
    if (job->turnPixels)
        frame = frame.upright();
    _pictures.deliver(picture);

    const LayeredEncoder::Result result = _layers.encode(frame, job->encoding, job->keyFrame);
    send(result.frames, result.qp);
    announce(job->encoding);
    if (result.failed) {
        Trace::add(TraceError, TraceModule::Video, _channel, "%s: Error encoding frame %u", "DeliverFrame0",
                   videoTimestamp(frame.captureTimeMs));
        _observers.encoder.call([](ViEEncoderObserver& observer) { observer.onEncodeError(); });
    }
}

void ViEEncoder::send(const std::vector<EncodedFrame>& frames, int qp) {
    if (frames.empty())
        return;
    size_t bytes = 0;
    for (const EncodedFrame& frame : frames) {
        bytes += frame.size();
        const bool asUnits = _observers.nalTransport.call([&](ViENalTransport& transport) {
            for (const rtc::Bytes& unit : frame.units)
                transport.sendNalUnit(_channel, unit, frame.timestamp(), &unit == &frame.units.back());
        });
        if (!asUnits)
            _link.sendFrame(frame);
    }

    const bool keyFrame = frames.back().isKeyFrame();
    const std::lock_guard lock(_mutex);
    _bytes += bytes;
    ++_statistics.frameRate;
    _statistics.idrCount += keyFrame;
    _statistics.qp = qp;
    _stage.rate().optimizer().OnEncodedFrame(bytes, keyFrame);
    _stage.rate().optimizer().OnEncodedFrameInfo(qp);
}

void ViEEncoder::announce(const LayeredEncoder::Settings& settings) {
    const SendLevels levels(settings.levels, static_cast<int>(settings.layers.size()));
    const SpatialLayer top =
        levels.highestLayer() < 0 ? SpatialLayer{} : settings.layers[size_t(levels.highestLayer())];
    const Announced before = std::exchange(_announced, {top.width, top.height, levels.word()});
    if (before == _announced)
        return;
    _observers.encoder.call([&](ViEEncoderObserver& observer) {
        if (top.width != before.width || top.height != before.height)
            observer.onEncodedSize(_channel, top.width, top.height);
        observer.onSendLevels(_channel, top.width, top.height, levels.word());
    });
}

void ViEEncoder::onFeedback(const rtp::Feedback& feedback) {
    const std::lock_guard lock(_mutex);
    _stage.onFeedback(feedback, rtc::monotonicMs());
    _statistics.sliCount += feedback.pictureLoss;
    if (_running && _stage.codec())
        _stage.rate().onFeedback(feedback, rtc::monotonicMs());
}

void ViEEncoder::report() {
    std::unique_lock lock(_mutex);
    if (!_running)
        return;
    _stage.rate().optimizer().MeasureFrameRates();
    _statistics.kbps = static_cast<int>(std::exchange(_bytes, 0) * 8 / 1000);
    _statistics.targetKbps = static_cast<int>(_stage.rate().target().kbps);
    const EncoderStatistics statistics = _statistics;
    _statistics.frameRate = 0;
    const auto rates = _stage.rate().sentRates();
    lock.unlock();
    _observers.encoder.call([&](ViEEncoderObserver& observer) {
        observer.onOutgoingRate(_channel, statistics);
        observer.onProtectionRate(_channel, rates.video, rates.fec, rates.nack);
    });
}

} // namespace qivmme
