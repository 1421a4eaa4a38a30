#include "rtc/arc/ArcAgents.h"

#include "rtc/arc/AccessSession.h"
#include "rtc/arc/ArcLog.h"
#include "rtc/arc/Module.h"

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
    trace("Arc_AcGetAgent");
    const auto session = Module::findSession();
    if (!session) {
        Arc_LogInfoStr("AcGetAgent no client.");
        return nullptr;
    }
    if (id >= std::size(ObjectNames)) {
        Arc_LogInfoStr("AcGetAgent invalid %u.", id);
        return nullptr;
    }
    const String ending = id == ArcGroup.id ? session->userId() : id == ArcRoom.id ? String(name) : String();
    if (id == ArcGroup.id && ending.empty()) {
        Arc_LogErrStr("AcGetAgent no uid.");
        return nullptr;
    }

    Client::Client& client = *session->client();
    const Handle<ObjectAgent> agent =
        id == ArcUserEntry.id ? userEntryAgent(client) : client.createAgent(String(ObjectNames[id]) + ending);
    if (agent)
        Arc_LogInfoStr("AcGetAgent %u %p.", id, static_cast<void*>(agent.get()));
    else
        Arc_LogErrStr("AcGetAgent create %u.", id);
    return agent;
}

void Arc_AcPutAgent(uint32_t id, const Common::Agent& agent) {
    trace();
    Arc_LogInfoStr("AcPutAgent %u %p.", id, static_cast<void*>(agent.objectAgent().get()));
    const auto session = Module::findSession();
    if (!session)
        Arc_LogInfoStr("AcPutAgent no client.");
    else if (id >= std::size(ObjectNames))
        Arc_LogInfoStr("AcPuttAgent invalid %u.", id);
    else if (id != ArcUserEntry.id)
        session->client()->removeAgent(agent.objectAgent());
}
