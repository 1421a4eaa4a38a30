#include "rtc/sessions/mnf/units/DtmfUnit.h"

#include "rtc/mvc/Mvc.h"
#include "rtc/sessions/msf/MsfLog.h"

namespace rtc::mnf {

using sdp::Encoding;

void DtmfUnit::read(const sdp::Media& offer) {
    _payloadType.remote = sdp::mappedPayloadType(offer, Encoding::TelephoneEvent);
}

void DtmfUnit::negotiate() {
    if (!_payloadType.remote) {
        mnfLog.info("DtmfNego peer not support.");
        _payloadType.local.reset();
    }
    _payloadType.negotiated = _payloadType.local ? _payloadType.remote : std::nullopt;
}

void DtmfUnit::fill(sdp::Media& media, Phase phase) const {
    if (const auto payloadType = _payloadType.in(phase))
        sdp::addFormat(media, {*payloadType, Encoding::TelephoneEvent, 8000});
}

bool DtmfUnit::apply(uint32_t streamId, Phase phase) {
    const auto payloadType = _payloadType.in(phase);
    if (!payloadType)
        return true;
    MvcCdcCfg codec;
    if (Mvc_GetCdc(streamId, nameOf(Encoding::TelephoneEvent), codec) != ZOS_OK)
        return refused("DtmfApply get codec.");
    codec.payloadType = *payloadType;
    if (Mvc_SetCdc(streamId, codec) != ZOS_OK)
        return refused("DtmfApply set codec.");
    mnfLog.info("DtmfApply set payload %d.", *payloadType);
    return true;
}

} // namespace rtc::mnf
