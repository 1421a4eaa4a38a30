// A voice channel with everything switched on, and an input that is its peer: it sends any bytes, or RTP packets of
// the known payload types, and lets time pass. What the channel buffers must stay bounded.
#include "rtc/media/audio/channel/VoiceChannel.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>

using namespace qivmme;
using namespace qivmme::audio;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr int Capacity = 8;
    FuzzedDataProvider input(data, size);
    int64_t nowMs = 1000;
    VoiceChannel channel(0);
    channel.setReceiving(true, nowMs);
    channel.setSending(true);
    channel.session().setNack(true);
    channel.adaptiveRate().setOn(true, true);
    ReceiveStream& stream = channel.receiveStream();
    stream.setPlaying(true);
    stream.buffer().setCapacity(Capacity);
    for (const char* const codec : {"AMR", "AMR-WB"})
        stream.payloadTypes().setAmrFormat(codec, AmrFormat(input.ConsumeBool()));

    uint16_t sequence = 0;
    uint32_t timestamp = 0;
    const auto someBytes = [&] { return input.ConsumeBytes<uint8_t>(input.ConsumeIntegralInRange(0, 400)); };
    while (input.remaining_bytes() > 0) {
        switch (input.ConsumeIntegralInRange(0, 4)) {
        case 0:
            channel.receive(someBytes(), nowMs);
            break;
        case 1:
            timestamp = input.ConsumeIntegral<uint32_t>();
            break;
        case 2:
            for (int frames = input.ConsumeIntegralInRange(1, 4); frames > 0; --frames, nowMs += FrameMs) {
                TappedFrames tapped;
                channel.capture(channel.render(tapped), nowMs, tapped);
                channel.poll(nowMs);
                channel.playoutPosition(0);
            }
            break;
        default:
            const auto& codecs = listedCodecs();
            const int type = codecs[input.ConsumeIntegralInRange<size_t>(0, codecs.size() - 1)].payloadType;
            sequence += input.ConsumeIntegralInRange(-2, 4);
            timestamp += 160 * input.ConsumeIntegralInRange(-8, 24);
            rtc::Bytes packet;
            rtc::ByteWriter(packet).u8(0x80).u8(uint8_t(type)).u16(sequence).u32(timestamp).u32(1).bytes(someBytes());
            channel.receive(std::move(packet), nowMs);
        }
        if (stream.buffer().statistics().bufferedMs > (Capacity + 2) * Decoder::MaxPacketSamples / SamplesPerMs)
            std::abort();
    }
    return 0;
}
