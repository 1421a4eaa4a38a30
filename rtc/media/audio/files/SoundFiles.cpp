#include "rtc/media/audio/files/SoundFiles.h"

#include "rtc/media/audio/codecs/Aac.h"
#include "rtc/media/audio/codecs/Codecs.h"
#include "rtc/media/audio/files/AmrFile.h"
#include "rtc/media/audio/files/CodedWriter.h"
#include "rtc/media/audio/files/OpusFile.h"
#include "rtc/media/sound/WavFile.h"

#include <filesystem>
#include <istream>

namespace qivmme::audio {
namespace {

class PcmReader final : public SoundReader {
public:
    explicit PcmReader(InputFile file) : _file(std::move(file)) {}

    bool read(Samples& to) override {
        const Samples sound = decodeSamples(SampleCoding::Linear16LittleEndian, readBytes(*_file, sizeof(Frame)));
        append(to, sound);
        return !sound.empty();
    }

private:
    InputFile _file;
};

class PcmWriter final : public SoundWriter {
public:
    explicit PcmWriter(OutputFile file) : _file(std::move(file)) {}

    bool write(SampleSpan sound) override {
        return writeBytes(*_file, encodeSamples(SampleCoding::Linear16LittleEndian, sound)) && _file->flush();
    }

private:
    OutputFile _file;
};

class AdtsWriter final : public CodedWriter {
public:
    AdtsWriter(OutputFile file, const AudioCodec& codec)
        : CodedWriter(makeAacEncoder(codec.bitRate), packetSamples(codec), codec.bitRate), _file(std::move(file)) {}

private:
    bool store(rtc::ByteSpan frame) override { return writeBytes(*_file, frame) && _file->flush(); }

    OutputFile _file;
};

} // namespace

std::unique_ptr<SoundReader> readSound(InputFile file, SoundFileFormat format) {
    if (!file)
        return nullptr;
    switch (format) {
    case SoundFileFormat::Wav:
        return readWav(std::move(file));
    case SoundFileFormat::Compressed:
        return file->peek() == '#' ? readAmrFile(std::move(file)) : readOpusFile(std::move(file));
    case SoundFileFormat::Pcm16kHz:
        return std::make_unique<PcmReader>(std::move(file));
    }
    return nullptr;
}

bool canRecordWith(const std::optional<AudioCodec>& codec) {
    return !codec || (kindOf(*codec) != CodecKind::G722 && makeEncoder(*codec));
}

std::unique_ptr<SoundWriter> writeSound(OutputFile file, const std::optional<AudioCodec>& codec) {
    if (!file)
        return nullptr;
    if (!codec)
        return std::make_unique<PcmWriter>(std::move(file));
    switch (*kindOf(*codec)) {
    case CodecKind::Opus:
        return writeOpusFile(std::move(file), codec->bitRate);
    case CodecKind::Aac:
        return std::make_unique<AdtsWriter>(std::move(file), *codec);
    case CodecKind::Amr:
        return writeAmrFile(std::move(file), AmrBand::Narrow, codec->bitRate);
    case CodecKind::AmrWb:
        return writeAmrFile(std::move(file), AmrBand::Wide, codec->bitRate);
    case CodecKind::Pcmu:
        return writeWav(std::move(file), SampleCoding::MuLaw, codec->sampleRate);
    case CodecKind::Pcma:
        return writeWav(std::move(file), SampleCoding::ALaw, codec->sampleRate);
    default:
        return writeWav(std::move(file), SampleCoding::Linear16LittleEndian, codec->sampleRate);
    }
}

bool convertSoundFile(const std::string& from, SoundFileFormat format, const std::string& to,
                      const std::optional<AudioCodec>& codec) {
    std::error_code error;
    const auto reader = std::filesystem::equivalent(from, to, error) ? nullptr : readSound(openInput(from), format);
    const auto writer = reader ? writeSound(openOutput(to), codec) : nullptr;
    for (Samples piece; writer && reader->read(piece); piece.clear())
        if (!writer->write(piece))
            return false;
    return writer != nullptr;
}

} // namespace qivmme::audio
