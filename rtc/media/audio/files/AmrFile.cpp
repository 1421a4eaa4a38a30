#include "rtc/media/audio/files/AmrFile.h"

#include "rtc/media/audio/codecs/Amr.h"
#include "rtc/media/audio/files/CodedWriter.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <istream>

namespace qivmme::audio {
namespace {

std::string_view magicOf(AmrBand band) {
    return band == AmrBand::Narrow ? "#!AMR\n" : "#!AMR-WB\n";
}

class AmrReader final : public SoundReader {
public:
    AmrReader(InputFile file, AmrBand band)
        : _file(std::move(file)), _band(band), _decoder(makeAmrDecoder(band, AmrFormat::OctetAligned)) {}

    bool read(Samples& to) override {
        AmrFrame frame = readBytes(*_file, 1);
        const std::optional<int> bits = frame.empty() ? std::nullopt : amrFrameBits(_band, amrFrameType(frame[0]));
        if (!bits)
            return false;
        rtc::ByteWriter(frame).bytes(readBytes(*_file, static_cast<size_t>(*bits + 7) / 8));
        if (!*_file)
            return false;
        _decoder->decode(writeAmrPayload(_band, AmrFormat::OctetAligned, {&frame, 1}), to);
        return true;
    }

private:
    InputFile _file;
    AmrBand _band;
    std::unique_ptr<Decoder> _decoder;
};

class AmrWriter final : public CodedWriter {
public:
    AmrWriter(OutputFile file, AmrBand band, int bitRate)
        : CodedWriter(makeAmrEncoder(band), AmrFrameSamples, bitRate), _file(std::move(file)), _band(band) {
        *_file << magicOf(band);
    }

private:
    bool store(rtc::ByteSpan payload) override {
        for (const AmrFrame& frame : parseAmrPayload(_band, AmrFormat::OctetAligned, payload))
            writeBytes(*_file, frame);
        return _file->flush().good();
    }

    OutputFile _file;
    AmrBand _band;
};

} // namespace

std::unique_ptr<SoundReader> readAmrFile(InputFile file) {
    for (const AmrBand band : {AmrBand::Narrow, AmrBand::Wide}) {
        if (rtc::asText(readBytes(file->seekg(0), magicOf(band).size())) == magicOf(band))
            return std::make_unique<AmrReader>(std::move(file), band);
    }
    return nullptr;
}

std::unique_ptr<SoundWriter> writeAmrFile(OutputFile file, AmrBand band, int bitRate) {
    return std::make_unique<AmrWriter>(std::move(file), band, bitRate);
}

} // namespace qivmme::audio
