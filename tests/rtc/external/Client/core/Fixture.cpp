#include "tests/rtc/external/Client/core/Fixture.h"

namespace Client::test {

void Journal::add(const String& line) {
    const std::lock_guard lock(_mutex);
    _lines.push_back(line.str());
}

std::vector<std::string> Journal::lines(std::string_view prefix) const {
    std::vector<std::string> found;
    const std::lock_guard lock(_mutex);
    std::copy_if(_lines.begin(), _lines.end(), std::back_inserter(found),
                 [&](const std::string& line) { return line.starts_with(prefix); });
    return found;
}

bool Journal::gets(std::string_view prefix, int times) const {
    return eventually([&] { return count(prefix) >= times; });
}

void Witness::onStatusChanged(int status, int reason) {
    add("status " + String(status) + ":" + String(reason));
}

void Witness::onGetConfigsResult(bool ok, int result) {
    add((ok ? "provisioned " : "unprovisioned ") + String(result));
}

bool Witness::onVoipSocketOpened(int socket) {
    add("socket opened " + String(socket));
    return true;
}

void Witness::onVoipSocketClosed(int socket) {
    add("socket closed " + String(socket));
}

bool Witness::onNotification_begin(long long, const StrStrMap& params) {
    const String& command = params.at("Notify.Command");
    add("notification " + command);
    return command != "Invite";
}

void Witness::onOnlineMessage(const String& name, const StrStrMap&, const Stream& data) {
    add("online " + name + "=" + data.toString());
}

void Witness::onOfflineMessage(const String& name, const StrStrMap&, const Stream& data) {
    add("offline " + name + "=" + data.toString());
}

Device::Device(const Cloud& cloud, const String& appKey, const Handle<Witness>& witness,
               const Handle<Application>& shared)
    : heard(witness), client(Client::create(cloud.accessEntry(), appKey, witness, shared)) {}

std::string Device::state() const {
    int reason = -1;
    const int status = client->getStatus(reason);
    return std::to_string(status) + ":" + std::to_string(reason);
}

bool Device::reaches(std::string_view wanted) const {
    return eventually([&] { return state() == wanted; });
}

ClientTest::ClientTest(int routers)
    : cloud({.routers = routers, .protocol = "tcp", .configs = {{"AuthMode", "plain"}}}),
      annsId(cloud.createAccount("ann", "secret")) {
    cloud.setCheckingAlive(false);
    setLogSink([log = log](bool, const String& text) { log->add(text); });
}

void ClientTest::signIn(const Device& device, const String& password) const {
    device->startConnect("ann", "<UnifiedSession>", password);
}

void ClientTest::connect(const Device& device) const {
    const int reads = log->count("readOfflineMessages successed");
    signIn(device);
    ASSERT_TRUE(log->gets("readOfflineMessages successed", reads + 1));
    device.tick();
    ASSERT_EQ(device.state(), Connected);
}

void ClientTest::pass(const Device& device, std::chrono::milliseconds span) {
    device.state(); // waits for the lock, behind a reply that has been logged and is still being dealt with
    clock.advance(span);
    device.tick();
}

void ClientTest::expectAfter(const Device& device, std::chrono::milliseconds span, std::string_view step) {
    const int before = log->count(step);
    pass(device, span - 1ms);
    EXPECT_EQ(log->count(step), before) << step << " came before " << span.count() << " ms";
    pass(device, 1ms);
    // Its answer may already have led to more, such as a new login's first read.
    EXPECT_GT(log->count(step), before) << step << " did not come after " << span.count() << " ms";
}

bool ClientTest::runUntil(const Device& device, std::string_view state) {
    return eventually([&] { return device.state() == state; }, [&] { clock.advance(100ms); });
}

CloudFault ClientTest::unreachable() {
    return CloudFault::answer([](const Call& call) {
        const Handle<OputStream> failure = OputStream::create();
        failure->write("");
        failure->write("agent-error:timeout");
        call->cmdResult(resultCode(OutcomeException), failure);
    });
}

} // namespace Client::test
