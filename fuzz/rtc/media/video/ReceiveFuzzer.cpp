// A video channel's whole receive path, from the datagram to the picture. The input is the network between a real
// sender and it: it passes, drops, repeats and spoils their packets, makes up others, and moves the clock.
#include "rtc/media/video/VideoLink.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/receive/DecodeStage.h"
#include "rtc/media/video/receive/RateRequests.h"
#include "rtc/media/video/send/LayeredEncoder.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>

namespace {

using namespace qivmme;

std::vector<EncodedFrame> encodedWith(const Coding& coding) {
    SpatialLayer layer{48, 32, 30, 200'000};
    coding.fitSize(layer.width, layer.height);
    const LayeredEncoder::Settings settings{
        .coding = &coding,
        .layers = {layer},
        .temporalLayers = coding.isLayered() ? 4 : 1,
        .maxUnitLength = coding.maxUnitLength({}, 200),
    };
    std::vector<EncodedFrame> encoded;
    LayeredEncoder encoder;
    for (int i = 0; i < 16; ++i) {
        I420Frame picture(layer.width, layer.height);
        uint8_t* const pixels = picture.edit().y;
        for (size_t at = 0; at < picture.bytes().size(); ++at)
            pixels[at] = static_cast<uint8_t>(at * at * size_t(i + 1) >> 5);
        picture.captureTimeMs = i * 33;
        encoded.push_back(encoder.encode(picture, settings, false).frames.at(0));
    }
    return encoded;
}

/// Made once for each codec.
const std::vector<EncodedFrame>& filmIn(VideoCodecType codec) {
    static std::map<VideoCodecType, std::vector<EncodedFrame>> films;
    std::vector<EncodedFrame>& film = films[codec];
    if (film.empty())
        film = encodedWith(*codingOf(codec));
    return film;
}

class Ends {
public:
    Ends(const ListedCodec& codec, bool fec) : _film(filmIn(codec.type)) {
        _near.sender.setCodec({codec.type, {}, codec.payloadType});
        _near.sender.setMtu(300);
        _near.sender.setFixedFactor(128);
        if (fec)
            _near.sender.setFec({{124, 123}});
        for (const ListedCodec& listed : listedCodecs())
            _far.receiver.setPayloadType(static_cast<uint8_t>(listed.payloadType), listed.type);
        for (VideoRtp* end : {&_near, &_far}) {
            end->session.setNack(true);
            end->session.setRtx(97);
            for (int type = 1; type <= 7; ++type)
                end->session.addExtension(static_cast<rtp::ExtensionType>(type), type);
        }
    }

    rtc::Bytes nextPacket() {
        if (_underWay.empty()) {
            EncodedFrame frame = _film[_frames++ % _film.size()];
            frame.captureMs = _nowMs += 33;
            send(_near.sender.packetise(frame, _nowMs));
            if (auto report = _near.session.pollRtcp(_nowMs))
                _underWay.push_back(std::move(*report));
        }
        rtc::Bytes packet = std::move(_underWay.front());
        _underWay.pop_front();
        return packet;
    }

    void receive(const rtc::Bytes& packet) {
        if (rtp::isRtcp(packet)) {
            _far.session.receiveRtcp(packet, _nowMs);
            _near.session.receiveRtcp(packet, _nowMs);
        } else if (const auto incoming = _far.session.receiver().receive(packet, _nowMs)) {
            _far.receiver.add(*incoming, _nowMs);
            _rateRequests.onPacket(*incoming, _far.session, _nowMs);
        }
    }

    void wait(int ms) {
        _nowMs += ms;
        FrameBuffer& frames = _far.receiver.frames();
        while (const auto due = frames.take(_nowMs))
            if (!_decoding.decode(due->frame, true))
                frames.onDecodeError();
        if (frames.needsKeyFrame(300, _nowMs))
            _far.session.sendFullIntraRequest();
        if (const auto report = _far.session.pollRtcp(_nowMs))
            send(_near.session.receiveRtcp(*report, _nowMs).value().repetitions);
        if (frames.packetCount() > FrameBuffer::MaxPackets)
            std::abort();
    }

private:
    void send(const std::vector<rtp::OutgoingPacket>& packets) {
        for (const rtp::OutgoingPacket& outgoing : packets)
            _underWay.push_back(outgoing.packet.bytes());
    }

    const std::vector<EncodedFrame>& _film;
    int64_t _nowMs = 1'000'000;
    size_t _frames = 0;
    std::deque<rtc::Bytes> _underWay;
    VideoRtp _near;
    VideoRtp _far;
    ChannelObservers _observers;
    DecodeStage _decoding{1, _observers};
    RateRequests _rateRequests{1};
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    enum Step { Pass, Drop, Spoil, Cut, Repeat, MakeUp, Wait, kMaxValue = Wait };
    FuzzedDataProvider input(data, size);
    const ListedCodec& codec = listedCodecs()[input.ConsumeIntegralInRange<size_t>(0, listedCodecs().size() - 1)];
    if (!codec.coding)
        return 0;
    Ends ends(codec, input.ConsumeBool());
    rtc::Bytes packet;
    while (input.remaining_bytes() > 0) {
        const auto step = input.ConsumeEnum<Step>();
        if (step <= Cut)
            packet = ends.nextPacket();
        if (step == Spoil)
            packet[input.ConsumeIntegralInRange<size_t>(0, packet.size() - 1)] = input.ConsumeIntegral<uint8_t>();
        else if (step == Cut)
            packet.resize(input.ConsumeIntegralInRange<size_t>(0, packet.size()));
        else if (step == MakeUp)
            packet = input.ConsumeBytes<uint8_t>(input.ConsumeIntegral<uint8_t>());
        if (step != Drop && step != Wait)
            ends.receive(packet);
        ends.wait(step == Wait ? input.ConsumeIntegralInRange(0, 4000) : 0);
    }
    return 0;
}
