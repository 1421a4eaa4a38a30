#include "rtc/media/audio/files/AdtsFile.h"

#include "rtc/media/audio/codecs/Aac.h"
#include "rtc/media/audio/files/CodedWriter.h"

#include <ostream>

namespace qivmme::audio {
namespace {

class AdtsWriter final : public CodedWriter {
public:
    AdtsWriter(OutputFile file, int bitRate)
        : CodedWriter(makeAacEncoder(bitRate), AacFrameSize * SampleRate / AacSampleRate, bitRate),
          _file(std::move(file)) {}

private:
    bool store(rtc::ByteSpan frame) override { return writeBytes(*_file, frame) && _file->flush(); }

    OutputFile _file;
};

} // namespace

std::unique_ptr<SoundWriter> writeAdtsFile(OutputFile file, int bitRate) {
    return std::make_unique<AdtsWriter>(std::move(file), bitRate);
}

} // namespace qivmme::audio
