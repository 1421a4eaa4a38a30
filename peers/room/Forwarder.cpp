#include "peers/room/Forwarder.h"

#include "rtc/src/toolbox/ByteWriter.h"

#include <algorithm>
#include <utility>

namespace peers {
namespace {

using namespace rtc::qod;
using vyx::VideoKind;

constexpr int64_t RearrangeMs = 200;
constexpr int64_t QualitiesMs = 2000;
constexpr int64_t KeyFrameRequestMs = 250;
/// A member sends a key frame a second at most, and ignores what it is asked meanwhile.
constexpr int64_t InsistMs = 1500;

/// The grade that a link can reach at best, by the steps that the clients use for their own.
uint8_t gradeCap(uint32_t rate) {
    uint8_t cap = 1;
    for (const uint32_t step : {150'000, 300'000, 600'000, 1'200'000})
        cap += rate > step;
    return cap;
}

} // namespace

void Forwarder::receive(Member& from, rtc::ByteSpan datagram) {
    if (IsQodcPacket(datagram)) {
        if (const std::optional<KeyFrameRequest> request = from.link.receiveControl(datagram))
            passOn(*request);
    } else if (const auto header = ParseQodHeader(datagram); header && from.link.receiveMedia(*header)) {
        forward(from, *header, datagram.subspan(HeaderSize));
    }
}

void Forwarder::forward(Member& from, const QodHeaderInfo& header, rtc::ByteSpan payload) {
    const bool isAudio = header.type == PacketType::Audio;
    const bool isVideo = header.type == PacketType::Camera || header.type == PacketType::Screen;
    const std::string& pictureId = header.type == PacketType::Screen ? _room.id : from.id;
    if (isAudio ? !from.sendsAudio() || !from.isNewSound(payload) : !isVideo || senderOf(pictureId) != &from)
        return;
    if (isVideo && LayerFlags(header.flagByte).isSwitchingPoint)
        from.source(VideoKind(header.type)).sinceKeyFrameWanted.reset();

    for (auto& [id, to] : _room.members) {
        if (&to == &from)
            continue;
        if (isVideo) {
            const auto feed = to.feeds.find(pictureId);
            if (feed == to.feeds.end())
                continue;
            const bool passes = feed->second.passes(header);
            if (feed->second.takeKeyFrameWish())
                wantKeyFrame(from, VideoKind(header.type));
            if (!passes)
                continue;
        }
        to.link.sendMedia({uint16_t(from.info.idx), header.layerId, header.type, header.flagByte}, payload);
    }
}

void Forwarder::passOn(const KeyFrameRequest& request) {
    for (auto& [id, member] : _room.members) {
        // A request for the screen names the one who asks, not the sharer.
        if (request.streamType == PacketType::Screen && id == _room.info.screen)
            wantKeyFrame(member, VideoKind::Screen);
        else if (request.streamType == PacketType::Camera && member.info.idx == request.targetIndex)
            wantKeyFrame(member, VideoKind::Camera);
    }
}

void Forwarder::wantKeyFrame(Member& sender, VideoKind kind) {
    sender.source(kind).sinceKeyFrameWanted.emplace();
    askForKeyFrame(sender, kind);
}

void Forwarder::askForKeyFrame(Member& sender, VideoKind kind) {
    Member::Source& source = sender.source(kind);
    if (source.sinceKeyFrameWanted && source.sinceKeyFrameWanted->elapsed() <= InsistMs &&
        source.sinceKeyFrameRequest.restartAfter(KeyFrameRequestMs))
        sender.link.session().RequestKeyFrame(sender.info.idx, PacketType(kind));
}

Member* Forwarder::senderOf(const std::string& pictureId) {
    if (pictureId == _room.id)
        return _room.find(_room.info.screen);
    Member* const member = _room.find(pictureId);
    return member && member->sendsCamera() ? member : nullptr;
}

void Forwarder::process() {
    for (auto& [id, member] : _room.members) {
        if (member.link.process())
            _sinceRearranged = rtc::Stopwatch::due();
        askForKeyFrame(member, VideoKind::Camera);
        askForKeyFrame(member, VideoKind::Screen);
    }
    if (_sinceRearranged.restartAfter(RearrangeMs))
        rearrange();
    if (_sinceQualities.restartAfter(QualitiesMs))
        sendQualities();
}

void Forwarder::rearrange() {
    std::vector<std::string> keyFrames;
    for (auto& [id, member] : _room.members)
        grantLayers(member, keyFrames);
    for (auto& [id, member] : _room.members) {
        requestLayers(member, VideoKind::Camera, keyFrames);
        requestLayers(member, VideoKind::Screen, keyFrames);
    }
}

int64_t Forwarder::soundRateOf(const Member& member) const {
    return member.sendsAudio() ? _room.profile.getAudioBitrate() : 0;
}

void Forwarder::grantLayers(Member& receiver, std::vector<std::string>& keyFrames) {
    // Sound comes first.
    int64_t budget = receiver.link.downRate();
    for (const auto& [id, other] : _room.members)
        if (&other != &receiver)
            budget -= soundRateOf(other);

    std::vector<Share> shares;
    for (const auto& [pictureId, feed] : receiver.feeds) {
        const bool isScreen = pictureId == _room.id;
        const Member* const sender = senderOf(pictureId);
        shares.push_back({&_room.profile.getLayersProfile(isScreen ? VideoKind::Screen : VideoKind::Camera), isScreen,
                          sender && sender != &receiver ? feed.subscribed : Layer{}});
    }
    divideBudget(shares, budget);

    auto share = shares.begin();
    for (auto& [pictureId, feed] : receiver.feeds)
        if (feed.grant(share++->granted))
            keyFrames.push_back(pictureId);
}

void Forwarder::requestLayers(Member& sender, VideoKind kind, const std::vector<std::string>& keyFrames) {
    const std::string& pictureId = kind == VideoKind::Screen ? _room.id : sender.id;
    LayerLevels levels{};
    bool keyFrame = false;
    if (senderOf(pictureId) == &sender) {
        keyFrame = std::ranges::count(keyFrames, pictureId) > 0;
        for (const auto& [id, receiver] : _room.members) {
            if (const auto feed = receiver.feeds.find(pictureId); feed != receiver.feeds.end()) {
                const Layer layer = feed->second.granted();
                levels[layer.spatial] = std::max<int>(levels[layer.spatial], layer.level);
            }
        }
    }
    const RateLimit& up = sender.link.up();
    // The client keeps back as much again to protect the sound.
    if (kind == VideoKind::Camera)
        levels = fluentWithin(_room.profile.getVideoLayersProfile(), levels, up.rate() - 2 * soundRateOf(sender),
                              up.ownLossPercent());
    Member::Source& source = sender.source(kind);
    if (std::exchange(source.requested, levels) == levels && !keyFrame)
        return;
    if (keyFrame)
        source.sinceKeyFrameRequest.restart();
    sender.link.session().SendSvcLevelRequest(sender.info.idx, kind == VideoKind::Screen ? kWADSCREEN : kWADVideo,
                                              levels, keyFrame);
}

void Forwarder::sendQualities() {
    rtc::Bytes items;
    for (auto& [id, member] : _room.members) {
        const QodQodcImpl& session = member.link.session();
        const ReceiveReport received = session.GetReceiveReport().value_or(ReceiveReport{});
        rtc::ByteWriter(items)
            .u16(member.info.idx)
            .u8(gradeCap(member.link.up().rate()))
            .u8(member.link.up().lossPercent())
            .u16(session.GetRtt().last)
            .u16(received.block.jitterMs);
    }
    for (auto& [id, member] : _room.members)
        member.link.session().SendAppData(items);
}

} // namespace peers
