#include "rtc/sessions/mnf/Stream.h"

#include "rtc/sessions/msf/MsfLog.h"

namespace rtc::mnf {

Stream::Stream(Medium medium, std::shared_ptr<PortPool> ports)
    : _medium(medium), _ports(std::move(ports)), _localPort(_ports->take()) {
    mnfLog.info("%sCreate.", logPrefix());
}

Stream::~Stream() {
    mnfLog.info("%sDelete.", logPrefix());
    _ports->giveBack(_localPort);
}

void Stream::setUnits(CodecUnit& codecs, std::vector<Unit*> units) {
    _codecs = &codecs;
    _units = std::move(units);
}

std::optional<sdp::Format> Stream::firstFormat(Phase phase) const {
    const auto formats = _codecs->formats(phase);
    return formats.empty() ? std::nullopt : std::optional(formats.front());
}

void Stream::bind(uint32_t streamId) {
    _id = streamId;
    _appliedRemote.reset();
    if (stopUnlessUsed())
        applyUnits(Phase::Local);
}

void Stream::read(const sdp::Media& media, const sdp::Description& offer) {
    const auto& connections = media.connections.empty() ? offer.connections : media.connections;
    _remote = {connections.empty() ? sdp::Address() : connections.front(), media.port};
    _used &= media.port != 0;
    _isPlainRtp = media.profile == "RTP/AVP" || media.profile == "RTP/AVPF";
    _direction.remote = sdp::directionOf(media);
    for (Unit* unit : _units)
        unit->read(media);
}

void Stream::withdraw() {
    _used = false;
    _remote.port = 0;
}

bool Stream::negotiate() {
    if (!_used) {
        mnfLog.info("%sNego invalid stream.", logPrefix());
        return true;
    }
    // We have no keys, and a peer that asks for encryption must not be sent media in the clear.
    if (!_isPlainRtp) {
        mnfLog.error("%sNego unsupported profile.", logPrefix());
        _used = false;
        return false;
    }
    // We stay ready to receive, whatever the peer says of its sending.
    _direction.negotiated = {.sends = _direction.remote.receives, .receives = true};
    for (Unit* unit : _units)
        unit->negotiate();
    _used = firstFormat(Phase::Negotiated).has_value();
    if (_used)
        mnfLog.info("%sNego.", logPrefix());
    else
        mnfLog.error("%sNego <%s> failed.", logPrefix(), _codecs->name());
    return _used;
}

sdp::Media Stream::describe(Phase phase, const sdp::Address& sessionAddress) const {
    sdp::Media media;
    media.kind = kindOf(_medium);
    media.port = _used ? _localPort : 0;
    if (!_used && sessionAddress != sdp::Address())
        media.connections = {sdp::Address()};
    for (const Unit* unit : _units) {
        if (media.port != 0 || unit == _codecs)
            unit->fill(media, phase);
    }
    sdp::addDirection(media, _used ? _direction.in(phase) : sdp::Direction{false, false});
    return media;
}

bool Stream::applyParameters(Phase phase) {
    if (!stopUnlessUsed())
        return true;
    if (phase == Phase::Negotiated && (_remote != _appliedRemote || _codecs->hasChanged())) {
        redirect(_remote);
        _appliedRemote = _remote;
    }
    return applyUnits(phase);
}

void Stream::applyDirection(Phase phase) {
    if (stopUnlessUsed() && phase == Phase::Negotiated)
        setDirection(_direction.negotiated);
}

bool Stream::stopUnlessUsed() {
    if (!_used && _id != NoStream) {
        stop();
        mnfLog.info("%sApply not used.", logPrefix());
    }
    return _used;
}

bool Stream::applyUnits(Phase phase) {
    for (Unit* unit : _units) {
        if (!unit->apply(_id, phase)) {
            mnfLog.error("%sApply failed for <%s>.", logPrefix(), unit->name());
            return false;
        }
    }
    mnfLog.info("%sApply.", logPrefix());
    return true;
}

} // namespace rtc::mnf
