#include "rtc/media/video/codecs/h264/Encoder.h"

#include <numeric>
#include <wels/codec_api.h>

namespace qivmme::h264 {
namespace {

void describe(SEncParamExt& parameters, const Encoder::Format& format, const Encoder::Rates& rates) {
    parameters.iUsageType = CAMERA_VIDEO_REAL_TIME;
    parameters.iRCMode = RC_BITRATE_MODE;
    parameters.iTemporalLayerNum = format.temporalLayers;
    parameters.iSpatialLayerNum = 1;
    parameters.uiIntraPeriod = 0;
    parameters.bEnableSceneChangeDetect = false;
    parameters.bEnableFrameSkip = false;
    // It leaves pieces of what has moved standing on a calm background, and spends a small rate badly.
    parameters.bEnableBackgroundDetection = false;
    parameters.bPrefixNalAddingCtrl = false;
    parameters.eSpsPpsIdStrategy = CONSTANT_ID;
    parameters.iMultipleThreadIdc = 1;

    SSpatialLayerConfig& layer = parameters.sSpatialLayers[0];
    layer.uiProfileIdc = PRO_BASELINE;
    layer.iVideoWidth = parameters.iPicWidth = format.width;
    layer.iVideoHeight = parameters.iPicHeight = format.height;
    layer.fFrameRate = parameters.fMaxFrameRate = rates.frameRate;
    layer.iSpatialBitrate = parameters.iTargetBitrate = static_cast<int>(rates.bitrateBps);
    if (format.maxUnitLength != 0) {
        layer.sSliceArgument.uiSliceMode = SM_SIZELIMITED_SLICE;
        layer.sSliceArgument.uiSliceSizeConstraint = static_cast<unsigned>(format.maxUnitLength);
        parameters.uiMaxNalSize = static_cast<unsigned>(format.maxUnitLength);
    }
}

void takeUnits(const SLayerBSInfo& layer, Encoder::Frame& frame) {
    const int length = std::accumulate(layer.pNalLengthInByte, layer.pNalLengthInByte + layer.iNalCount, 0);
    for (const rtc::ByteSpan unit : splitUnits({layer.pBsBuf, static_cast<size_t>(length)}))
        if (nalType(unit[0]) <= NalType::Pps)
            frame.units.emplace_back(unit.begin(), unit.end());
    if (layer.uiLayerType == VIDEO_CODING_LAYER)
        frame.temporalLayer = layer.uiTemporalId;
}

} // namespace

std::unique_ptr<Encoder> Encoder::create(const Format& format, const Rates& rates) {
    std::unique_ptr<Encoder> encoder(new Encoder(format, rates));
    if (WelsCreateSVCEncoder(&encoder->_codec) != 0)
        return nullptr;
    int logLevel = WELS_LOG_QUIET;
    encoder->_codec->SetOption(ENCODER_OPTION_TRACE_LEVEL, &logLevel);
    SEncParamExt parameters;
    encoder->_codec->GetDefaultParams(&parameters);
    describe(parameters, format, rates);
    return encoder->_codec->InitializeExt(&parameters) == 0 ? std::move(encoder) : nullptr;
}

Encoder::~Encoder() {
    WelsDestroySVCEncoder(_codec);
}

void Encoder::setRates(const Rates& rates) {
    if (rates == _rates)
        return;
    _rates = rates;
    SBitrateInfo bitrate{SPATIAL_LAYER_ALL, static_cast<int>(rates.bitrateBps)};
    _codec->SetOption(ENCODER_OPTION_BITRATE, &bitrate);
    _codec->SetOption(ENCODER_OPTION_FRAME_RATE, &_rates.frameRate);
}

std::optional<Encoder::Frame> Encoder::encode(const I420Frame& picture, bool keyFrame) {
    SSourcePicture source{};
    source.iColorFormat = videoFormatI420;
    source.iPicWidth = picture.width();
    source.iPicHeight = picture.height();
    source.uiTimeStamp = picture.captureTimeMs;
    source.iStride[0] = picture.strideY();
    source.iStride[1] = source.iStride[2] = picture.strideUV();
    // The codec only reads them.
    source.pData[0] = const_cast<uint8_t*>(picture.y());
    source.pData[1] = const_cast<uint8_t*>(picture.u());
    source.pData[2] = const_cast<uint8_t*>(picture.v());

    if (keyFrame)
        _codec->ForceIntraFrame(true);
    SFrameBSInfo output{};
    if (_codec->EncodeFrame(&source, &output) != 0)
        return {};
    Frame frame{{}, output.eFrameType == videoFrameTypeIDR};
    for (const SLayerBSInfo& layer : std::span(output.sLayerInfo, static_cast<size_t>(output.iLayerNum)))
        takeUnits(layer, frame);
    if (frame.units.empty())
        return {};
    // The codec's own statistics leave the quantiser out.
    if (frame.keyFrame)
        _sliceLayout = sliceLayout(frame.units.front()).value_or(_sliceLayout);
    frame.qp = sliceQp(frame.units.back(), _sliceLayout);
    return frame;
}

} // namespace qivmme::h264
