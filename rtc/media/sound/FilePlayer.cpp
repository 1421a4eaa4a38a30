#include "rtc/media/sound/FilePlayer.h"

#include <algorithm>

namespace qivmme::audio {

std::optional<FilePlayer> FilePlayer::open(Open open, Options options) {
    FilePlayer player(std::move(open), options);
    if (!player.rewind())
        return {};
    return player;
}

std::optional<Frame> FilePlayer::next() {
    while (_reader && _waiting.size() < FrameSamples) {
        if (readPiece())
            continue;
        // A round without sound would loop for ever.
        const bool hadSound = _position > int64_t{_options.startMs} * SamplesPerMs;
        if (!_options.loop || !hadSound || !rewind())
            _reader.reset();
    }
    if (_waiting.empty())
        return {};
    Frame frame = takeFrame(_waiting);
    scale(frame, _options.scale);
    return frame;
}

bool FilePlayer::rewind() {
    _reader = _open();
    _position = 0;
    while (_reader && _position < int64_t{_options.startMs} * SamplesPerMs && readPiece()) {
    }
    return _reader != nullptr;
}

bool FilePlayer::readPiece() {
    const int64_t start = int64_t{_options.startMs} * SamplesPerMs;
    const int64_t stop = _options.stopMs > 0 ? int64_t{_options.stopMs} * SamplesPerMs : INT64_MAX;
    Samples piece;
    if (_position >= stop || !_reader->read(piece))
        return false;
    const int64_t end = std::min<int64_t>(stop - _position, std::ssize(piece));
    const int64_t begin = std::clamp<int64_t>(start - _position, 0, end);
    _waiting.insert(_waiting.end(), piece.begin() + begin, piece.begin() + end);
    _position += end;
    return true;
}

} // namespace qivmme::audio
