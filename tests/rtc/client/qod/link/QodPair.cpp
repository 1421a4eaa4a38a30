#include "tests/rtc/client/qod/link/QodPair.h"

#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"

using namespace rtc;
using namespace rtc::qod;

namespace support {
namespace {

constexpr Ms StepMs = 30;
constexpr size_t PacketBytes = 600;
constexpr int LongestQueueMs = 2500;

} // namespace

QodPair::End::End(uint16_t index) : _random(index) {
    session.SetSelfIndex(index);
    session.RegisterSendTransport(this);
    session.SetFeedbackObserver(this);
    session.SetNetworkObserver(this);
}

int QodPair::End::SendPacket(ByteSpan datagram) {
    if (filter && !filter(datagram))
        return 0;
    const LinkConditions conditions{.loss = loss, .delayMs = delay, .rate = 1000 * kbps, .queueMs = LongestQueueMs};
    if (const auto arrivalMs = _link.arrivalMs(datagram.size(), double(monotonicMs()), conditions, _random))
        _underWay.emplace_back(*arrivalMs, Bytes(datagram.begin(), datagram.end()));
    return 0;
}

void QodPair::End::OnKeyFrameRequest(uint16_t targetIndex, PacketType streamType) {
    requests.push_back(formatText("key frame of %d type %d", targetIndex, static_cast<int>(streamType)));
}

void QodPair::End::OnReceivedSvcLevelRequset(uint16_t toIndex, uint16_t appType, const LayerLevels& levels,
                                             bool needFIR) {
    requests.push_back(formatText("layers of %d type %d: %s%s", toIndex, appType, toHex(levels).c_str(),
                                  needFIR ? " with key frame" : ""));
}

void QodPair::End::sendMedia(size_t payloadLength) {
    mediaSent += session.BuildQODheaderAndSend(1, 1, PacketType::Camera, 0, Bytes(payloadLength)) == 0;
}

void QodPair::carry(End& from, End& to) {
    while (!from._underWay.empty() && from._underWay.front().first <= monotonicMs()) {
        const Bytes datagram = std::move(from._underWay.front().second);
        from._underWay.pop_front();
        if (const auto header = ParseQodHeader(datagram))
            to.mediaDelivered += to.session.ReceiveMedia(*header);
        else
            to.session.ReceiveQodc(datagram);
    }
}

void QodPair::run(Ms span, const std::function<void()>& eachMs) {
    for (const Ms end = _elapsed + span; _elapsed < end; ++_elapsed) {
        if (eachMs)
            eachMs();
        if (_elapsed % StepMs == 0) {
            client.session.Process();
            server.session.Process();
        }
        clock.advance(std::chrono::milliseconds(1));
        carry(client, server);
        carry(server, client);
    }
}

void QodPair::stream(Ms span, uint32_t wantedKbps) {
    client.session.SetRequiredUploadBitrate(wantedKbps * 1000);
    run(span, [&] {
        _owedBits += std::min(wantedKbps, client.session.GetTargetUploadBitrate() / 1000);
        for (; _owedBits >= 8 * PacketBytes; _owedBits -= 8 * PacketBytes)
            client.sendMedia(PacketBytes);
    });
}

} // namespace support
