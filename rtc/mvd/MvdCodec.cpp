#include "rtc/mvd/MvdCodec.h"

#include "rtc/mvd/Module.h"

using namespace rtc::mvd;

int Mvd_GetSuptCdc(std::vector<MvdCdcCfg>& codecs) {
    const auto list = [&](MvdwEngine& engine) {
        codecs.clear();
        for (const CodecEntry& entry : engine.codecs().entries())
            codecs.push_back(entry.record);
        return ZOS_OK;
    };
    return enter().run(list).logValue("support %zu", codecs.size());
}

int Mvd_GetCdc(MVD_STREAM_ID id, std::string_view name, MvdCdcCfg& codec) {
    return callStream(id, [&](MvdStream& stream) { return stream.codecs().GetCdc(name, codec); })
        .logValue("stream [%u] codec %s pl %d br %d fr %d X %d Y %d.", id, codec.pcName.c_str(), codec.iPayload,
                  codec.iBitRate, codec.iFrameRate, codec.iXRes, codec.iYRes);
}

int Mvd_SetCdc(MVD_STREAM_ID id, const MvdCdcCfg& codec) {
    MvdCdcCfg taken = codec;
    return callStream(id, [&](MvdStream& stream) { return stream.codecs().SetCdc(taken); })
        .log("stream [%u] codec %s pl %d br %d fr %d X %d Y %d.", id, taken.pcName.c_str(), taken.iPayload,
             taken.iBitRate, taken.iFrameRate, taken.iXRes, taken.iYRes);
}

int Mvd_SetSendPayload(MVD_STREAM_ID id, uint32_t payloadType) {
    return callStream(id, [&](MvdStream& stream) { return stream.codecs().SetSendPayload(payloadType); })
        .log("stream [%u] payload <%d>.", id, payloadType);
}

int Mvd_SetEncoderSendLevel(MVD_STREAM_ID id, bool keyFrame, uint32_t levels) {
    return callStream(
               id, [&](MvdStream& stream) { return stream.encoder().SetEncoderSendLevel(keyFrame, levels); },
               Lookup::ZeroIsFirst)
        .log("stream [%u] bKeyFrame=%u, level=%u .", id, keyFrame, levels);
}

int Mvd_ArsSetEnable(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "ars.", [&](MvdStream& stream) { return stream.encoder().ArsSetEnable(enable); });
}

int Mvd_ArsGetParm(MVD_STREAM_ID id, MvdArsParm& range) {
    const auto read = [&](MvdStream& stream) {
        range = stream.encoder().ArsGetParm();
        return ZOS_OK;
    };
    return callStream(id, read).logValue("stream [%u] get ARS parameter %d %d %d %d.", id, range.bitRateLow,
                                         range.bitRateHigh, range.frameRateLow, range.frameRateHigh);
}

int Mvd_ArsSetParm(MVD_STREAM_ID id, uint32_t bitRateLow, uint32_t bitRateHigh, uint32_t frameRateLow,
                   uint32_t frameRateHigh) {
    const MvdArsParm range{bitRateLow, bitRateHigh, frameRateLow, frameRateHigh};
    return callStream(id, [&](MvdStream& stream) { return stream.encoder().ArsSetParm(range); })
        .log("stream [%u] set ARS parameter %d %d %d %d.", id, bitRateLow, bitRateHigh, frameRateLow, frameRateHigh);
}

int Mvd_ArsEnableResize(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "resize.",
                        [&](MvdStream& stream) { return stream.encoder().ArsEnableResize(enable); });
}

int Mvd_ArsEnableFrCtrl(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "frame control.",
                        [&](MvdStream& stream) { return stream.encoder().ArsEnableFrCtrl(enable); });
}

int Mvd_ArsEnableCpuCtrl(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "cpu control.",
                        [&](MvdStream& stream) { return stream.encoder().ArsEnableCpuCtrl(enable); });
}

int Mvd_ArsSetCpuCtrlTgt(MVD_STREAM_ID id, uint32_t percent) {
    return enter()
        .require(percent <= 100, "invalid parameter.")
        .run(onStream(id, [&](MvdStream& stream) { return stream.encoder().ArsSetCpuCtrlTgt(percent); }))
        .log("stream [%u] set the target CPU load percentage <%d>.", id, percent);
}

int Mvd_ArsEnableBem(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "encoding bandwidth efficient mode(bem).",
                        [&](MvdStream& stream) { return stream.encoder().ArsEnableBem(enable); });
}

int Mvd_EnhanceColor(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "color enhancement.",
                        [&](MvdStream& stream) { return stream.encoder().EnhanceColor(enable); });
}

int Mvd_EnhanceBrightness(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "EnhanceBright.",
                        [&](MvdStream& stream) { return stream.encoder().EnhanceBrightness(enable); });
}

int Mvd_EnhanceContrast(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "EnhanceContrast.",
                        [&](MvdStream& stream) { return stream.encoder().EnhanceContrast(enable); });
}

int Mvd_EnableAdaptiveAspect(MVD_STREAM_ID id, bool enable, float ratio) {
    return callStream(id, [&](MvdStream& stream) { return stream.encoder().EnableAdaptiveAspect(enable, ratio); })
        .log("stream [%u] %s %fadaptive aspect.", id, rtc::enableOrDisable(enable), ratio);
}

int Mvd_ConcealError(MVD_STREAM_ID id, bool enable) {
    return switchStream(id, enable, "error concealing.",
                        [&](MvdStream& stream) { return stream.encoder().ConcealError(enable); });
}
