#include "rtc/media/video/film/FilmRecorder.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/files/Recovery.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <cmath>
#include <filesystem>
#include <utility>

namespace qivmme {
namespace {

constexpr int MaxFrameRate = 60;
constexpr int64_t KeyFrameIntervalMs = 2000;
/// While no picture comes the last one is written this often, so that the sound goes on into the file.
constexpr int64_t StillPictureMs = 500;
/// An encoder that has refused everything for so long won't recover.
constexpr int64_t LongestRefusalMs = 5000;
constexpr size_t MaxWaitingPictures = 10;
constexpr size_t MaxWaitingSoundSeconds = 30;
/// After a longer stall, or a sleep of the machine, the voice engine doesn't make up for more.
constexpr int64_t LongestStallMs = 500;
/// For each block of 10 ms, so that the pictures fall into step within some seconds and never run backwards.
constexpr double LagSmoothing = 500;
constexpr double LargestLagStepMs = 5;

TapPoint tapPointOf(RecordedAudio source) {
    return source == RecordedAudio::Microphone ? TapPoint::Microphone
           : source == RecordedAudio::Playout  ? TapPoint::Playout
                                               : TapPoint::Call;
}

int even(int64_t side) {
    return static_cast<int>(side & ~1);
}

} // namespace

FilmRecorder::FilmRecorder(RecordingSettings settings, PictureSource& source)
    : _settings(std::move(settings)), _source(source), _lastLookMs(rtc::monotonicMs()) {}

std::unique_ptr<FilmRecorder> FilmRecorder::start(RecordingSettings settings, PictureSource& source,
                                                  VoEExternalMedia* sound) {
    VideoCodec& video = settings.video;
    video.width = even(video.width);
    video.height = even(video.height);
    video.maxFrameRate = std::clamp(video.maxFrameRate, 1, MaxFrameRate);
    const FilmPlugin* const plugin = FilmPlugin::get();
    if (!plugin || !I420Frame(video.width, video.height))
        return nullptr;

    std::unique_ptr<FilmRecorder> recorder(new FilmRecorder(settings, source));
    recorder->_coding = codingOf(video.type);
    if ((recorder->_coding && !recorder->renewEncoder()) || !recorder->listenToSound(sound) ||
        !(recorder->_writer = plugin->create(settings)))
        return nullptr;

    recorder->_thread = std::thread(&FilmRecorder::run, recorder.get());
    markUnfinished(settings.path, settings.format);
    recorder->_subscription =
        source.subscribe({[self = recorder.get()](const Picture& picture) { self->takePicture(picture.frame); }});
    return recorder;
}

FilmRecorder::~FilmRecorder() {
    _subscription.reset();
    _tap.reset();
    std::unique_lock lock(_mutex);
    _stopping = true;
    _changed.notify_one();
    lock.unlock();
    if (_thread.joinable())
        _thread.join();
}

bool FilmRecorder::writes(const std::string& path) const {
    std::error_code error;
    return std::filesystem::equivalent(path, _settings.path, error);
}

bool FilmRecorder::listenToSound(VoEExternalMedia* sound) {
    if (_settings.audioSource == RecordedAudio::None)
        return true;
    if (sound)
        _tap = sound->OpenTap(AllChannels, tapPointOf(_settings.audioSource), _settings.audio.sampleRate,
                              [this](std::span<const int16_t> samples) { takeSound(samples); });
    return _tap != nullptr;
}

void FilmRecorder::takePicture(I420Frame picture) {
    const std::lock_guard lock(_mutex);
    picture.captureTimeMs = timeMs();
    // The frame rate is kept on average, so that a source of the same rate loses nothing to its jitter.
    const double interval = 1000.0 / _settings.video.maxFrameRate;
    const auto now = static_cast<double>(picture.captureTimeMs);
    if (now < _nextPictureDueMs - interval || _input.pictures.size() == MaxWaitingPictures)
        return;
    _nextPictureDueMs = std::max(_nextPictureDueMs, now - interval / 2) + interval;
    _input.pictures.push_back(std::move(picture));
    _changed.notify_one();
}

void FilmRecorder::takeSound(std::span<const int16_t> samples) {
    const std::lock_guard lock(_mutex);
    if (_input.sound.size() >= MaxWaitingSoundSeconds * _settings.audio.sampleRate)
        return;
    _input.sound.insert(_input.sound.end(), samples.begin(), samples.end());
    _soundMs += 1000. * double(samples.size()) / _settings.audio.sampleRate;
    _soundLagMs += std::clamp((double(timeMs()) - _soundMs) / LagSmoothing, -LargestLagStepMs, LargestLagStepMs);
}

int64_t FilmRecorder::timeMs() {
    const int64_t now = rtc::monotonicMs();
    _elapsedMs += std::min(now - std::exchange(_lastLookMs, now), LongestStallMs);
    return _elapsedMs - std::llround(_soundLagMs);
}

void FilmRecorder::run() {
    Input input;
    bool writable = true;
    for (bool last = false; writable && !last;) {
        std::unique_lock lock(_mutex);
        _changed.wait_for(lock, std::chrono::milliseconds(100),
                          [this] { return _stopping || !_input.pictures.empty(); });
        last = _stopping;
        input.pictures = std::exchange(_input.pictures, {});
        input.sound.insert(input.sound.end(), _input.sound.begin(), _input.sound.end());
        _input.sound.clear();
        input.timeMs = timeMs();
        lock.unlock();
        writable = write(input, last);
    }

    _failed = !_writer->close() || !writable;
    if (_failed)
        Trace::add(TraceError, TraceModule::Video, -1, "the recording %s can't be written", _settings.path.c_str());
    else
        markFinished(_settings.path, _settings.format);
}

bool FilmRecorder::write(Input& input, bool last) {
    for (const I420Frame& picture : input.pictures)
        if (!writePicture(fitted(picture), picture.captureTimeMs))
            return false;

    if (input.timeMs - _lastPictureMs >= StillPictureMs || (last && !_lastPicture)) {
        I420Frame still =
            _lastPicture ? _lastPicture : fitted(I420Frame::black(_settings.video.width, _settings.video.height));
        still.captureTimeMs = input.timeMs;
        if (!writePicture(still, input.timeMs))
            return false;
    }
    // The sound waits for the first picture, which the file begins with.
    return !_lastPicture || _writer->writeSound(std::exchange(input.sound, {}));
}

bool FilmRecorder::writePicture(const I420Frame& picture, int64_t timeMs) {
    std::optional<VideoEncoder::Frame> frame;
    if (_encoder)
        frame = _encoder->encode(picture, timeMs >= _nextKeyFrameMs);
    if (_coding && !frame) {
        // It is left out. The new encoder begins with a key frame.
        renewEncoder();
        if (!_refusingSinceMs)
            _refusingSinceMs = timeMs;
        return timeMs - *_refusingSinceMs < LongestRefusalMs;
    }

    _refusingSinceMs.reset();
    _lastPictureMs = timeMs;
    if (!std::exchange(_lastPicture, picture))
        timeMs = 0;
    if (!frame)
        return _writer->writePicture(picture.bytes(), timeMs, true);
    if (frame->keyFrame)
        _nextKeyFrameMs = timeMs + KeyFrameIntervalMs;
    return _writer->writePicture(_coding->join(frame->units), timeMs, frame->keyFrame);
}

bool FilmRecorder::renewEncoder() {
    const VideoCodec& video = _settings.video;
    _encoder = _coding->makeEncoder({video.width, video.height},
                                    {video.startBitrate * 1000, static_cast<float>(video.maxFrameRate)});
    return _encoder != nullptr;
}

I420Frame FilmRecorder::fitted(const I420Frame& picture) const {
    const int width = _settings.video.width;
    const int height = _settings.video.height;
    const I420Frame upright = picture.upright();
    const int shownWidth = std::clamp(even(int64_t{height} * upright.width() / upright.height()), 2, width);
    const int shownHeight = std::clamp(even(int64_t{width} * upright.height() / upright.width()), 2, height);

    I420Frame result = upright.scaled(shownWidth, shownHeight);
    if (shownWidth != width || shownHeight != height) {
        I420Frame canvas = I420Frame::black(width, height);
        canvas.paste(result, even((width - shownWidth) / 2), even((height - shownHeight) / 2));
        result = canvas;
    }
    _source.recordFilter.call([&](ViEEffectFilter& filter) {
        const size_t size = result.bytes().size();
        filter.transform({result.edit().y, size}, width, height);
    });
    return result;
}

} // namespace qivmme
