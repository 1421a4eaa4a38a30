#include "rtc/media/audio/files/IlbcFile.h"

#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/sound/Resampler.h"

#include <istream>

namespace qivmme::audio {
namespace {

class IlbcReader final : public SoundReader {
public:
    IlbcReader(InputFile file, size_t frameLength, std::unique_ptr<SpeechDecoder> decoder)
        : _file(std::move(file)), _frameLength(frameLength), _decoder(std::move(decoder)) {}

    bool read(Samples& to) override {
        const rtc::Bytes frame = readBytes(*_file, _frameLength);
        if (frame.size() < _frameLength)
            return false;
        append(to, _resampler.convert(_decoder->decode(frame)));
        return true;
    }

private:
    InputFile _file;
    size_t _frameLength;
    std::unique_ptr<SpeechDecoder> _decoder;
    Resampler _resampler{SpeechDecoder::SampleRate, SampleRate};
};

} // namespace

std::unique_ptr<SoundReader> readIlbcFile(InputFile file) {
    constexpr std::pair<std::string_view, size_t> FrameLengths[] = {{"#!iLBC20\n", 38}, {"#!iLBC30\n", 50}};
    const rtc::Bytes magic = readBytes(*file, FrameLengths[0].first.size());
    for (const auto& [known, frameLength] : FrameLengths) {
        if (rtc::asText(magic) != known)
            continue;
        const FilmPlugin* const plugin = FilmPlugin::get();
        if (auto decoder = plugin ? plugin->decodeIlbc(frameLength) : nullptr)
            return std::make_unique<IlbcReader>(std::move(file), frameLength, std::move(decoder));
    }
    return nullptr;
}

} // namespace qivmme::audio
