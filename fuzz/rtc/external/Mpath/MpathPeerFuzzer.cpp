// Any packets from a peer, at any times, while the selector sends, reports, and gains and loses paths.
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/external/Mpath/SelectorEnd.h"

#include <cstdlib>
#include <fuzzer/FuzzedDataProvider.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzedDataProvider input(data, size);
    rtc::DrivenClock clock;
    support::SelectorEnd end({0, 1, 2}, input.ConsumeBool(), true);
    end->setConfig("Mpath.SmoothSwitch", input.ConsumeBool() ? "1" : "0");
    end->setPathFactor({1, input.ConsumeFloatingPoint<double>(), 1, 1});

    while (input.remaining_bytes() > 0) {
        const auto packet = input.ConsumeBytes<char>(input.ConsumeIntegralInRange<size_t>(0, 48));
        end.receive(Common::Stream(packet.data(), int(packet.size())));
        clock.advance(std::chrono::milliseconds(input.ConsumeIntegral<uint8_t>() * 16));
        end.driver.schedule();
        if (const int path = input.ConsumeIntegralInRange(0, 15); path > 0 && path < Mpath::PathCount)
            input.ConsumeBool() ? end->addPath(path, "udp") : end->removePath(path);
        // Path 0 is always there, so nothing that a peer says may stop the sending.
        if (!end->send(1, Common::Stream("data", 4)))
            std::abort();
    }
    end->getStatusText();
    end.statistic("RecordedStatus");
    return 0;
}
