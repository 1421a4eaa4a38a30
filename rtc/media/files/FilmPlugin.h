#pragma once

#include "rtc/media/api/ViEFile.h"
#include "rtc/media/files/H263.h"

#include <memory>
#include <optional>

// Reading and writing MP4 and AVI files, and H.263. The libraries for that take longer to load than all the rest of the
// program, so they lie behind a plugin that is loaded at its first use. Each object is for one thread at a time. Times
// are milliseconds from the film's beginning.
namespace qivmme {

struct FilmPicture {
    int64_t timeMs = 0;
    int width = 0;
    int height = 0;
    /// How far to turn it clockwise for showing.
    int rotation = 0;
    rtc::Bytes i420{};
};

/// Mono.
struct FilmSound {
    int64_t timeMs = 0;
    std::vector<int16_t> samples{};
};

/// The pictures or the sound of a film, decoded and in order. What is damaged is left out.
template <class Piece>
class FilmTrack {
public:
    virtual ~FilmTrack() = default;
    /// Nothing at the end.
    virtual std::optional<Piece> next() = 0;
    /// Goes on with the first piece from that time.
    virtual void seek(int64_t timeMs) = 0;
};

/// Writes so that a program that is killed loses no more than the last second or two. A call gives false once the file
/// can't be written.
class FilmWriter {
public:
    virtual ~FilmWriter() = default;
    /// A picture in the film's codec: raw, or a frame with start codes. The first is a key frame with its parameter
    /// sets.
    virtual bool writePicture(rtc::ByteSpan data, int64_t timeMs, bool keyFrame) = 0;
    /// Follows on from the sound before it. It may begin after the first picture.
    virtual bool writeSound(std::span<const int16_t> samples) = 0;
    virtual bool close() = 0;
};

/// Decodes one frame after the other. A damaged one gives nothing.
class SpeechDecoder {
public:
    static constexpr int SampleRate = 8000;

    virtual ~SpeechDecoder() = default;
    virtual std::vector<int16_t> decode(rtc::ByteSpan frame) = 0;
};

/// A path is always that of a local file. Null or nothing means a file that is missing, of another kind or damaged.
class FilmPlugin {
public:
    /// Null, with an error in the trace, when the plugin can't be loaded.
    static const FilmPlugin* get();

    virtual std::optional<VideoFileInfo> describe(const std::string& path) const = 0;
    virtual std::unique_ptr<FilmTrack<FilmPicture>> openPictures(const std::string& path) const = 0;
    virtual std::unique_ptr<FilmTrack<FilmSound>> openSound(const std::string& path, int sampleRate) const = 0;

    /// The pictures are "H264", "VP8" or "I420", and the sound is coded as "AAC", "L16", "PCMU" or "PCMA".
    virtual std::unique_ptr<FilmWriter> create(const RecordingSettings& settings) const = 0;
    /// Copies what can be read of a film into a complete new one, without coding it again.
    virtual bool remux(const std::string& source, const std::string& target, VideoFileFormat format) const = 0;

    /// iLBC, for which there is no library of its own. Its frames are 38 or 50 bytes long.
    virtual std::unique_ptr<SpeechDecoder> decodeIlbc(size_t frameLength) const = 0;

    /// Null for a size that isn't one of the standard's five. Pictures are made to be cut into pieces of at most
    /// `maxPiece` bytes.
    virtual std::unique_ptr<H263Encoder> makeH263Encoder(int width, int height, float frameRate,
                                                         size_t maxPiece) const = 0;
    virtual std::unique_ptr<H263Decoder> makeH263Decoder() const = 0;

protected:
    ~FilmPlugin() = default;
};

} // namespace qivmme

/// The plugin's one entry.
extern "C" const qivmme::FilmPlugin* mirovoFilmPlugin();
