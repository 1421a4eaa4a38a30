// Strings echoed by a second application on loopback: one call at a time, and 256 in flight.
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
constexpr int InFlight = 256;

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
    Pipeline(const EchoAgent& agent, const String& text) : _agent(agent), _text(text) {}

    double callsPerSecond() {
        for (int i = 0; i < InFlight; ++i)
            _agent.echo_begin(this, _text);
        _drained.wait();
        check(!_failed);
        return double(_answers) / _stopwatch.seconds();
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
    std::atomic<int> _open = InFlight;
    std::atomic<bool> _failed = false;
    Event _drained;
};

double idlePercentOfACore() {
    Common::sleep(500);
    const std::clock_t before = std::clock();
    const bench::Stopwatch stopwatch;
    Common::sleep(int(Seconds * 1000));
    return 100.0 * double(std::clock() - before) / CLOCKS_PER_SEC / stopwatch.seconds();
}

void measure(const std::string& protocol) {
    const Handle<Application> server =
        Application::create("Server", {{"Server.Echo.Endpoints", protocol + " -h 127.0.0.1"}});
    const Handle<Application> client = Application::create("Client");
    const Handle<Adapter> adapter = server->createAdapter("Echo", true);
    check(server->activate() && client->activate() && adapter->addServer("echo", makeHandle<Echo>(), false) &&
          adapter->activate(0));
    const EchoAgent agent = client->createAgent(adapter->getObjectIdText("echo", ""), false);

    String answer;
    check(agent.echo("connect", answer));
    bench::report("rpc." + protocol + ".idle_cpu", idlePercentOfACore(), "%");
    for (const size_t size : {64, 4096}) {
        const std::string name = "rpc." + protocol + "." + std::to_string(size);
        const String text = std::string(size, 'x');
        bench::report(name + ".sync_us", medianMicroseconds(agent, text), "us");
        bench::report(name + ".calls_per_s", makeHandle<Pipeline>(agent, text)->callsPerSecond(), "1/s");
    }

    for (const Handle<Application>& application : {client, server}) {
        application->shutdown();
        while (!application->isShutdown())
            Common::sleep(10);
    }
}

} // namespace

int main() {
    measure("tcp");
    measure("sudp");
}
