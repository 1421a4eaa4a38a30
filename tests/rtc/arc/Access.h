#pragma once

#include "peers/cloud/Cloud.h"
#include "rtc/arc/ArcAccess.h"
#include "rtc/external/src/Client/Client.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <deque>
#include <gtest/gtest.h>

void PrintTo(const ARC_AC_STATE_CHANGE& change, std::ostream* out);

/// The access API, started and set up for a loopback cloud that knows Ann and Bob. Their password is "secret-<name>".
class Access : public testing::Test {
protected:
    using Change = ARC_AC_STATE_CHANGE;
    static constexpr Change Conning{ARC_AC_CONNING, ARC_REASON_NONE};
    static constexpr Change Conned{ARC_AC_CONNED, ARC_REASON_NONE};
    static constexpr Change Reconning{ARC_AC_RECONNING, ARC_REASON_NONE};
    static constexpr Change idle(ARC_AC_REASON reason = ARC_REASON_NONE) { return {ARC_AC_IDLE, reason}; }

    Access();
    ~Access() override;

    /// These wait for the next event, and run `meanwhile` between looks.
    std::optional<Change> nextChange(const std::function<void()>& meanwhile = {});
    std::optional<ARC_AC_PROVISION> nextProvision(const std::function<void()>& meanwhile = {});

    /// Opens the session, if need be, and begins to sign in.
    void beginSignIn(const std::string& name, bool force = false);
    void signIn(const std::string& name);
    /// Another device, logged in by force.
    Common::Handle<Client::Client> otherDevice(const std::string& name);

    support::ZosRuntime runtime;
    peers::Cloud cloud{{.configs = {{"Greeting", "hello"}}}};
    const std::string annId = cloud.createAccount("ann", "secret-ann").str();
    const std::string bobId = cloud.createAccount("bob", "secret-bob").str();

private:
    template <class Event>
    std::optional<Event> next(std::deque<Event>& events, const std::function<void()>& meanwhile);

    std::deque<Change> _changes;
    std::deque<ARC_AC_PROVISION> _provisions;
    std::vector<ZOS_SUBSCRIPTION> _subscriptions;
    std::vector<Common::Handle<Client::Client>> _devices;
};
