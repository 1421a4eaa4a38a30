#pragma once

#include "rtc/src/Common/runtime/agents/EndpointListI.h"

#include <deque>
#include <memory>

namespace Common {

/// A list of endpoints whose hosts may be names. A name is looked up on a thread that nobody waits for, which only
/// leaves the answer here. Calls stay in the list while nothing is known of the hosts, and leave in the order in which
/// they came. Old addresses serve until there are new ones.
class ResolvedEndpoints final : public EndpointList {
public:
    /// `shared` as for an EndpointListI.
    ResolvedEndpoints(const Handle<ConnectionManagerI>& connections, bool shared);

    /// As for an EndpointListI, with a span that counts addresses.
    void setEndpoints(const StrVec& endpoints, int span) { setEndpoints(endpoints, StrVec(endpoints.size()), span); }
    void setEndpoints(const StrVec& endpoints, const StrVec& adapters, int span);

    bool connect(const Handle<AgentCallI>& call) override;
    std::optional<String> failure() const override;

    // For the agent manager, which looks after the lists that keep calls.

    /// Sends the calls on when they need not wait any more, and ends those whose time is up. False when none is left.
    bool schd();
    /// Ends the calls.
    void close();

private:
    using Calls = std::deque<Handle<AgentCallI>>;
    struct Endpoints {
        StrVec texts;
        StrVec adapters;
        int span = 1;
    };
    struct Resolved {
        Endpoints endpoints;
        bool hasNames = false;
        bool areCurrent = true; ///< else a look-up is due
    };

    Resolved recall(const Endpoints& given) const;
    [[nodiscard]] EndpointListI::Items use(const Resolved& resolved);
    bool isLookupDue() const;
    void startLookup();
    void endLookup(unsigned id, const Resolved& resolved);
    bool place(const Handle<AgentCallI>& call);
    bool mustWait() const { return _isLookingUp && !_hasAddresses; }
    Handle<AgentCallI> takeNext();

    const Handle<ConnectionManagerI> _connections;
    const Handle<EndpointListI> _addresses;

    mutable std::mutex _mutex;
    std::shared_ptr<const Endpoints> _named; ///< the endpoints as they were set, if one of them has a name
    bool _hasAddresses = false;
    unsigned _lookupId = 0; ///< of the last look-up; the answers of others are ignored
    bool _isLookingUp = false;
    unsigned _lookupTicks = 0;
    unsigned _answersHold = 0;
    Calls _calls;
    bool _isPlacing = false; ///< some thread is sending the calls on
};

} // namespace Common
