#include "rtc/sessions/mnf/units/BandwidthUnit.h"

#include "rtc/sessions/msf/MsfLog.h"

#include <algorithm>

namespace rtc::mnf {
namespace {

constexpr char Tias[] = "TIAS";

} // namespace

void BandwidthUnit::read(const sdp::Media& offer) {
    const auto found = std::ranges::find(offer.bandwidths, Tias, &sdp::Bandwidth::type);
    _sendLimit.remote = found == offer.bandwidths.end() ? 0 : found->value;
    mnfLog.info("BwReadSdp %u.", _sendLimit.remote);
}

void BandwidthUnit::negotiate() {
    const auto [lower, higher] = std::minmax(_sendLimit.local, _sendLimit.remote);
    _sendLimit.negotiated = lower != 0 ? lower : higher;
    mnfLog.info("BwNego %u.", _sendLimit.negotiated);
}

void BandwidthUnit::fill(sdp::Media& media, Phase) const {
    if (_receiveLimit != 0)
        media.bandwidths.push_back({Tias, _receiveLimit});
    mnfLog.info("BwFillSdp %u.", _receiveLimit);
}

} // namespace rtc::mnf
