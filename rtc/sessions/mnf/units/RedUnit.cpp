#include "rtc/sessions/mnf/units/RedUnit.h"

#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/sdp/FormatParameters.h"

#include <algorithm>

namespace rtc::mnf {
namespace {

using sdp::Encoding;

constexpr size_t MaxCarried = 13;
/// Our peers expect the clock rate 8000 for video too.
sdp::Format ours(Encoding encoding, const CodecSlot& slot) {
    return {static_cast<uint8_t>(slot.payload), encoding, 8000};
}

std::vector<uint8_t> payloadTypesOf(const std::vector<sdp::Format>& codecs, size_t limit) {
    std::vector<uint8_t> payloadTypes;
    for (size_t index = 0; index < std::min(codecs.size(), limit); ++index)
        payloadTypes.push_back(codecs[index].payloadType);
    return payloadTypes;
}

} // namespace

RedUnit::RedUnit(const VoiceSettings& settings, const std::vector<sdp::Format>& codecs) : _medium(Medium::Audio) {
    if (settings.red)
        _use.local = {ours(Encoding::Red, settings.redSlot), std::nullopt, payloadTypesOf(codecs, MaxCarried)};
}

RedUnit::RedUnit(const VideoSettings& settings, const std::vector<sdp::Format>& codecs) : _medium(Medium::Video) {
    if (!settings.useRedFec)
        return;
    _use.local = {ours(Encoding::Red, settings.redSlot), ours(Encoding::UlpFec, settings.fecSlot),
                  payloadTypesOf(codecs, MaxCarried - 1)};
    _use.local.carried.push_back(settings.fecSlot.payload);
}

void RedUnit::read(const sdp::Media& offer) {
    Use& remote = _use.remote;
    remote = {sdp::mappedFormat(offer, Encoding::Red), sdp::mappedFormat(offer, Encoding::UlpFec), {}};
    if (remote.red)
        remote.carried = sdp::readPayloadList(sdp::valueFor(offer, "fmtp", remote.red->payloadType).value_or(""));
    remote.carried.resize(std::min(remote.carried.size(), MaxCarried));
    mnfLog.info("RedReadSdp red cnt %zu.", remote.carried.size());
}

void RedUnit::negotiate() {
    const Use &local = _use.local, &remote = _use.remote;
    Use& agreed = _use.negotiated;
    agreed = {local.red ? remote.red : std::nullopt, local.fec ? remote.fec : std::nullopt, {}};
    std::ranges::copy_if(remote.carried, std::back_inserter(agreed.carried),
                         [&](uint8_t payloadType) { return std::ranges::count(local.carried, payloadType) > 0; });
    if (agreed.carried.empty())
        mnfLog.info("RedNego failed.");
}

void RedUnit::fill(sdp::Media& media, Phase phase) const {
    const Use& use = _use.in(phase);
    if (use.fec)
        sdp::addFormat(media, *use.fec);
    if (!use.red || use.carried.empty())
        return;
    sdp::addFormat(media, *use.red);
    std::rotate(media.formats.begin(), media.formats.end() - 1, media.formats.end());
    sdp::addValueFor(media, "fmtp", use.red->payloadType, sdp::writePayloadList(use.carried));
}

std::optional<uint8_t> RedUnit::payloadType(Phase phase) const {
    const Use& use = _use.in(phase);
    const bool isOff = !use.red || use.carried.empty() || (_medium == Medium::Video && !use.fec);
    return isOff ? std::nullopt : std::optional(use.red->payloadType);
}

bool RedUnit::reserves(uint8_t payloadType) const {
    const auto isAt = [&](const std::optional<sdp::Format>& format) {
        return format && format->payloadType == payloadType;
    };
    return isAt(_use.local.red) || isAt(_use.local.fec);
}

bool RedUnit::apply(uint32_t streamId, Phase phase) {
    if (!_use.local.red)
        return true;
    return _medium == Medium::Audio ? applyToVoice(streamId, phase) : applyToVideo(streamId, phase);
}

bool RedUnit::applyToVoice(uint32_t streamId, Phase phase) const {
    const auto red = payloadType(phase);
    if (!red) {
        mnfLog.info("RedApplyAudio disable.");
        return Mvc_RedEnable(streamId, false, -1) == ZOS_OK;
    }
    if (Mvc_RedSetParm(streamId, _use.in(phase).carried) != ZOS_OK)
        return refused("RedApplyAudio set parameters.");
    if (Mvc_RedEnable(streamId, true, *red) != ZOS_OK)
        return refused("RedApplyAudio set enable.");
    mnfLog.info("RedApplyAudio set payload %d.", *red);
    return true;
}

bool RedUnit::applyToVideo(uint32_t streamId, Phase phase) const {
    if (!payloadType(phase)) {
        mnfLog.info("RedApplyVideo disable.");
        return Mvd_RedSetEnable(streamId, false) == ZOS_OK;
    }
    const Use& use = _use.in(phase);
    MvdRedParm carried;
    carried.count = std::min(use.carried.size(), carried.payloadTypes.size());
    std::copy_n(use.carried.begin(), carried.count, carried.payloadTypes.begin());
    if (Mvd_RedSetParm(streamId, carried) != ZOS_OK)
        return refused("RedApplyVideo set parameters.");
    if (Mvd_RedSetPayload(streamId, use.red->payloadType, use.fec->payloadType) != ZOS_OK)
        return refused("RedApplyVideo set payload.");
    if (Mvd_RedSetEnable(streamId, true) != ZOS_OK)
        return refused("RedApplyVideo set enable.");
    mnfLog.info("RedApplyVideo set payload %d %d.", use.red->payloadType, use.fec->payloadType);
    return true;
}

} // namespace rtc::mnf
