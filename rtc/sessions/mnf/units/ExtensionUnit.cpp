#include "rtc/sessions/mnf/units/ExtensionUnit.h"

#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/MsfLog.h"

#include <utility>

namespace rtc::mnf {
namespace {

/// The one-byte form of the header has no room for more.
constexpr uint16_t HighestId = 14;

} // namespace

ExtensionUnit::ExtensionUnit(const ExtensionKind& kind, const HeaderExtensionUse& wish)
    : _kind(kind), _use{
                       .local = {{static_cast<uint16_t>(wish.id), {wish.send, wish.receive}}, kind.marker != nullptr}} {
    mnfLog.info("%sCreate id %u%s%s.", _kind.logPrefix, wish.id, wish.send ? " send" : "", wish.receive ? " recv" : "");
}

void ExtensionUnit::read(const sdp::Media& offer) {
    _use.remote = {sdp::headerExtension(offer, _kind.uri).value_or(sdp::HeaderExtension()),
                   _kind.marker && offer.information == _kind.marker};
}

void ExtensionUnit::negotiate() {
    const Use &local = _use.local, &remote = _use.remote;
    if (remote.id < 1 || remote.id > HighestId) {
        mnfLog.warn("%sNego invalid id %d.", _kind.logPrefix, remote.id);
        _use.negotiated = {};
        return;
    }
    const sdp::Direction direction{local.direction.sends && remote.direction.receives,
                                   local.direction.receives && remote.direction.sends};
    _use.negotiated = {{remote.id, direction}, remote.isMarked};
}

void ExtensionUnit::fill(sdp::Media& media, Phase phase) const {
    const Use& use = _use.in(phase);
    if (!use.isOn())
        return mnfLog.info("%sFillSdp not supported.", _kind.logPrefix);
    sdp::addHeaderExtension(media, _kind.uri, use);
    if (use.isMarked)
        media.information = _kind.marker;
}

bool ExtensionUnit::apply(uint32_t streamId, Phase phase) {
    const Use& use = _use.in(phase);
    const uint32_t element = use.isMarked ? _kind.markedElement : _kind.element;
    // The other form would go on being sent under its old id, which the peer may use for something else.
    if (const auto previous = std::exchange(_appliedElement, element); previous && previous != element)
        Mvd_RtpSetExt(streamId, *previous, 0);
    return Mvd_RtpSetExt(streamId, element, use.isOn() ? use.id : 0) == ZOS_OK;
}

} // namespace rtc::mnf
