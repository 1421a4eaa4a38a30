// Two channels, and an input that is their network: it passes, drops, repeats, reorders and spoils their datagrams,
// makes up others, and moves the clock. As long as it has forged nothing, messages must arrive intact and in order.
#include "rtc/src/Channel/Channel.h"
#include "rtc/src/clock/Clock.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>
#include <deque>

namespace {

using namespace Common::channel;
using Common::Stream;

struct End : ChannelListener {
    End(Mode mode, Seqno first) : channel(mode, *this, first) {}

    /// Its number tells all about a message.
    static Stream message(uint16_t number) {
        Stream bytes;
        bytes.putTailShort(static_cast<short>(number));
        const int size = number % 4 == 3 ? number * 701 % 3000 : number % 40;
        std::fill_n(bytes.getTailBuf(size), size, static_cast<char>(number));
        return bytes;
    }

    Stream pullMessage() override { return pulled < offered ? message(pulled++) : Stream(); }
    void onPeerRestarted() override { expected.reset(); }

    void onDatagram(const Stream& datagram) override {
        if (datagram.size() > 10 + MaxMaskSize + MaxParityBodySize)
            std::abort();
        sent.push_back(datagram);
    }

    void onMessage(const Stream& received) override {
        if (!trusting)
            return;
        const uint16_t number = fromWord(received.bytes());
        if (received != message(number) || number != expected.value_or(number))
            std::abort();
        expected = number + 1;
    }

    uint16_t offered = 0;
    uint16_t pulled = 0;
    std::optional<uint16_t> expected;
    bool trusting = true;
    std::deque<Stream> sent;
    Channel channel;
};

enum class Step { Offer, Pass, Drop, Repeat, Overtake, Wait, SetRate, SetOptions, Spoil, Forge, kMaxValue = Forge };

Stream takeNext(End& from) {
    Stream datagram;
    if (!from.sent.empty()) {
        datagram = from.sent.front();
        from.sent.pop_front();
    }
    return datagram;
}

/// A true datagram's beginning and end, with anything in between; that gets past the checks of the numbers.
Stream spoil(const Stream& datagram, FuzzedDataProvider& input) {
    Stream spoilt = datagram.slice(0, input.ConsumeIntegral<uint8_t>());
    const std::string middle = input.ConsumeRandomLengthString(2000);
    spoilt.putTail(middle.data(), static_cast<int>(middle.size()));
    return input.ConsumeBool() ? spoilt + datagram.slice(spoilt.size()) : spoilt;
}

void step(FuzzedDataProvider& input, End& from, End& to, rtc::DrivenClock& clock) {
    const auto count = [&] { return input.ConsumeIntegralInRange(1, 40); };
    switch (const Step kind = input.ConsumeEnum<Step>()) {
    case Step::Offer:
        from.offered += count();
        break;
    case Step::Pass:
        for (int left = count(); left > 0; --left)
            to.channel.input(takeNext(from));
        break;
    case Step::Drop:
        takeNext(from);
        break;
    case Step::Repeat:
    case Step::Overtake:
        if (const Stream datagram = takeNext(from); !datagram.empty()) {
            if (kind == Step::Repeat)
                to.channel.input(datagram);
            from.sent.insert(from.sent.begin() + std::min<long>(count(), std::ssize(from.sent)), datagram);
        }
        break;
    case Step::Wait:
        clock.advance(std::chrono::milliseconds(1 << input.ConsumeIntegralInRange(0, 16)));
        break;
    case Step::SetOptions: {
        const bool sendsParity = input.ConsumeBool();
        from.channel.setOptions(sendsParity, input.ConsumeIntegral<int8_t>());
        break;
    }
    case Step::SetRate:
        from.channel.setRate(input.ConsumeIntegralInRange(-1, 9000), input.ConsumeIntegralInRange(-1, 9000));
        break;
    case Step::Spoil:
    case Step::Forge:
        from.trusting = to.trusting = false;
        to.channel.input(spoil(kind == Step::Spoil ? takeNext(from) : Stream(), input));
        break;
    }
    from.channel.run();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    constexpr int MaxSteps = 500;
    FuzzedDataProvider input(data, size);
    rtc::DrivenClock clock;
    const Mode mode = input.ConsumeBool() ? Mode::Realtime : Mode::Reliable;
    End a(mode, input.ConsumeIntegral<Seqno>()), b(mode, 0xFFF0);

    if (input.ConsumeBool()) {
        a.offered = b.offered = 1;
        a.channel.run();
        for (int round = 0; round < 3; ++round) {
            b.channel.input(takeNext(a));
            clock.advance(std::chrono::milliseconds(10));
            b.channel.run();
            a.channel.input(takeNext(b));
        }
    }
    for (int steps = 0; steps < MaxSteps && input.remaining_bytes() > 0; ++steps) {
        const bool fromA = input.ConsumeBool();
        step(input, fromA ? a : b, fromA ? b : a, clock);
    }
    return 0;
}
