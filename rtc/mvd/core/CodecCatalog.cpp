#include "rtc/mvd/core/CodecCatalog.h"

#include <algorithm>

namespace rtc::mvd {
namespace {

struct BuiltIn {
    std::string_view name;
    std::string_view carrier;
    uint32_t payloadType;
    uint32_t bitRate;
};

constexpr BuiltIn BuiltIns[] = {
    {"VP8", "VP8", 122, 500'000},       {"H264-SVC", "H264-SVC", 125, 500'000}, {"H264", "H264", 121, 500'000},
    {"H264", "H264-SVC", 121, 500'000}, {"H263", "H263", 34, 300'000},
};

} // namespace

qivmme::VideoCodec CodecEntry::engineCodec() const {
    qivmme::VideoCodec codec = carrier;
    codec.payloadType = static_cast<int>(record.iPayload);
    codec.width = record.iXRes;
    codec.height = record.iYRes;
    codec.startBitrate = codec.maxBitrate = codec.minBitrate = record.iBitRate / 1000;
    codec.maxFrameRate = static_cast<int>(record.iFrameRate);
    return codec;
}

CodecCatalog::CodecCatalog(qivmme::ViECodec& engine) {
    for (int index = 0; index < engine.NumberOfCodecs(); ++index) {
        qivmme::VideoCodec codec;
        if (engine.GetCodec(index, codec) != 0)
            continue;
        _engineCodecs.push_back(codec);
        adopt(codec);
    }
}

void CodecCatalog::adopt(const qivmme::VideoCodec& carrier) {
    for (const BuiltIn& builtIn : BuiltIns) {
        if (builtIn.carrier != carrier.name)
            continue;
        if (std::ranges::any_of(_entries, [&](const CodecEntry& entry) { return entry.record.pcName == builtIn.name; }))
            return;
        MvdCdcCfg record{builtIn.payloadType, std::string(builtIn.name), builtIn.bitRate, 15, 352, 288};
        if (builtIn.name == "H264-SVC")
            record.temporalLayers = record.spatialLayers = 1;
        _entries.push_back({record, carrier});
    }
}

std::optional<qivmme::VideoCodec> CodecCatalog::engineCodec(std::string_view name) const {
    const auto found = std::ranges::find(_engineCodecs, name, &qivmme::VideoCodec::name);
    return found == _engineCodecs.end() ? std::nullopt : std::optional(*found);
}

} // namespace rtc::mvd
