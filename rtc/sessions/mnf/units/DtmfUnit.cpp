#include "rtc/sessions/mnf/units/DtmfUnit.h"

#include "rtc/mvc/Mvc.h"
#include "rtc/sessions/msf/MsfLog.h"

#include <algorithm>

namespace rtc::mnf {

using sdp::Encoding;

namespace {

/// Our peers name it whatever the speech's clock rate is.
constexpr uint32_t UsualClockRate = 8000;

} // namespace

DtmfUnit::DtmfUnit(uint8_t payloadType, const CodecUnit& codecs)
    : _codecs(codecs), _format{.local = sdp::Format{payloadType, Encoding::TelephoneEvent, UsualClockRate}} {}

void DtmfUnit::read(const sdp::Media& offer) {
    _offered = sdp::rtpMaps(offer);
    std::erase_if(_offered, [](const sdp::Format& format) { return format.encoding != Encoding::TelephoneEvent; });
}

void DtmfUnit::negotiate() {
    // The engine's events have the clock of the speech that it sends.
    const std::vector<sdp::Format> codecs = _codecs.formats(Phase::Negotiated);
    _format.remote = codecs.empty() ? std::nullopt : offeredAt(codecs.front().clockRate);
    if (!_format.remote)
        _format.remote = offeredAt(UsualClockRate);
    if (!_format.remote) {
        mnfLog.info("DtmfNego peer not support.");
        _format.local.reset();
    }
    _format.negotiated = _format.local ? _format.remote : std::nullopt;
}

std::optional<sdp::Format> DtmfUnit::offeredAt(uint32_t clockRate) const {
    const auto found = std::ranges::find(_offered, clockRate, &sdp::Format::clockRate);
    return found == _offered.end() ? std::nullopt : std::optional(*found);
}

void DtmfUnit::fill(sdp::Media& media, Phase phase) const {
    if (const auto& format = _format.in(phase))
        sdp::addFormat(media, *format);
}

bool DtmfUnit::apply(uint32_t streamId, Phase phase) {
    const auto& format = _format.in(phase);
    if (!format)
        return true;
    MvcCdcCfg codec;
    if (Mvc_GetCdc(streamId, nameOf(Encoding::TelephoneEvent), codec) != ZOS_OK)
        return refused("DtmfApply get codec.");
    codec.payloadType = format->payloadType;
    if (Mvc_SetCdc(streamId, codec) != ZOS_OK)
        return refused("DtmfApply set codec.");
    mnfLog.info("DtmfApply set payload %d.", format->payloadType);
    return true;
}

} // namespace rtc::mnf
