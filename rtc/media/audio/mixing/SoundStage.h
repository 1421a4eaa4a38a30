#pragma once

#include "rtc/media/audio/mixing/Feed.h"
#include "rtc/media/audio/mixing/Tap.h"
#include "rtc/media/sound/FilePlayer.h"

#include <utility>

namespace qivmme::audio {

/// The controls of one direction, of a channel or of the whole engine: a file and feeds are added to the sound, its
/// volume is set, and its level and taps see the result.
class SoundStage {
public:
    enum class Muting {
        Source, ///< only the sound that comes in, as a microphone is muted while a file goes on
        Everything,
    };

    explicit SoundStage(Muting muting) : _muting(muting) {}

    void process(Frame& frame, TappedFrames& tapped);

    /// Unless it `mixes`, the file takes the place of the sound that comes in.
    void playFile(std::optional<FilePlayer> file, bool mixes = true);
    bool playsFile() const { return _file.has_value(); }
    /// True once after a file has reached its end.
    bool takeFileEnded() { return std::exchange(_fileEnded, false); }

    void addFeed(const Feed& feed) { _feeds.push_back(feed.queue()); }
    Taps& taps() { return _taps; }

    bool muted() const { return _muted; }
    void setMuted(bool muted) { _muted = muted; }
    float volume() const { return _volume; }
    void setVolume(float volume) { _volume = volume; }
    /// The peak of the last 100 ms.
    int level() const { return std::ranges::max(_peaks); }
    void clearLevel() { _peaks = {}; }

private:
    void addFileAndFeeds(Frame& frame);

    Muting _muting;
    bool _muted = false;
    float _volume = 1;
    std::optional<FilePlayer> _file;
    bool _fileMixes = true;
    bool _fileEnded = false;
    std::vector<std::weak_ptr<FeedQueue>> _feeds;
    Taps _taps;
    std::array<int, 10> _peaks{};
};

} // namespace qivmme::audio
