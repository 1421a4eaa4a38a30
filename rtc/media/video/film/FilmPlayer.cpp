#include "rtc/media/video/film/FilmPlayer.h"

#include "rtc/src/toolbox/Stopwatch.h"

#include <utility>

namespace qivmme {
namespace {

/// Sound is handed over a little early, so that its feed never runs dry.
constexpr int64_t SoundLeadMs = 40;
/// A film that has fallen further behind goes on from there and doesn't hurry.
constexpr int64_t MaxLagMs = 500;
constexpr int64_t MinPictureMs = 10;
/// The stack's clock may skip ahead, which no wait notices.
constexpr double MaxWaitMs = 100;

} // namespace

void FilmPlayer::Pace::moveTo(double position) {
    positionMs = position;
    atMs = rtc::monotonicMs();
}

FilmPlayer::FilmPlayer(int fileId, OpenFilm film, Options options)
    : _fileId(fileId), _loop(options.loop), _pictureTrack(std::move(film.pictures)), _soundTrack(std::move(film.sound)),
      _nextPicture(std::move(film.firstPicture)), _nextSound(std::move(film.firstSound)) {
    _pace.playing = !options.paused;
    _pace.moveTo(0);
    _thread = std::thread(&FilmPlayer::run, this);
}

FilmPlayer::~FilmPlayer() {
    Lock lock(_mutex);
    _stopping = true;
    _changed.notify_one();
    lock.unlock();
    if (_thread.joinable())
        _thread.join();
}

void FilmPlayer::setObserver(ViEFileObserver& observer) {
    const Lock lock(_mutex);
    _observer = &observer;
    _changed.notify_one();
}

void FilmPlayer::setFeed(Outlet outlet, std::unique_ptr<SoundFeed> feed, float volume) {
    const Lock lock(_mutex);
    _feeds[outlet].feed.swap(feed);
    _feeds[outlet].volume = volume;
}

void FilmPlayer::setPlaying(bool playing) {
    const Lock lock(_mutex);
    _pace.moveTo(_pace.position(rtc::monotonicMs()));
    _pace.playing = playing;
    _stepsWanted = 0;
    _changed.notify_one();
}

void FilmPlayer::setSpeed(double speed) {
    const Lock lock(_mutex);
    _pace.moveTo(_pace.position(rtc::monotonicMs()));
    _pace.speed = speed;
    _changed.notify_one();
}

void FilmPlayer::seek(int64_t positionMs) {
    const Lock lock(_mutex);
    _seekToMs = positionMs;
    _stepsWanted = _pace.playing ? 0 : 1;
    _changed.notify_one();
}

bool FilmPlayer::proceed(int frames) {
    const Lock lock(_mutex);
    if (_pace.playing)
        return false;
    _stepsWanted += frames;
    _changed.notify_one();
    return true;
}

/// Each step lets go of the lock while it decodes or calls out, so everything is looked at anew after it.
void FilmPlayer::run() {
    Lock lock(_mutex);
    while (!_stopping) {
        if (const auto position = std::exchange(_seekToMs, std::nullopt)) {
            goTo(*position, 0, lock);
            _pace.moveTo(static_cast<double>(*position));
        } else if (_loop && !_nextPicture && !_nextSound && _reachedMs > 0) {
            goTo(0, _roundStartMs + _reachedMs, lock);
        } else if (!tellObserver(lock) && !playWhatIsDue(lock)) {
            _changed.wait_for(lock, timeUntilDue());
        }
    }
}

bool FilmPlayer::tellObserver(Lock& lock) {
    const bool ended = !_nextPicture && !_nextSound;
    ViEFileObserver* const observer = _observer;
    if (!observer || (_toldStart && (!ended || _toldEnd)))
        return false;
    lock.unlock();
    _toldEnd = std::exchange(_toldStart, true);
    rtc::guarded("film observer",
                 [&] { _toldEnd ? observer->onFileEnded(_fileId) : observer->onFileStarted(_fileId); });
    lock.lock();
    return true;
}

void FilmPlayer::goTo(int64_t timeMs, int64_t roundStartMs, Lock& lock) {
    lock.unlock();
    _pictureTrack->seek(timeMs);
    _nextPicture = _pictureTrack->next();
    if (_soundTrack) {
        _soundTrack->seek(timeMs);
        _nextSound = _soundTrack->next();
    }
    _roundStartMs = roundStartMs;
    _reachedMs = _lastPictureMs = timeMs;
    _toldEnd = false;
    lock.lock();
}

bool FilmPlayer::playWhatIsDue(Lock& lock) {
    double position = _pace.position(rtc::monotonicMs()) - _roundStartMs;
    const int64_t nextMs =
        std::min(_nextPicture ? _nextPicture->timeMs : INT64_MAX, _nextSound ? _nextSound->timeMs : INT64_MAX);
    if (_pace.playing && position - nextMs > MaxLagMs) {
        position = nextMs;
        _pace.moveTo(_roundStartMs + position);
    }
    if (_nextSound && _nextSound->timeMs <= position + (_pace.playing ? SoundLeadMs : 0)) {
        playSound(lock);
        return true;
    }
    const bool stepping = _stepsWanted > 0;
    if (!_nextPicture || (!stepping && _nextPicture->timeMs > position))
        return false;
    _stepsWanted -= stepping;
    if (stepping)
        _pace.moveTo(_roundStartMs + _nextPicture->timeMs);
    showPicture(lock);
    return true;
}

void FilmPlayer::showPicture(Lock& lock) {
    lock.unlock();
    I420Frame frame = I420Frame::copyOf(_nextPicture->i420, _nextPicture->width, _nextPicture->height);
    frame.rotation = _nextPicture->rotation;
    frame.captureTimeMs = rtc::monotonicMs();
    if (frame)
        _output.deliver({frame});

    // The last picture lasts as long as the one before it.
    const int64_t timeMs = _nextPicture->timeMs;
    _reachedMs = std::max(_reachedMs, timeMs + std::max(timeMs - std::exchange(_lastPictureMs, timeMs), MinPictureMs));
    _nextPicture = _pictureTrack->next();
    lock.lock();
}

void FilmPlayer::playSound(Lock& lock) {
    for (const auto& [feed, volume] : _feeds) {
        if (!feed || !_pace.playing || _pace.speed != 1)
            continue;
        std::vector<int16_t> samples = _nextSound->samples;
        for (int16_t& sample : samples)
            sample = static_cast<int16_t>(std::clamp<float>(sample * volume, INT16_MIN, INT16_MAX));
        feed->write(samples);
    }

    lock.unlock();
    _reachedMs =
        std::max(_reachedMs, _nextSound->timeMs + std::ssize(_nextSound->samples) * 1000 / OpenFilm::SampleRate);
    _nextSound = _soundTrack->next();
    lock.lock();
}

std::chrono::milliseconds FilmPlayer::timeUntilDue() const {
    const double position = _pace.position(rtc::monotonicMs()) - _roundStartMs;
    double waitMs = MaxWaitMs;
    if (_pace.playing && _nextPicture)
        waitMs = std::min(waitMs, (_nextPicture->timeMs - position) / _pace.speed);
    if (_pace.playing && _nextSound)
        waitMs = std::min(waitMs, (_nextSound->timeMs - SoundLeadMs - position) / _pace.speed);
    return std::chrono::milliseconds(static_cast<int64_t>(std::max(waitMs, 1.0)));
}

} // namespace qivmme
