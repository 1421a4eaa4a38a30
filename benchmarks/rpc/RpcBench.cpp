// Strings echoed by a second application on loopback: one call at a time, and many in flight. The processor time is
// that of both sides, and tells more than the rest on a busy machine.
// Over sudp the calls a second are set by the channel's pacing, which starts at 1 MB/s and rises only after many
// seconds.
#include "Common/Adapter.h"
#include "Common/Application.h"
#include "Common/Interface.h"
#include "Common/Sync.h"
#include "Common/Time.h"
#include "benchmarks/support/Report.h"

#include <atomic>
#include <ctime>
#include <stdexcept>

using namespace Common;

namespace {

#define ECHO_OPERATIONS(OP) OP(echo, (String text), (String answer))
COMMON_INTERFACE(Echo, Bench, ECHO_OPERATIONS);

constexpr double Seconds = 2;

struct Load {
    size_t size;
    int inFlight;
};

double cpuSeconds() {
    return double(std::clock()) / CLOCKS_PER_SEC;
}

struct Echo final : EchoServer {
    bool echo(const Handle<ServerCall>&, const String& text, String& answer) override {
        answer = text;
        return true;
    }
};

void check(bool good) {
    if (!good)
        throw std::runtime_error("a call failed: " + getLastReason().str());
}

double medianMicroseconds(const EchoAgent& agent, const String& text) {
    std::vector<double> samples;
    for (const bench::Stopwatch total; total.seconds() < Seconds;) {
        String answer;
        const bench::Stopwatch one;
        check(agent.echo(text, answer) && answer == text);
        samples.push_back(one.microseconds());
    }
    return bench::percentile(samples, 0.5);
}

/// Each answer starts the next call, until the time is up.
class Pipeline final : public AgentAsync {
public:
    Pipeline(const EchoAgent& agent, const String& text, int inFlight) : _agent(agent), _text(text), _open(inFlight) {}

    void measure(const std::string& name) {
        const double before = cpuSeconds();
        for (int i = _open; i > 0; --i)
            _agent.echo_begin(this, _text);
        _drained.wait();
        check(!_failed);
        bench::report(name + ".calls_per_s", double(_answers) / _stopwatch.seconds(), "1/s");
        bench::report(name + ".cpu_us", (cpuSeconds() - before) * 1e6 / double(_answers), "us");
    }

private:
    void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override {
        if (String answer; !EchoAgent::echo_end(result, reply, answer) || !(answer == _text))
            _failed = true;
        ++_answers;
        if (!_failed && _stopwatch.seconds() < Seconds)
            _agent.echo_begin(this, _text);
        else if (--_open == 0)
            _drained.set();
    }

    const EchoAgent _agent;
    const String _text;
    const bench::Stopwatch _stopwatch;
    std::atomic<long> _answers = 0;
    std::atomic<int> _open;
    std::atomic<bool> _failed = false;
    Event _drained;
};

double idlePercentOfACore() {
    Common::sleep(500);
    const double before = cpuSeconds();
    const bench::Stopwatch stopwatch;
    Common::sleep(int(Seconds * 1000));
    return 100.0 * (cpuSeconds() - before) / stopwatch.seconds();
}

void measure(const std::string& protocol, std::initializer_list<Load> loads) {
    const Handle<Application> server =
        Application::create("Server", {{"Server.Echo.Endpoints", protocol + " -h 127.0.0.1"}});
    const Handle<Application> client = Application::create("Client");
    const Handle<Adapter> adapter = server->createAdapter("Echo", true);
    check(server->activate() && client->activate() && adapter->addServer("echo", makeHandle<Echo>(), false) &&
          adapter->activate(0));
    const EchoAgent agent = client->createAgent(adapter->getObjectIdText("echo", ""), false);

    String answer;
    check(agent.echo("connect", answer));
    bench::report("rpc." + protocol + ".idle_cpu", idlePercentOfACore(), "%", bench::atMost(4));
    for (const auto [size, inFlight] : loads) {
        const std::string name = "rpc." + protocol + "." + std::to_string(size);
        const String text = std::string(size, 'x');
        bench::report(name + ".sync_us", medianMicroseconds(agent, text), "us");
        makeHandle<Pipeline>(agent, text, inFlight)->measure(name);
    }

    for (const Handle<Application>& application : {client, server}) {
        application->shutdown();
        while (!application->isShutdown())
            Common::sleep(10);
    }
}

} // namespace

int main() {
    measure("tcp", {{64, 256}, {4096, 256}, {256 * 1024, 16}});
    measure("sudp", {{64, 256}, {4096, 256}});
    return bench::exitCode();
}
