#include "peers/cloud/Cloud.h"

#include "Common/Time.h"
#include "peers/cloud/Gate.h"
#include "peers/cloud/media/MediaService.h"
#include "peers/cloud/rooms/RoomService.h"
#include "peers/cloud/services/Services.h"

#include <stdexcept>

using namespace Common;

namespace peers {
namespace {

Handle<Application> startApplication(const String& protocol) {
    const auto application = Application::create("Cloud", {{"global.DefaultEndpoints", protocol + " -h 127.0.0.1"}});
    if (!application || !application->activate())
        throw std::runtime_error("the cloud could not be started");
    return application;
}

} // namespace

Cloud::Cloud(const Options& options)
    : _application(startApplication(options.protocol)), _state(makeHandle<CloudState>(Domain)),
      _mischief(makeHandle<Mischief>()) {
    _state->knownUsers = options.knownUsers;
    _state->authorisesByCode = options.authorisesByCode;
    try {
        _application->addScheduler(_state);
        _application->addScheduler(_mischief);
        openRelay();
        openRouters(options.routers);
        openEntry(options.configs);
        _media = std::make_unique<MediaService>(_application);
        _rooms = makeHandle<RoomService>(_state, *_media);
        addObject("#VYXE", _rooms);
        addObject("#VYXI", _rooms);
    } catch (...) {
        shutDown();
        throw;
    }
}

Cloud::~Cloud() {
    shutDown();
}

void Cloud::shutDown() {
    if (_rooms)
        _rooms->shutDown();
    _media.reset();
    _application->shutdown();
    while (!_application->isShutdown())
        Common::sleep(10);
}

Handle<Gate> Cloud::openGate(const String& name) {
    const Handle<Adapter> adapter = _application->createAdapter(name, true);
    const auto gate = makeHandle<Gate>(adapter, _state, _mischief);
    adapter->setRequestReceiver(gate);
    if (!adapter->activate(0) || gate->idOf(name).empty())
        throw std::runtime_error("the cloud could not listen on loopback");
    return gate;
}

void Cloud::openRelay() {
    const Handle<Adapter> adapter = _application->createClientAdapter();
    adapter->setRequestReceiver(makeRelay(_state));
    adapter->activate(0);
    _state->setRelay(_application, adapter->getName());
}

void Cloud::openRouters(int count) {
    for (int index = 0; index < count; ++index) {
        const Handle<Gate> gate = _routers.emplace_back(openGate("Router" + String(index)));
        gate->add("AccessRouter", makeAccessRouter(_state, gate->idOf("AccessRouter")), Gate::Open);
    }
    addObject("#Session", makeClientSession(_state));
    addObject("#AccountEntry", makeAccountEntry(_state));
    addObject("#User", makeUser(_state));
    addObject("#Group", makeGroup(_state));
    addObject("#Message", makeMessage(_state));
}

void Cloud::openEntry(StrStrMap configs) {
    const Handle<Gate> gate = openGate("Entry");
    configs.insert({{"DomainId", DomainId}, {"AppId", AppId}, {"UserEntry", gate->idOf("#UserEntry")}});
    if (_state->authorisesByCode)
        configs["AuthMode"] = "rsaAuth";
    StrVec routers;
    for (const Handle<Gate>& router : _routers)
        routers.push_back(router->idOf("AccessRouter"));
    gate->add("AccessEntry", makeAccessEntry(AppKey, Domain, configs, routers), Gate::Open);
    gate->add("#UserEntry", makeUserEntry(_state), Gate::Open);
    _accessEntry = gate->idOf("AccessEntry");
}

String Cloud::serverAddress() const {
    const Common::Endpoint entry = ObjectId(_accessEntry).endpoints.front();
    return entry.protocol + ":" + entry.host + ":" + String(entry.port);
}

std::vector<Common::Endpoint> Cloud::addresses() const {
    StrVec ids = _media->objectIds();
    ids.push_back(_accessEntry);
    for (const Handle<Gate>& router : _routers)
        ids.push_back(router->idOf("AccessRouter"));
    std::vector<Common::Endpoint> addresses;
    for (const String& id : ids)
        addresses.push_back(ObjectId(id).endpoints.front());
    return addresses;
}

void Cloud::addObject(const String& name, const Handle<ObjectServer>& server) {
    for (const Handle<Gate>& router : _routers)
        router->add(name, server, Gate::LoggedIn);
}

String Cloud::createAccount(const String& userName, const String& password) {
    const std::lock_guard lock(_state->mutex);
    const CloudAccount* account = _state->createAccount({{UserName, userName}}, password);
    return account ? account->userId : String();
}

String Cloud::issueAuthCode(const String& account, const String& nonce, std::chrono::seconds validity) {
    const std::lock_guard lock(_state->mutex);
    CloudAccount* found = _state->findAccount(account);
    return found ? peers::issueAuthCode(*found, nonce, validity) : String();
}

StrStrMap Cloud::userProperties(const String& account) const {
    const std::lock_guard lock(_state->mutex);
    const CloudAccount* found = _state->findAccount(account);
    return found ? found->properties : StrStrMap();
}

bool Cloud::isOnline(const String& account) const {
    const std::lock_guard lock(_state->mutex);
    const CloudAccount* found = _state->findAccount(account);
    return found && std::any_of(found->sessions.begin(), found->sessions.end(), std::mem_fn(&CloudSession::isOnline));
}

StrStrMap Cloud::clientProperties(const String& account) const {
    const std::lock_guard lock(_state->mutex);
    const CloudSession* session = _state->newestSession(account);
    return session ? session->properties : StrStrMap();
}

Handle<ObjectAgent> Cloud::relayAgent(const String& account, const String& identity) const {
    const std::lock_guard lock(_state->mutex);
    const CloudAccount* found = _state->findAccount(account);
    return found ? _state->relayAgent(*found, identity) : nullptr;
}

Handle<ObjectAgent> Cloud::clientAgent(const String& account) const {
    const std::lock_guard lock(_state->mutex);
    const CloudSession* session = _state->newestSession(account);
    return session ? session->clientAgent() : nullptr;
}

long long Cloud::requestPosition(const String& account) const {
    const std::lock_guard lock(_state->mutex);
    const CloudSession* session = _state->newestSession(account);
    return session ? session->requestPosition() : 0;
}

void Cloud::pushMessage(const String& account, const String& name, const StrStrMap& params, const Stream& data) {
    const std::lock_guard lock(_state->mutex);
    if (const CloudAccount* found = _state->findAccount(account))
        _state->pushMessage(*found, name, params, data);
}

long long Cloud::storeMessage(const String& account, const String& name, const StrStrMap& params, const Stream& data) {
    const std::lock_guard lock(_state->mutex);
    CloudAccount* found = _state->findAccount(account);
    return found ? found->store({name, params, data}) : -1;
}

void Cloud::misbehave(const String& operation, CloudFault fault) {
    _mischief->add(operation, std::move(fault));
}

void Cloud::behave() {
    _mischief->clear();
}

int Cloud::release() {
    return _mischief->release();
}

int Cloud::calls(const String& operation) const {
    return _mischief->calls(operation);
}

void Cloud::stopRouter(int index) {
    _routers.at(std::size_t(index))->setStopped(true);
}

void Cloud::startRouter(int index) {
    _routers.at(std::size_t(index))->setStopped(false);
}

void Cloud::dropConnections() {
    for (const Handle<Gate>& router : _routers)
        router->dropConnections();
}

void Cloud::expireTokens() {
    const std::lock_guard lock(_state->mutex);
    _state->forEachSession([](CloudSession& session) { session.token.clear(); });
}

void Cloud::setCheckingAlive(bool checking) {
    const std::lock_guard lock(_state->mutex);
    _state->checkingAlive = checking;
}

} // namespace peers
