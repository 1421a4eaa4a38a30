#pragma once

#include "Common/Application.h"
#include "peers/cloud/CloudFault.h"

#include <map>
#include <mutex>
#include <optional>

namespace peers {

/// Fault injection between a request and its server. It also counts the requests.
class Mischief final : public Common::AppScheduler {
public:
    using Call = Common::Handle<Common::ServerCall>;

    /// `serve` gets the call to answer, unless a fault keeps it from being served.
    void pass(const Call& call, const Common::String& command, const std::function<void(const Call&)>& serve);

    void add(const Common::String& operation, CloudFault fault);
    void clear();
    int release() { return releaseUpTo(std::chrono::nanoseconds::max()); }
    int calls(const Common::String& operation) const;

private:
    class WatchedCall;

    void onSchd() override;
    void onShutdown() override { release(); }

    std::optional<CloudFault> takeFault(const Common::String& operation);
    void commit(const CloudFault& fault, const Call& call, const std::function<void(const Call&)>& serve);
    void keep(std::chrono::nanoseconds span, std::function<void()> answer);
    int releaseUpTo(std::chrono::nanoseconds time);

    mutable std::mutex _mutex;
    std::map<Common::String, CloudFault> _faults;
    std::map<Common::String, int> _calls;
    std::multimap<std::chrono::nanoseconds, std::function<void()>> _keptAnswers; ///< by when they are due
};

} // namespace peers
