#include "rtc/sessions/mnf/Session.h"

#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/mnf/AudioStream.h"
#include "rtc/sessions/mnf/VideoStream.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/toolbox/SecureRandom.h"

#include <utility>

namespace rtc::mnf {
namespace {

constexpr Medium Media[] = {Medium::Audio, Medium::Video};
constexpr char ReliableUdp[] = "x-rudp";

} // namespace

Session::Session(SessionParameters parameters, MediaSettings settings, PortPools ports)
    : _parameters(std::move(parameters)), _settings(std::move(settings)),
      _ports(std::move(ports)), _reliableUdp{.local = _settings.reliableUdp}, _origin{_parameters.userName,
                                                                                      secureRandom<uint32_t>(), 0,
                                                                                      _parameters.localAddress} {
    mnfLog.info("MseCreate mse <%p> for %u.", static_cast<void*>(this), _parameters.ownerId);
}

Session::~Session() {
    mnfLog.info("MseDelete mse <%p> for %u.", static_cast<void*>(this), _parameters.ownerId);
}

Stream& Session::addStream(Medium medium) {
    std::unique_ptr<Stream>& stream = _streams[static_cast<size_t>(medium)];
    const Context& context = *this;
    if (!stream && medium == Medium::Audio)
        stream = std::make_unique<AudioStream>(context, _parameters.audioCodecs, _ports.audio);
    else if (!stream)
        stream = std::make_unique<VideoStream>(context, _parameters.videoCodecs, _ports.video);
    return *stream;
}

bool Session::read(const sdp::Description& offer) {
    if (hasNegotiated(offer)) {
        mnfLog.info("MseReadSdp version not changed.");
        return true;
    }
    _earlierAgreement = _agreement;
    if (!offer.find(kindOf(Medium::Audio)) && !offer.find(kindOf(Medium::Video))) {
        mnfLog.error("MseReadSdp mse <%p> invalid type.", static_cast<void*>(this));
        return false;
    }
    _phase = Phase::Local;
    _offer = offer;
    readStreams();
    mnfLog.info("MseReadSdp mse <%p>.", static_cast<void*>(this));
    return true;
}

void Session::readStreams() {
    _reliableUdp.remote = _offer.has(ReliableUdp);
    mnfLog.info("RudpReadSdp peer %s.", _reliableUdp.remote ? "enabled" : "disabled");
    for (const Medium medium : Media) {
        if (const sdp::Media* media = _offer.find(kindOf(medium)))
            addStream(medium).read(*media, _offer);
        else if (Stream* unwanted = stream(medium))
            unwanted->withdraw();
    }
}

bool Session::hasNegotiated(const sdp::Description& offer) const {
    return _phase == Phase::Negotiated && _agreement.offer && offer.origin.version == _agreement.offer->origin.version;
}

bool Session::negotiate() {
    const auto version = static_cast<unsigned long>(_offer.origin.version);
    _phase = Phase::Negotiated;
    if (hasNegotiated(_offer)) {
        mnfLog.info("MseNego version <%lu> no change.", version);
        return true;
    }
    _agreement = {_offer, _agreement.offer ? _agreement.version + 1 : _origin.sessionId, /*answerIsDue=*/true};
    mnfLog.info("MseNego mse <%p> version <%lu>.", static_cast<void*>(this), version);
    return negotiateStreams();
}

bool Session::negotiateStreams() {
    _reliableUdp.negotiated = _reliableUdp.local && _reliableUdp.remote;
    bool isAnyUsed = false, hasAnyFailed = false;
    for (const auto& stream : _streams) {
        if (stream && !stream->negotiate()) {
            mnfLog.warn("MseNego mse <%p> <%s> failed.", static_cast<void*>(this), stream->name());
            hasAnyFailed = true;
        }
        isAnyUsed |= stream && stream->isUsed();
    }
    return isAnyUsed || !hasAnyFailed;
}

void Session::reject() {
    _agreement = _earlierAgreement;
    _offer = _agreement.offer.value_or(sdp::Description());
    for (const auto& stream : _streams) {
        if (stream)
            stream->setUsed(true);
    }
    // This closes again what the offer had added.
    readStreams();
    negotiateStreams();
    mnfLog.info("MseReject mse <%p>.", static_cast<void*>(this));
}

std::optional<sdp::Description> Session::takeAnswer() {
    if (!std::exchange(_agreement.answerIsDue, false)) {
        mnfLog.debug("MseFillSdp mse <%p> no need sdp.", static_cast<void*>(this));
        return std::nullopt;
    }
    sdp::Description answer = sessionLines(Phase::Negotiated);
    for (const sdp::Media& offered : _offer.media) {
        sdp::Media& media = answer.media.emplace_back(sdp::Media{{}, offered.kind, 0, {}, offered.profile});
        for (const Medium medium : Media) {
            if (&offered == _offer.find(kindOf(medium)))
                media = stream(medium)->describe(Phase::Negotiated, _origin.address);
        }
        // Even a refusal needs a format.
        if (media.formats.empty() && !offered.formats.empty())
            media.formats = {offered.formats.front()};
    }
    mnfLog.info("MseFillSdp mse <%p>.", static_cast<void*>(this));
    return answer;
}

sdp::Description Session::describe() const {
    sdp::Description description = sessionLines(Phase::Local);
    for (const auto& stream : _streams) {
        if (stream)
            description.media.push_back(stream->describe(Phase::Local, _origin.address));
    }
    return description;
}

sdp::Description Session::sessionLines(Phase phase) const {
    sdp::Description description;
    description.origin = _origin;
    description.origin.version = _agreement.version;
    description.connections = {_origin.address};
    description.otherLines = {"t=0 0"};
    if (_reliableUdp.in(phase))
        description.attributes.push_back({ReliableUdp});
    return description;
}

bool Session::apply(ApplyKind kind) {
    if (const Stream* video = stream(Medium::Video); kind == ApplyKind::Parameters && video && video->isUsed()) {
        mnfLog.info("RudpApply %s.", usesReliableUdp() ? "enable" : "disable");
        if (Mvd_RUdpSetEnable(video->id(), usesReliableUdp()) != ZOS_OK) {
            mnfLog.error("MseApply mse <%p> failed.", static_cast<void*>(this));
            return false;
        }
    }
    for (const auto& stream : _streams) {
        if (!stream)
            continue;
        if (kind == ApplyKind::Direction) {
            stream->applyDirection(_phase);
        } else if (!stream->applyParameters(_phase)) {
            mnfLog.error("MseApply mse <%p> %s failed.", static_cast<void*>(this), stream->name());
            return false;
        }
    }
    mnfLog.info("MseApply mse <%p>.", static_cast<void*>(this));
    return true;
}

bool Session::hasVideo() const {
    return stream(Medium::Video) && stream(Medium::Video)->isUsed();
}

uint32_t Session::audioStreamId() const {
    return stream(Medium::Audio) ? stream(Medium::Audio)->id() : NoStream;
}

} // namespace rtc::mnf
