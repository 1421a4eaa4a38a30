#pragma once

#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/files/plugin/Libav.h"

namespace qivmme::film {

/// An MP4 file is written as fragments of a second, each complete in itself. An AVI file can be read without the index
/// that it gets at the end.
class Writer final : public FilmWriter {
public:
    static std::unique_ptr<Writer> create(const RecordingSettings& settings);

    bool writePicture(rtc::ByteSpan data, int64_t timeMs, bool keyFrame) override;
    bool writeSound(std::span<const int16_t> samples) override;
    bool close() override;

private:
    Writer(Output output, Codec soundCodec) : _output(std::move(output)), _soundCodec(std::move(soundCodec)) {}

    bool addStreams(const RecordingSettings& settings);
    bool writeHeader(rtc::ByteSpan firstPicture);
    size_t soundBlockSize() const;
    /// An empty block drains the encoder.
    bool encodeSound(std::span<const int16_t> block);

    Output _output;
    bool _headerWritten = false;

    AVStream* _pictures = nullptr;
    int _frameRate = 1;
    int64_t _lastPictureStamp = -1;

    Codec _soundCodec;
    AVStream* _sound = nullptr;
    std::vector<int16_t> _unencoded;
    int64_t _encodedSamples = 0;
};

} // namespace qivmme::film
