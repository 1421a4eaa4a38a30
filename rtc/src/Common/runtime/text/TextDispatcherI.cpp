#include "rtc/src/Common/runtime/text/TextDispatcherI.h"

#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/text/DispatcherManagerI.h"
#include "rtc/src/Common/runtime/text/TextObjectAgentI.h"
#include "rtc/src/Common/transport/AppContext.h"

namespace Common {
namespace {

// In XML the members of a message stand side by side, and a parser takes only what has one element around it.
Handle<IputStream> openText(int form, const String& text) {
    if (form != StreamXml)
        return IputStream::create(form, text);
    Handle<IputStream> stream = IputStream::create(form, "<message>" + text + "</message>");
    stream->readStart("message");
    return stream;
}

} // namespace

TextDispatcherI::TextDispatcherI(const Handle<DispatcherManagerI>& manager, const String& name, int form,
                                 const Handle<TextSender>& sender)
    : _manager(manager), _name(name), _form(form), _sender(sender) {}

AgentManagerI& TextDispatcherI::agents() const {
    return _manager->agents();
}

void TextDispatcherI::open() {
    updateStatistics();
    _serverName = agents().context().config.text(_name + ".ServerName");
    if (!_serverName.empty())
        startProxyServer();
}

void TextDispatcherI::startProxyServer() {
    const String configured = agents().context().config.text(_name + ".AdapterName");
    const String adapterName = configured.empty() ? _name : configured;
    const Handle<Adapter> adapter = agents().adapters().createAdapter(adapterName, false);
    if (!adapter)
        return log(LogError, "Common", "TextDispatcher create adapter failed:" + adapterName);

    _proxyAdapter = adapter;
    adapter->addServer(_serverName, this, true);
    adapter->setRequestReceiver(this);
    if (adapter->activate(0))
        log(LogInfo, "Common", "TextDispatcher start proxyServer:" + _serverName);
    else
        log(LogError, "Common", "TextDispatcher activate adapter failed:" + adapterName);
}

void TextDispatcherI::close() {
    std::unique_lock lock(_mutex);
    const Handle<TextSender> sender = std::move(_sender);
    const auto proxies = std::exchange(_proxies, {});
    lock.unlock();
    if (!sender)
        return;

    terminateCalls();
    if (const Handle<Adapter> adapter = std::move(_proxyAdapter)) {
        adapter->deactivate();
        // The application keeps the adapter, which must not stand in the way of a later one of its name.
        adapter->setLocalCall(false);
        adapter->removeServer(_serverName);
        adapter->setRequestReceiver(nullptr);
    }
    _checker = nullptr;
    _manager->remove(_name);
}

bool TextDispatcherI::addProxy(const Handle<TextProxy>& proxy) {
    const String name = proxy->getName();
    if (std::lock_guard lock(_mutex); !_sender || _proxies.try_emplace(name, proxy).second)
        return bool(_sender);
    log(LogError, "Common", "TextDispatcherI::addProxy already exist:" + name);
    return false;
}

bool TextDispatcherI::setChecker(const Handle<TextChecker>& checker) {
    _checker = checker;
    return true;
}

Handle<ObjectAgent> TextDispatcherI::createAgent(const String& objectId) {
    return makeHandle<TextObjectAgentI>(this, objectId, _requestTimeout);
}

bool TextDispatcherI::decodeText(const String& text, long long& tid, bool& isRequest, Handle<IputStream>& stream) {
    try {
        stream = openText(_form, text);
        if (!stream->read("tid", tid))
            return false;
        String command;
        isRequest = stream->read("cmd", command);
        return true;
    } catch (const Exception&) {
        return false;
    }
}

TextDispatcherI::Route TextDispatcherI::route(const String& command, const char* noProxy) {
    const int dot = command.find('.');
    if (dot < 0)
        throw Exception(InvalidCommand);
    std::lock_guard lock(_mutex);
    const auto proxy = _proxies.find(command.substr(dot + 1));
    if (proxy == _proxies.end())
        throw Exception(_sender ? noProxy : Terminated);
    return {command.substr(0, dot), proxy->second};
}

void TextDispatcherI::updateStatistics() {
    AppContext& context = agents().context();
    _requestTimeout = context.config.number(_name + ".RequestTimeout", 180, 6, 3600) * 1000;
    context.statistics.set(_name + ".RequestTimeout", _requestTimeout);

    const auto publish = [&](const String& prefix, const Counters& counters, long long waiting) {
        context.statistics.set(prefix + "AvgCalls", counters.rate.getRate().perSecond);
        context.statistics.set(prefix + "SuccessCalls", counters.success);
        context.statistics.set(prefix + "FailedCalls", counters.failed);
        context.statistics.set(prefix + "WaitCalls", waiting);
    };
    std::lock_guard lock(_mutex);
    publish(_name + ".TextOut", _out, _calls.size());
    publish(_name + ".TextIn", _in, _inWaiting);
}

} // namespace Common
