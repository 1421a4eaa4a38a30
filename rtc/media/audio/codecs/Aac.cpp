#include "rtc/media/audio/codecs/Aac.h"

#include "rtc/media/sound/Resampler.h"

#include <vo-aacenc/voAAC.h>
extern "C" {
#include <vo-aacenc/cmnMemory.h>
}

namespace qivmme::audio {
namespace {

class AacEncoder final : public Encoder {
public:
    AacEncoder() { voGetAACEncAPI(&_api); }
    ~AacEncoder() override {
        if (_handle)
            _api.Uninit(_handle);
    }

    bool open(int bitRate) {
        _memory.Alloc = cmnMemAlloc;
        _memory.Free = cmnMemFree;
        _memory.Set = cmnMemSet;
        _memory.Copy = cmnMemCopy;
        _memory.Check = cmnMemCheck;
        VO_CODEC_INIT_USERDATA setup{};
        setup.memflag = VO_IMF_USERMEMOPERATOR;
        setup.memData = &_memory;
        AACENC_PARAM parameters{.sampleRate = AacSampleRate, .bitRate = bitRate, .nChannels = 1, .adtsUsed = 1};
        return _api.Init(&_handle, VO_AUDIO_CodingAAC, &setup) == VO_ERR_NONE &&
               _api.SetParam(_handle, VO_PID_AAC_ENCPARAM, &parameters) == VO_ERR_NONE;
    }

    rtc::Bytes encode(SampleSpan sound, const EncoderSettings&) override {
        constexpr size_t MaxFrameLength = 2048;
        Samples block = _resampler.convert(sound);
        block.resize(AacFrameSize);
        VO_CODECBUFFER input{};
        input.Buffer = reinterpret_cast<VO_PBYTE>(block.data());
        input.Length = block.size() * sizeof(int16_t);
        _api.SetInputData(_handle, &input);

        rtc::Bytes frame(MaxFrameLength);
        VO_CODECBUFFER output{};
        output.Buffer = frame.data();
        output.Length = frame.size();
        VO_AUDIO_OUTPUTINFO information{};
        frame.resize(_api.GetOutputData(_handle, &output, &information) == VO_ERR_NONE ? output.Length : 0);
        return frame;
    }

    /// A stream of AAC frames has no pauses.
    bool detectsPauses() const override { return true; }

private:
    VO_AUDIO_CODECAPI _api{};
    VO_MEM_OPERATOR _memory{};
    VO_HANDLE _handle = nullptr;
    Resampler _resampler{SampleRate, AacSampleRate};
};

} // namespace

std::unique_ptr<Encoder> makeAacEncoder(int bitRate) {
    auto encoder = std::make_unique<AacEncoder>();
    return bitRate >= 8000 && bitRate <= 160'000 && encoder->open(bitRate) ? std::move(encoder) : nullptr;
}

} // namespace qivmme::audio
