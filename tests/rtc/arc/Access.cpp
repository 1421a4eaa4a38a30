#include "tests/rtc/arc/Access.h"

#include "rtc/arc/ArcConfig.h"
#include "rtc/arc/ArcTask.h"
#include "rtc/src/zos/Slots.h"
#include "tests/support/Eventually.h"

void PrintTo(const ARC_AC_STATE_CHANGE& change, std::ostream* out) {
    *out << "state " << change.state << ", reason " << change.reason;
}

Access::Access() {
    EXPECT_EQ(Arc_TaskStart(), ZOS_OK);
    Arc_CfgSetAccessEntry(cloud.accessEntry().view());
    Arc_CfgSetAppKey(peers::Cloud::AppKey);
    _subscriptions = {
        Zos_ModSubEvnt(kArcAcEvntStateChanged, ZOS_TASK_MAIN, [this](Change change) { _changes.push_back(change); }),
        Zos_ModSubEvnt(kArcAcEvntDidProvision, ZOS_TASK_MAIN, [this](auto outcome) { _provisions.push_back(outcome); }),
    };
}

Access::~Access() {
    Arc_TaskStop();
    for (const auto& device : _devices)
        device->close();
    Zos_SysCfgDetach(ARC_SLOT);
}

template <class Event>
std::optional<Event> Access::next(std::deque<Event>& events, const std::function<void()>& meanwhile) {
    const auto hasCome = [&] {
        runtime.loop().runDue();
        return !events.empty();
    };
    if (!support::eventually(hasCome, meanwhile))
        return std::nullopt;
    const Event event = events.front();
    events.pop_front();
    return event;
}

std::optional<Access::Change> Access::nextChange(const std::function<void()>& meanwhile) {
    return next(_changes, meanwhile);
}

std::optional<ARC_AC_PROVISION> Access::nextProvision(const std::function<void()>& meanwhile) {
    return next(_provisions, meanwhile);
}

void Access::beginSignIn(const std::string& name, bool force) {
    Arc_CfgSetUserUri("username:" + name);
    Arc_CfgSetPassword("secret-" + name);
    EXPECT_EQ(Arc_AcOpen(), ZOS_OK);
    EXPECT_EQ(Arc_AcSignIn(force), ZOS_OK);
    EXPECT_EQ(nextChange(), Conning);
}

void Access::signIn(const std::string& name) {
    beginSignIn(name);
    EXPECT_EQ(nextChange(), Conned);
}

Common::Handle<Client::Client> Access::otherDevice(const std::string& name) {
    const auto device = _devices.emplace_back(Client::Client::create(cloud.accessEntry(), peers::Cloud::AppKey, {}));
    device->setClientProperty("ForceFlag", "1");
    device->startConnect("username:" + name, "<UnifiedSession>", "secret-" + name);
    int reason = 0;
    EXPECT_TRUE(support::eventually([&] { return device->getStatus(reason) == Client::StatusConnected; }));
    return device;
}
