#include "rtc/media/video/codecs/h264/Decoder.h"

#include "rtc/media/video/codecs/h264/NalUnit.h"

#include <array>
#include <wels/codec_api.h>

namespace qivmme::h264 {

void Decoder::Destroy::operator()(ISVCDecoder* codec) const {
    WelsDestroyDecoder(codec);
}

std::optional<I420Frame> Decoder::decode(rtc::ByteSpan frame) {
    const FrameHead head = headOf(frame);
    if (head.hasParameterSet)
        keepParameterSets(frame);
    const bool isPredicted = !head.slice.empty() && !head.isKeyFrame();
    if (frame.empty() || (!_codec && (isPredicted || !open())))
        return {};
    auto picture = decodeWithCodec(frame);
    // The codec still waits for slices that are missing.
    if (picture && !*picture && !head.slice.empty())
        picture.reset();
    // After a damaged frame it may refuse sound ones too.
    if (!picture)
        _codec.reset();
    return picture;
}

bool Decoder::open() {
    ISVCDecoder* codec = nullptr;
    if (WelsCreateDecoder(&codec) != 0)
        return false;
    _codec.reset(codec);
    int logLevel = WELS_LOG_QUIET;
    codec->SetOption(DECODER_OPTION_TRACE_LEVEL, &logLevel);
    SDecodingParam parameters{};
    parameters.eEcActiveIdc = ERROR_CON_DISABLE;
    parameters.sVideoProperty.eVideoBsType = VIDEO_BITSTREAM_AVC;
    if (codec->Initialize(&parameters) != 0)
        _codec.reset();
    else if (!_parameterSets.empty())
        decodeWithCodec(_parameterSets);
    return _codec != nullptr;
}

void Decoder::keepParameterSets(rtc::ByteSpan frame) {
    constexpr auto IsOther = [](rtc::ByteSpan unit) {
        return nalType(unit[0]) != NalType::Sps && nalType(unit[0]) != NalType::Pps;
    };
    std::vector sets = splitUnits(frame);
    std::erase_if(sets, IsOther);
    // An SPS comes with a PPS. A lone one is a slice whose first byte is damaged.
    if (sets.size() < 2)
        return;
    _parameterSets.clear();
    for (const rtc::ByteSpan set : sets)
        appendWithStartCode(_parameterSets, set);
}

std::optional<I420Frame> Decoder::decodeWithCodec(rtc::ByteSpan frame) {
    std::array<uint8_t*, 3> planes{};
    SBufferInfo info{};
    if (_codec->DecodeFrameNoDelay(frame.data(), static_cast<int>(frame.size()), planes.data(), &info) != dsErrorFree)
        return {};
    // Of a profile that may reorder its pictures the decoder keeps the last one back. In a call none is reordered.
    if (info.iBufferStatus != 1 && _codec->FlushFrame(planes.data(), &info) != dsErrorFree)
        return {};
    if (info.iBufferStatus != 1)
        return I420Frame();

    const SSysMEMBuffer& layout = info.UsrData.sSystemBuffer;
    const I420Frame picture = I420Frame::copyOf({planes[0], planes[1], planes[2]}, layout.iStride[0], layout.iStride[1],
                                                layout.iWidth, layout.iHeight);
    return picture ? std::optional(picture) : std::nullopt;
}

} // namespace qivmme::h264
