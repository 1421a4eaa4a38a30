#include "rtc/media/audio/files/SoundFiles.h"

#include "rtc/media/audio/codecs/Codecs.h"
#include "rtc/media/audio/files/AmrFile.h"
#include "rtc/media/audio/files/IlbcFile.h"
#include "rtc/media/audio/files/OpusFile.h"
#include "rtc/media/sound/WavFile.h"

#include <filesystem>
#include <istream>
#include <ostream>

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

std::unique_ptr<SoundReader> readCompressed(InputFile file) {
    const rtc::Bytes magic = readBytes(*file, 6);
    file->clear();
    file->seekg(0);
    const auto read = rtc::asText(magic) == "#!iLBC" ? readIlbcFile : file->peek() == '#' ? readAmrFile : readOpusFile;
    return read(std::move(file));
}

} // namespace

std::unique_ptr<SoundReader> readSound(InputFile file, SoundFileFormat format) {
    if (!file)
        return nullptr;
    switch (format) {
    case SoundFileFormat::Wav:
        return readWav(std::move(file));
    case SoundFileFormat::Compressed:
        return readCompressed(std::move(file));
    case SoundFileFormat::Pcm16kHz:
        return std::make_unique<PcmReader>(std::move(file));
    }
    return nullptr;
}

bool canRecordWith(const std::optional<AudioCodec>& codec) {
    const KnownCodec* const known = codec ? findCodec(*codec) : nullptr;
    return !codec || (known && known->makeWriter && makeEncoder(*codec));
}

std::unique_ptr<SoundWriter> writeSound(OutputFile file, const std::optional<AudioCodec>& codec) {
    if (!file)
        return nullptr;
    return codec ? findCodec(*codec)->makeWriter(std::move(file), *codec)
                 : std::make_unique<PcmWriter>(std::move(file));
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
