#include "peers/cloud/calls/CallService.h"

#include "rtc/external/src/CallEx/CallKeys.h"

#include <stdexcept>

using namespace CallEx;
using Common::Exception;

namespace peers {
namespace {

/// Three keep-alives that haven't come.
constexpr int64_t LongestSilenceMs = 100'000;

String describeVideo(const String& codec) {
    if (codec == "H263")
        return "m=video 9 RTP/AVPF 34\r\na=fmtp:34 CIF=1 QCIF=1\r\n";
    const String formats = codec == "VP8" ? "100 96\r\na=rtpmap:100 VP8/90000\r\n" : "96\r\n";
    return "m=video 9 RTP/AVPF " + formats +
           "a=rtpmap:96 H264/90000\r\na=fmtp:96 profile-level-id=42E016; packetization-mode=1\r\n";
}

/// The address and the ports are never used: the media goes through each client's media session.
String describe(long long callId, const CallOffer& offer, int version) {
    String text = "v=0\r\no=cloud " + String(callId) + " " + String(version) + " IN IP4 127.0.0.1\r\n" +
                  "s=-\r\nc=IN IP4 127.0.0.1\r\nt=0 0\r\n";
    if (offer.reliableUdp)
        text += "a=x-rudp\r\n";
    text += offer.voiceCodec == "G729" ? "m=audio 9 RTP/AVP 18\r\n"
                                       : "m=audio 9 RTP/AVP 111\r\na=rtpmap:111 opus/48000\r\n";
    text += "a=rtcp-mux\r\n";
    if (offer.video) {
        text += describeVideo(offer.videoCodec);
        text += "a=rtcp-mux\r\na=rtcp-fb:* nack\r\na=rtcp-fb:* ccm tmmbr\r\n";
    } else if (version > 1) {
        text += "m=video 0 RTP/AVPF 96\r\n";
    }
    return text;
}

String uriOf(const String& userName) {
    return "[username:" + userName + "@" + Cloud::Domain + "]";
}

/// A client wants a content text too, which a relay doesn't read.
StrStrMap mediaProps(const MediaEndpoint& endpoint, const String& description = {}) {
    StrStrMap props{{EndpointKey, endpoint.objectId()}, {ContentKey, "relay"}};
    if (!description.empty())
        props[SdpKey] = description;
    return props;
}

} // namespace

void CallService::shutDown() {
    const std::lock_guard lock(_mutex);
    _calls.clear();
    _outboxes.clear();
}

long long CallService::place(const String& caller, const String& callee, const CallOffer& offer) {
    const std::lock_guard lock(_mutex);
    const long long callId = refer(caller, callee, offer);
    invite(callId);
    return callId;
}

// Each party's own call rings before the other's invitation reaches it.
void CallService::cross(const String& first, const String& second, const CallOffer& offer) {
    const std::lock_guard lock(_mutex);
    for (const long long callId : {refer(first, second, offer), refer(second, first, offer)})
        invite(callId);
}

long long CallService::refer(const String& caller, const String& callee, const CallOffer& offer) {
    const Party from{uriOf(caller)};
    const Party to{uriOf(callee)};
    if (!isLoggedIn(from))
        throw std::runtime_error("the caller is not logged in");
    const long long callId = ++_lastId;
    _calls[callId] = {{from, to}, offer};
    const StrStrMap props{{MediaTypeKey, offer.video ? "video" : "voice"}};
    outboxOf(from).add([=](auto& client, auto& done) { client.onRefer_begin(done, callId, to.uri, props); });
    if (!isLoggedIn(to))
        end(callId, {{ServerReasonKey, "No Sessions:" + callee}});
    else
        outboxOf(from).add([=](auto& client, auto& done) { client.onWaitingAcception_begin(done, callId, {}); });
    return callId;
}

void CallService::invite(long long callId) {
    if (!_calls.contains(callId))
        return;
    const Record& record = _calls.at(callId);
    const String from = record.parties[0].uri;
    const StrStrMap props{{SdpKey, describe(callId, record.offer, record.offerVersion)}};
    outboxOf(record.parties[1]).add([=](auto& client, auto& done) {
        client.onInvited_begin(done, callId, from, props);
    });
}

// Both negotiate with the same description, and so come to the same codecs.
void CallService::connect(long long callId) {
    const std::lock_guard lock(_mutex);
    if (!_calls.contains(callId) || !openRelay(_calls.at(callId)))
        return;
    const Record& record = _calls.at(callId);
    for (const Party& party : record.parties)
        tellAccepted(callId, party, describe(callId, record.offer, record.offerVersion));
}

bool CallService::accept(const Call& call, const long long& callId, const StrStrMap& props, StrStrMap& answer) {
    const std::lock_guard lock(_mutex);
    const Party& party = partyOf(call, callId);
    Record& record = _calls.at(callId);
    if (&party != &record.parties[1] || !openRelay(record))
        throw Exception("state-error");
    tellAccepted(callId, record.parties[0], valueOf(props, SdpKey));
    answer = mediaProps(*party.endpoint);
    return true;
}

bool CallService::openRelay(Record& record) {
    if (record.isConnected())
        return false;
    const auto endpoints = _cloud.media().openRelay();
    for (size_t index = 0; index < endpoints.size(); ++index) {
        record.parties[index].endpoint = endpoints[index];
        record.parties[index].silence.restart();
    }
    return true;
}

void CallService::tellAccepted(long long callId, const Party& party, const String& description) {
    const StrStrMap props = mediaProps(*party.endpoint, description);
    outboxOf(party).add([=](auto& client, auto& done) { client.onAccepted_begin(done, callId, props); });
}

void CallService::update(long long callId, const CallOffer& offer) {
    const std::lock_guard lock(_mutex);
    if (!_calls.contains(callId) || !_calls.at(callId).isConnected())
        return;
    Record& record = _calls.at(callId);
    record.offer = offer;
    const String description = describe(callId, offer, ++record.offerVersion);
    for (const Party& party : record.parties) {
        const StrStrMap props = mediaProps(*party.endpoint, description);
        outboxOf(party).add([=](auto& client, auto& done) { client.onUpdated_begin(done, callId, props); },
                            /*mayStayOpen=*/true);
    }
}

void CallService::inform(long long callId, const String& text) {
    const std::lock_guard lock(_mutex);
    if (!_calls.contains(callId))
        return;
    for (const Party& party : _calls.at(callId).parties)
        outboxOf(party).add([=](auto& client, auto& done) {
            client.onInformed_begin(done, callId, {{InfoKey, text}});
        });
}

bool CallService::inform(const Call& call, const long long& callId, const StrStrMap&) {
    const std::lock_guard lock(_mutex);
    partyOf(call, callId).silence.restart();
    return true;
}

void CallService::hangUp(long long callId, const String& reason) {
    const std::lock_guard lock(_mutex);
    end(callId, reason.empty() ? StrStrMap() : StrStrMap{{ServerReasonKey, reason}});
}

bool CallService::release(const Call& call, const long long& callId, const StrStrMap& props) {
    const std::lock_guard lock(_mutex);
    end(callId, props, String(partyOf(call, callId).uri));
    return true;
}

void CallService::end(long long callId, const StrStrMap& props, const String& releasedBy) {
    const auto ended = _calls.extract(callId);
    if (!ended)
        return;
    for (const Party& party : ended.mapped().parties) {
        if (isLoggedIn(party) && party.uri != releasedBy)
            outboxOf(party).add([=](auto& client, auto& done) { client.onReleased_begin(done, callId, props); });
    }
}

std::vector<long long> CallService::connected() {
    const std::lock_guard lock(_mutex);
    std::vector<long long> ids;
    for (const auto& [callId, record] : _calls) {
        if (record.isConnected())
            ids.push_back(callId);
    }
    return ids;
}

void CallService::onSchd() {
    const std::lock_guard lock(_mutex);
    const auto hasLoggedOut = [&](const Party& party) { return !isLoggedIn(party); };
    const auto isSilent = [](const Party& party) {
        return party.endpoint && party.silence.elapsed() > LongestSilenceMs;
    };
    for (auto next = _calls.begin(); next != _calls.end();) {
        const auto& [callId, record] = *next++;
        if (std::ranges::any_of(record.parties, hasLoggedOut))
            end(callId, {{ServerReasonKey, "No Sessions:logged out"}});
        else if (std::ranges::any_of(record.parties, isSilent))
            end(callId, {{ServerReasonKey, "Timeout:no keep-alive"}});
    }
    for (auto& [uri, outbox] : _outboxes)
        outbox.schedule();
}

// Also while its connection is down: its requests then wait.
bool CallService::isLoggedIn(const Party& party) const {
    return _cloud.requestPosition(party.uri) != 0;
}

CallService::Party& CallService::partyOf(const Call& call, long long callId) {
    if (const auto found = _calls.find(callId); found != _calls.end()) {
        for (Party& party : found->second.parties) {
            if (party.uri == callerOf(call).accountId)
                return party;
        }
    }
    throw Exception("Not Exists");
}

CallOutbox& CallService::outboxOf(const Party& party) {
    if (!_outboxes.contains(party.uri))
        _outboxes.emplace(party.uri, _cloud.relayAgent(party.uri, "CallClientEx"));
    return _outboxes.at(party.uri);
}

} // namespace peers
