#include "rtc/media/audio/mixing/SoundStage.h"

namespace qivmme::audio {

void SoundStage::process(Frame& frame, TappedFrames& tapped) {
    if (_muted)
        frame = {};
    addFileAndFeeds(frame);
    scale(frame, _muted && _muting == Muting::Everything ? 0 : _volume);

    std::shift_right(_peaks.begin(), _peaks.end(), 1);
    _peaks.front() = peakOf(frame);
    _taps.write(frame, tapped);
}

void SoundStage::playFile(std::optional<FilePlayer> file, bool mixes) {
    _file = std::move(file);
    _fileMixes = mixes;
    _fileEnded = false;
}

void SoundStage::addFileAndFeeds(Frame& frame) {
    Frame added{};
    bool replaces = false;
    if (const std::optional<Frame> played = _file ? _file->next() : std::nullopt) {
        added = *played;
        replaces = !_fileMixes;
    } else if (_file) {
        _file.reset();
        _fileEnded = true;
    }
    std::erase_if(_feeds, [](const auto& feed) { return feed.expired(); });
    for (const auto& weakFeed : _feeds) {
        if (const auto feed = weakFeed.lock()) {
            mixInto(added, feed->read());
            replaces |= !feed->mixes();
        }
    }
    if (replaces)
        frame = added;
    else
        mixInto(frame, added);
}

} // namespace qivmme::audio
