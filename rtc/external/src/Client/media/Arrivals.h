#pragma once

#include "Common/Connection.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <atomic>
#include <optional>

namespace Client {

/// Passes the datagrams of a server or a peer on, and knows when the last one came. Any thread may use it.
class Arrivals final : public Common::DataReceiver {
public:
    explicit Arrivals(Common::Handle<DataReceiver> next) : _next(std::move(next)) {}

    /// The far side sends something every 1 to 3 seconds.
    static constexpr int64_t LongSilenceMs = 6000;
    bool areRecent() const { return silentMs().value_or(LongSilenceMs) < LongSilenceMs; }
    /// Nothing before the first.
    std::optional<int64_t> silentMs() const {
        const int64_t last = _lastMs;
        return last == Never ? std::nullopt : std::optional(rtc::monotonicMs() - last);
    }

    using DataReceiver::onRecvData;
    void onRecvData(const Common::Handle<Common::Connection>& connection, const Common::Stream& packet) override {
        _lastMs = rtc::monotonicMs();
        _next->onRecvData(connection, packet);
    }

private:
    static constexpr int64_t Never = -1;

    const Common::Handle<DataReceiver> _next;
    std::atomic<int64_t> _lastMs = Never;
};

} // namespace Client
