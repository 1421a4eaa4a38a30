#include "rtc/mvc/MvcCodec.h"

#include "rtc/mvc/MvcwModule.h"
#include "rtc/src/toolbox/Text.h"

using namespace rtc;
using namespace rtc::mvc;

namespace {

std::string describe(MVC_STREAM_ID id, const MvcCdcCfg& codec) {
    return formatText("stream [%u] codec %s pl %d br %d len %d.", id, codec.name.c_str(), codec.payloadType,
                      codec.bitRate, codec.packetTime);
}

/// Those who read the logs know it by this spelling.
constexpr const char* unableOrDisable(bool enable) {
    return enable ? "unable" : "disable";
}

} // namespace

int Mvc_GetSuptCdc(std::vector<MvcCdcCfg>& codecs) {
    const auto list = [&](MvcwEngine& engine) {
        codecs = engine.streams.GetSuptCdc();
        return ZOS_OK;
    };
    return enter().run(list).logValue("support %zu", codecs.size());
}

int Mvc_GetCdc(MVC_STREAM_ID id, const std::string& name, MvcCdcCfg& codec) {
    return enter()
        .require(!name.empty(), "null codec name.")
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.codecs.GetCdc(name, codec); }))
        .logValue("%s", describe(id, codec).c_str());
}

int Mvc_GetSendCdc(MVC_STREAM_ID id, MvcCdcCfg& codec) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.codecs.GetSendCdc(codec); }))
        .logValue("%s", describe(id, codec).c_str());
}

int Mvc_SetCdc(MVC_STREAM_ID id, MvcCdcCfg& codec) {
    const auto complaint = normalise(codec);
    return enter()
        .require(!complaint, complaint.value_or("").c_str())
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.codecs.SetCdc(codec); }))
        .log("%s", describe(id, codec).c_str());
}

int Mvc_SetSendPayload(MVC_STREAM_ID id, uint32_t payloadType) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.codecs.SetSendPayload(payloadType); }))
        .log("stream [%u] payload <%d>.", id, payloadType);
}

int Mvc_SetCdcParm(MVC_STREAM_ID id, const std::string& name, uint32_t value) {
    return enter()
        .require(!name.empty(), "null parameter name.")
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.codecs.SetCdcParm(name, value); }))
        .log("stream [%u] set %s %u.", id, name.c_str(), value);
}

int Mvc_ArsEnable(MVC_STREAM_ID id, bool enable) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.adaptiveRate.ArsEnable(enable); }))
        .log("stream [%u] %s ars.", id, enableOrDisable(enable));
}

int Mvc_ArsSetParm(MVC_STREAM_ID id, uint32_t low, uint32_t high) {
    return enter()
        .run(onStream(id,
                      [&](MvcwStrm& stream) {
                          return stream.adaptiveRate.ArsSetParm({low, high});
                      }))
        .log("stream [%u] set ARS parameter %d %d.", id, low, high);
}

int Mvc_ArsSetParmX(MVC_STREAM_ID id, uint32_t mode) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.adaptiveRate.ArsSetParmX(mode); }))
        .log("stream [%u] set ARS mode %d.", id, mode);
}

int Mvc_RedSetParm(MVC_STREAM_ID id, std::vector<uint8_t> payloadTypes) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.codecs.RedSetParm(std::move(payloadTypes)); }))
        .log("stream [%u].", id);
}

int Mvc_RedEnable(MVC_STREAM_ID id, bool enable, int payloadType) {
    return enter()
        .run(onStream(id, [&](MvcwStrm& stream) { return stream.protection.RedEnable(enable, payloadType); }))
        .log("stream [%u] set red %s, payload %d.", id, unableOrDisable(enable), payloadType);
}

int Mvc_FecEnable(MVC_STREAM_ID id, bool enable) {
    return enter()
        .run(onStream(
            id, [&](MvcwStrm& stream) { return stream.protection.FecEnableX(enable, -1); }, "invalid id.",
            "FecEnableX"))
        .log("stream [%u] set fec %s.", id, unableOrDisable(enable));
}

int Mvc_TptEnableNack(MVC_STREAM_ID id, bool enable) {
    const std::string complaint = formatText("invalid stream id<%d>.", id);
    return enter()
        .run(onStream(
            id, [&](MvcwStrm& stream) { return stream.protection.TptEnableNack(enable); }, complaint.c_str()))
        .log("stream [%u] %s NCAK.", id, enableOrDisable(enable));
}
