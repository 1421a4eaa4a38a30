#pragma once

#include "rtc/media/sound/SoundFile.h"

#include <functional>
#include <optional>

namespace qivmme::audio {

/// Gives a sound file frame by frame.
class FilePlayer {
public:
    /// Opens the file at its start, for each round of a loop. Null when it can't.
    using Open = std::function<std::unique_ptr<SoundReader>()>;

    struct Options {
        bool loop = false;
        float scale = 1;
        int startMs = 0;
        int stopMs = 0; ///< 0 is the file's end
    };

    /// None for a file that can't be read.
    static std::optional<FilePlayer> open(Open open, Options options);

    /// None after the end.
    std::optional<Frame> next();

private:
    FilePlayer(Open open, Options options) : _open(std::move(open)), _options(options) {}

    bool rewind();
    bool readPiece();

    Open _open;
    Options _options;
    std::unique_ptr<SoundReader> _reader;
    /// In the file, of the sample that is read next.
    int64_t _position = 0;
    Samples _waiting;
};

} // namespace qivmme::audio
