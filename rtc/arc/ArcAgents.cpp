#include "rtc/arc/ArcAgents.h"

#include "rtc/arc/AccessSession.h"
#include "rtc/arc/ArcLog.h"
#include "rtc/arc/ArcSlot.h"

using Common::Handle, Common::ObjectAgent, Common::String;
using namespace rtc::arc;

namespace {

/// By service id. The user entry's name is provisioned, a room's is the caller's, and a group's ends in the user id.
constexpr const char* ObjectNames[] = {
    "",         "#User", "#AccountEntry",   "#CallServerEx", "#SipRouter", "#VYXE",
    "#Message", "",      "#UserStoragePub", "#Group/",       "#Status",
};

Handle<ObjectAgent> userEntryAgent(Client::Client& client) {
    const Handle<ObjectAgent> agent = client.getUserEntryAgent();
    if (agent)
        agent->setParams(Common::CallParams::create({{"domainname", client.getDomainName()}}));
    return agent;
}

} // namespace

Handle<ObjectAgent> rtc::arc::createAgent(uint32_t id, std::string_view name) {
    arcLog.trace("Arc_AcGetAgent");
    const auto session = findSession();
    if (!session) {
        arcLog.info("AcGetAgent no client.");
        return nullptr;
    }
    if (id >= std::size(ObjectNames)) {
        arcLog.info("AcGetAgent invalid %u.", id);
        return nullptr;
    }
    const String ending = id == ArcGroup.id ? session->userId() : id == ArcRoom.id ? String(name) : String();
    if (id == ArcGroup.id && ending.empty()) {
        arcLog.error("AcGetAgent no uid.");
        return nullptr;
    }

    Client::Client& client = *session->client();
    const Handle<ObjectAgent> agent =
        id == ArcUserEntry.id ? userEntryAgent(client) : client.createAgent(String(ObjectNames[id]) + ending);
    if (agent)
        arcLog.info("AcGetAgent %u %p.", id, static_cast<void*>(agent.get()));
    else
        arcLog.error("AcGetAgent create %u.", id);
    return agent;
}

void Arc_AcPutAgent(uint32_t id, const Common::Agent& agent) {
    arcLog.trace();
    arcLog.info("AcPutAgent %u %p.", id, static_cast<void*>(agent.objectAgent().get()));
    const auto session = findSession();
    if (!session)
        arcLog.info("AcPutAgent no client.");
    else if (id >= std::size(ObjectNames))
        arcLog.info("AcPuttAgent invalid %u.", id);
    else if (id != ArcUserEntry.id)
        session->client()->removeAgent(agent.objectAgent());
}
