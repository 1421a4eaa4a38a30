// Repair and rate estimation of a room's media link, in simulated time at a round trip of 50 ms.
#include "benchmarks/support/Report.h"
#include "tests/rtc/client/qod/link/QodPair.h"

using support::QodPair;

namespace {

/// Without probes, whose copies would repair loss as well.
void measureRepair(int lossPercent, double goalPercent) {
    QodPair pair;
    pair.client.session.configure({.detectsUpload = false});
    pair.server.session.setRates({.startDownload = 2000});
    pair.client.loss = pair.server.loss = lossPercent / 100.0;
    pair.stream(300'000, 600);
    pair.run(1000);
    bench::report("qod.loss" + std::to_string(lossPercent) + ".missing",
                  100 - 100.0 * pair.server.mediaDelivered / pair.client.mediaSent, "%", bench::atMost(goalPercent));
}

void measureEstimate() {
    QodPair pair;
    pair.server.session.setRates({.startDownload = 1500});
    const auto secondsUntil = [&](auto reached) {
        double seconds = 0;
        for (; seconds < 600 && !reached(pair.client.session.GetTargetUploadBitrate() / 1000); seconds += 0.03)
            pair.stream(30, 1800);
        return seconds;
    };
    pair.client.kbps = 2000;
    pair.stream(60'000, 1800);
    pair.client.kbps = 300;
    bench::report("qod.estimate.down_to_300", secondsUntil([](uint32_t kbps) { return kbps <= 300; }), "s",
                  bench::atMost(2.5));
    pair.stream(20'000, 1800);
    pair.client.kbps = 2000;
    bench::report("qod.estimate.back_to_1500", secondsUntil([](uint32_t kbps) { return kbps >= 1500; }), "s",
                  bench::atMost(48));
}

} // namespace

int main() {
    measureRepair(1, 0.05);
    measureRepair(5, 0.1);
    measureRepair(20, 0.9);
    measureEstimate();
    return bench::exitCode();
}
