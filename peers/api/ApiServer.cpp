#include "peers/api/ApiServer.h"

#include "peers/api/HttpListener.h"
#include "peers/api/Service.h"
#include "peers/api/sample/Fill.h"
#include "peers/api/store/Lifecycle.h"

#include <condition_variable>
#include <map>
#include <mutex>

namespace peers {
namespace {

const QString AllPaths = "*";

} // namespace

struct ApiServer::Parts {
    explicit Parts(Options given)
        : options(std::move(given)), listener(options.port), service(listener.baseUrl(), options.manner) {
        listener.start([this](const Request& request) { return serve(request); });
    }

    ~Parts() {
        {
            const std::lock_guard lock(mutex);
            stopping = true;
        }
        released.notify_all();
        listener.stop();
    }

    HttpListener::Outcome serve(const Request& request) {
        std::unique_lock lock(mutex);
        requests.push_back(request);
        const Fault fault = takeFault(request.path);
        const Reply reply = fault.reply ? *fault.reply : service.answer(request);
        const auto outbox = std::exchange(service.store().outbox, {});
        const auto mayGo = [this, arrival = releases] { return stopping || releases != arrival; };
        lock.unlock();

        if (options.onSms)
            for (const Sms& sms : outbox)
                options.onSms(sms.telephone, sms.code);

        lock.lock();
        if (fault.holds)
            released.wait(lock, mayGo);
        else if (fault.wait.count() > 0)
            released.wait_for(lock, fault.wait, mayGo);
        return {reply, service.now(), fault.cuts || stopping};
    }

    Fault takeFault(const QString& path) {
        const auto found = faults.find(faults.contains(path) ? path : AllPaths);
        if (found == faults.end())
            return {};
        const Fault fault = found->second;
        if (!fault.lasts)
            faults.erase(found);
        return fault;
    }

    const Options options;
    HttpListener listener;

    std::mutex mutex; // Guards all that follows.
    Service service;
    std::vector<Request> requests;
    std::map<QString, Fault> faults;
    std::condition_variable released;
    int releases = 0;
    bool stopping = false;
};

ApiServer::ApiServer() : ApiServer(Options{}) {}

ApiServer::ApiServer(Options options) : _parts(std::make_unique<Parts>(std::move(options))) {}

ApiServer::~ApiServer() = default;

QUrl ApiServer::baseUrl() const {
    return QUrl(_parts->listener.baseUrl());
}

QUrl ApiServer::socialUrl() const {
    return baseUrl().resolved(QUrl(SocialStandIn::Root));
}

QString ApiServer::lastSmsCode(const QString& telephone) const {
    const std::lock_guard lock(_parts->mutex);
    return _parts->service.store().codes.value(telephone).code;
}

QString ApiServer::issueToken(const sample::Account& account) {
    const std::lock_guard lock(_parts->mutex);
    return _parts->service.store().users.at(toId(account.id)).issueToken();
}

void ApiServer::addMeetingsDueNow() {
    const std::lock_guard lock(_parts->mutex);
    sample::addMeetingsDueNow(_parts->service.store());
}

QStringList ApiServer::addFullMeeting() {
    const std::lock_guard lock(_parts->mutex);
    return sample::addFullMeeting(_parts->service.store());
}

QStringList ApiServer::realTimePasswords(const QString& userId) const {
    const std::lock_guard lock(_parts->mutex);
    const User* user = _parts->service.store().users.find(toId(userId));
    QStringList passwords = user ? QStringList{user->realTimePassword, user->password} : QStringList();
    passwords.removeAll(QString());
    return passwords;
}

void ApiServer::expireLogins() {
    const std::lock_guard lock(_parts->mutex);
    for (User* user : _parts->service.store().users.all())
        user->tokens.clear();
}

bool ApiServer::confirmPayment(const QString& prepayId) {
    const std::lock_guard lock(_parts->mutex);
    return settle(_parts->service.store(), prepayId);
}

void ApiServer::advance(std::chrono::seconds time) {
    const std::lock_guard lock(_parts->mutex);
    _parts->service.advance(time);
}

void ApiServer::misbehave(const QString& path, const Fault& fault) {
    const std::lock_guard lock(_parts->mutex);
    _parts->faults.insert_or_assign(path, fault);
}

void ApiServer::misbehave(const Fault& fault) {
    misbehave(AllPaths, fault);
}

void ApiServer::release() {
    const std::lock_guard lock(_parts->mutex);
    std::erase_if(_parts->faults, [](const auto& entry) { return entry.second.holds; });
    ++_parts->releases;
    _parts->released.notify_all();
}

void ApiServer::behave() {
    {
        const std::lock_guard lock(_parts->mutex);
        _parts->faults.clear();
    }
    release();
}

std::vector<Request> ApiServer::requests() const {
    const std::lock_guard lock(_parts->mutex);
    return _parts->requests;
}

std::vector<Request> ApiServer::requests(const QString& path) const {
    auto found = requests();
    std::erase_if(found, [&](const Request& request) { return request.path != path; });
    return found;
}

void ApiServer::clearRequests() {
    const std::lock_guard lock(_parts->mutex);
    _parts->requests.clear();
}

} // namespace peers
