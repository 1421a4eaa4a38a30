#pragma once

#include "rtc/media/api/VoEExternalMedia.h"
#include "rtc/media/files/OpenFilm.h"
#include "rtc/media/video/picture/PictureSource.h"

#include <thread>

namespace qivmme {

/// Plays an MP4 or AVI file at its own pace, on a thread of its own: its pictures to a picture source, its sound to the
/// voice engine's feeds. Any thread may control it.
class FilmPlayer {
public:
    enum Outlet { Playout, Microphone };

    struct Options {
        bool loop = false;
        bool paused = false;
    };

    FilmPlayer(int fileId, OpenFilm film, Options options);
    /// Waits for the thread, and so for a listener or the observer that it is calling.
    ~FilmPlayer();

    PictureSource& pictures() { return _output; }
    /// It is also told what has happened before.
    void setObserver(ViEFileObserver& observer);
    /// Null ends the outlet's sound. There is sound only at the normal speed.
    void setFeed(Outlet outlet, std::unique_ptr<SoundFeed> feed, float volume);

    void setPlaying(bool playing);
    void setSpeed(double speed);
    /// A paused film shows the picture there.
    void seek(int64_t positionMs);
    /// False unless it is paused.
    bool proceed(int frames);

private:
    struct Feed {
        std::unique_ptr<SoundFeed> feed;
        float volume = 1;
    };

    /// Where in the film, counted through all its rounds, the clock stood at some moment.
    struct Pace {
        double positionMs = 0;
        int64_t atMs = 0;
        double speed = 1;
        bool playing = true;

        double position(int64_t nowMs) const { return positionMs + (playing ? (nowMs - atMs) * speed : 0); }
        void moveTo(double position);
    };

    using Lock = std::unique_lock<std::mutex>;

    void run();
    bool tellObserver(Lock& lock);
    void goTo(int64_t timeMs, int64_t roundStartMs, Lock& lock);
    /// False when nothing is due.
    bool playWhatIsDue(Lock& lock);
    void showPicture(Lock& lock);
    void playSound(Lock& lock);
    std::chrono::milliseconds timeUntilDue() const;

    const int _fileId;
    const bool _loop;
    PictureSource _output;

    // The thread's own.
    std::unique_ptr<FilmTrack<FilmPicture>> _pictureTrack;
    std::unique_ptr<FilmTrack<FilmSound>> _soundTrack;
    std::optional<FilmPicture> _nextPicture;
    std::optional<FilmSound> _nextSound;
    int64_t _roundStartMs = 0;
    /// How far this round has reached, and when its last picture came.
    int64_t _reachedMs = 0;
    int64_t _lastPictureMs = 0;
    bool _toldStart = false;
    bool _toldEnd = false;

    std::mutex _mutex;
    std::condition_variable _changed;
    ViEFileObserver* _observer = nullptr;
    std::array<Feed, 2> _feeds;
    Pace _pace;
    std::optional<int64_t> _seekToMs;
    int _stepsWanted = 0;
    bool _stopping = false;

    std::thread _thread;
};

} // namespace qivmme
