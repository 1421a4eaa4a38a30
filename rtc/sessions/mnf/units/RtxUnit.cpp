#include "rtc/sessions/mnf/units/RtxUnit.h"

#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/sdp/FormatParameters.h"

#include <algorithm>

namespace rtc::mnf {
namespace {

constexpr size_t MaxPairs = 16;
constexpr uint8_t FirstDynamicType = 96;
constexpr uint8_t LastDynamicType = 127;
constexpr uint8_t NoPayloadType = 255;

} // namespace

RtxUnit::RtxUnit(bool wanted, const CodecUnit& codecs, const RedUnit& red) : _codecs(codecs), _red(red) {
    if (!wanted)
        return;
    const std::vector<uint8_t> media = mediaPayloadTypes(Phase::Local);
    uint8_t candidate = FirstDynamicType;
    for (const uint8_t associated : media) {
        while (std::ranges::count(media, candidate) > 0 || red.reserves(candidate))
            ++candidate;
        if (candidate > LastDynamicType) {
            mnfLog.error("RtxPrepare no free payload.");
            break;
        }
        mnfLog.info("RtxPrepare rtx %d for %d.", candidate, associated);
        _pairs.local.push_back({associated, candidate++});
    }
}

std::vector<uint8_t> RtxUnit::mediaPayloadTypes(Phase phase) const {
    std::vector<uint8_t> payloadTypes;
    for (const sdp::Format& format : _codecs.formats(phase))
        payloadTypes.push_back(format.payloadType);
    if (const auto red = _red.payloadType(phase))
        payloadTypes.push_back(*red);
    return payloadTypes;
}

void RtxUnit::read(const sdp::Media& offer) {
    _pairs.remote.clear();
    for (const sdp::Format& format : sdp::rtpMaps(offer)) {
        if (format.encoding != sdp::Encoding::Rtx)
            continue;
        const auto associated =
            sdp::numberParameter(sdp::valueFor(offer, "fmtp", format.payloadType).value_or(""), "apt");
        if (!associated || *associated > LastDynamicType)
            mnfLog.error("RtxReadSdp get fmtp %d.", format.payloadType);
        else if (_pairs.remote.size() == MaxPairs)
            return mnfLog.error("RtxReadSdp too many rtx.");
        else
            _pairs.remote.push_back({static_cast<uint8_t>(*associated), format.payloadType});
    }
}

void RtxUnit::negotiate() {
    // In another maker's offer, a number that we use too may stand for a codec that is not in the answer.
    const std::vector<uint8_t> answered = mediaPayloadTypes(Phase::Negotiated);
    _pairs.negotiated.clear();
    std::ranges::copy_if(_pairs.remote, std::back_inserter(_pairs.negotiated), [&](const Pair& pair) {
        return std::ranges::count(_pairs.local, pair.associated, &Pair::associated) > 0 &&
               std::ranges::count(answered, pair.associated) > 0;
    });
    mnfLog.info("RtxNego %s.", _pairs.negotiated.empty() ? "failed" : "OK");
}

void RtxUnit::fill(sdp::Media& media, Phase phase) const {
    for (const auto [associated, rtx] : _pairs.in(phase)) {
        sdp::addFormat(media, {rtx, sdp::Encoding::Rtx, 90000});
        sdp::addValueFor(media, "fmtp", rtx, "apt=" + std::to_string(associated));
    }
}

bool RtxUnit::apply(uint32_t streamId, Phase phase) {
    const std::vector<uint8_t> media = mediaPayloadTypes(phase);
    const uint8_t sent = _red.payloadType(phase).value_or(media.empty() ? NoPayloadType : media.front());
    const std::vector<Pair>& pairs = _pairs.in(phase);
    const auto pair = std::ranges::find(pairs, sent, &Pair::associated);
    const bool isOn = pair != pairs.end();
    return Mvd_TptEnableRtx(streamId, isOn, isOn ? pair->rtx : NoPayloadType) == ZOS_OK;
}

} // namespace rtc::mnf
