#pragma once

#include "rtc/media/api/VoEExternalMedia.h"
#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/video/codecs/Coding.h"
#include "rtc/media/video/picture/PictureSource.h"

#include <atomic>
#include <deque>
#include <thread>

namespace qivmme {

/// Records a source's pictures, upright and fitted into the recording's size, with the voice engine's sound. It encodes
/// and writes on a thread of its own, so a slow disk holds up no call; pictures that it has no time for are left out.
/// The pictures keep step with the sound, which follows the sound card's clock and may have gaps.
class FilmRecorder {
public:
    /// Null when the settings are impossible or the file can't be created. `source` must outlive the recorder, and
    /// `sound` may be null.
    static std::unique_ptr<FilmRecorder> start(RecordingSettings settings, PictureSource& source,
                                               VoEExternalMedia* sound);
    /// Writes what still waits, and closes the file.
    ~FilmRecorder();

    bool writes(const std::string& path) const;
    /// The file can't be written any more, as on a full disk, or the encoder refuses every picture. What the file has
    /// stays, with its companion.
    bool hasFailed() const { return _failed; }

private:
    /// What has come since the thread last looked.
    struct Input {
        std::deque<I420Frame> pictures;
        std::vector<int16_t> sound;
        int64_t timeMs = 0;
    };

    FilmRecorder(RecordingSettings settings, PictureSource& source);

    bool listenToSound(VoEExternalMedia* sound);
    void takePicture(I420Frame picture);
    void takeSound(std::span<const int16_t> samples);
    /// How far the recording has come. It stands still while the program does.
    int64_t timeMs();
    void run();
    bool write(Input& input, bool last);
    bool writePicture(const I420Frame& picture, int64_t timeMs);
    /// False when the codec refuses the format.
    bool renewEncoder();
    I420Frame fitted(const I420Frame& picture) const;

    const RecordingSettings _settings;
    PictureSource& _source;
    std::atomic<bool> _failed = false;

    // The thread's own.
    /// None when the pictures are written raw.
    const Coding* _coding = nullptr;
    std::unique_ptr<VideoEncoder> _encoder;
    std::unique_ptr<FilmWriter> _writer;
    I420Frame _lastPicture;
    int64_t _lastPictureMs = 0;
    std::optional<int64_t> _refusingSinceMs;
    int64_t _nextKeyFrameMs = 0;

    std::mutex _mutex;
    std::condition_variable _changed;
    Input _input;
    double _nextPictureDueMs = 0;
    int64_t _lastLookMs;
    int64_t _elapsedMs = 0;
    double _soundMs = 0;
    /// By how much the sound is shorter than the time elapsed, smoothed.
    double _soundLagMs = 0;
    bool _stopping = false;

    std::unique_ptr<PictureSource::Subscription> _subscription;
    std::unique_ptr<SoundTap> _tap;
    std::thread _thread;
};

} // namespace qivmme
