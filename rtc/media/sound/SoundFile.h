#pragma once

#include "rtc/media/sound/Samples.h"
#include "rtc/src/toolbox/Bytes.h"

#include <iosfwd>
#include <memory>
#include <string>

namespace qivmme::audio {

/// A sound file's sound, as mono at the engine's rate.
class SoundReader {
public:
    virtual ~SoundReader() = default;
    /// Appends the next piece, which is short and may be empty. False at the end, or where the file is damaged.
    virtual bool read(Samples& to) = 0;
};

/// Destroying it completes the file. One that is cut off before, as by a crash, can still be played.
class SoundWriter {
public:
    virtual ~SoundWriter() = default;
    /// False once the file takes no more.
    virtual bool write(SampleSpan sound) = 0;
};

using InputFile = std::unique_ptr<std::istream>;
using OutputFile = std::unique_ptr<std::ostream>;

/// These two give null when the file can't be opened. Only a regular file is read.
InputFile openInput(const std::string& path);
OutputFile openOutput(const std::string& path);

/// Fewer at the file's end.
rtc::Bytes readBytes(std::istream& file, size_t count);
bool writeBytes(std::ostream& file, rtc::ByteSpan bytes);

} // namespace qivmme::audio
