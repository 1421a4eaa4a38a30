#include "rtc/src/client/rtmp/RtmpSender.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/rtmp/RtmpConnection.h"
#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Threads.h"

#include <atomic>
#include <condition_variable>
#include <csignal>
#include <deque>
#include <optional>
#include <thread>

namespace vyx {
namespace {

constexpr size_t MaxBacklog = 4 << 20;

/// The path of a push address holds the stream's key, and its first part may hold a password.
std::string serverOf(std::string_view url) {
    const size_t scheme = url.find("://");
    if (scheme == url.npos)
        return "***";
    const std::string_view rest = url.substr(scheme + 3), authority = rest.substr(0, rest.find_first_of("/? "));
    return std::string(url.substr(0, scheme + 3)).append(authority.substr(authority.rfind('@') + 1)) + "/***";
}

} // namespace

/// What the sender shares with its thread, which may outlive it.
class RtmpSender::Outbox {
public:
    State state() const { return _state; }

    void add(FlvMessage message) {
        const std::lock_guard lock(_mutex);
        _backlog += message.body.size();
        _messages.push_back(std::move(message));
        if (_backlog > MaxBacklog)
            _state = State::Lost;
        _changed.notify_one();
    }

    void lose() { _state = State::Lost; }

    void close() {
        const std::lock_guard lock(_mutex);
        _closed = true;
        _changed.notify_one();
    }

    bool isClosed() {
        const std::lock_guard lock(_mutex);
        return _closed;
    }

    void run(const std::string& url) {
        sigset_t brokenPipe;
        sigemptyset(&brokenPipe);
        sigaddset(&brokenPipe, SIGPIPE);
        pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);
        pthread_setname_np(pthread_self(), "rtmp");

        const rtc::Stopwatch watch;
        RtmpConnection connection(url);
        const bool connected = connection.connect([this] { return !isClosed(); });
        log(connected ? LogInfo : LogWarning, "RtmpSender Connected %s, uri=%s, useTime=%ums",
            connected ? "succeed" : "failed", serverOf(url).c_str(), static_cast<unsigned>(watch.elapsed()));
        State connecting = State::Connecting;
        if (!_state.compare_exchange_strong(connecting, connected ? State::Connected : State::Failed) || !connected)
            return;
        for (auto message = take(); message && connection.send(*message);)
            message = take();
        _state = State::Lost;
    }

private:
    std::optional<FlvMessage> take() {
        std::unique_lock lock(_mutex);
        _changed.wait(lock, [this] { return _closed || !_messages.empty(); });
        if (_messages.empty() || _state == State::Lost)
            return std::nullopt;
        FlvMessage message = std::move(_messages.front());
        _messages.pop_front();
        _backlog -= message.body.size();
        return message;
    }

    std::atomic<State> _state = State::Connecting;
    std::mutex _mutex;
    std::condition_variable _changed;
    std::deque<FlvMessage> _messages;
    size_t _backlog = 0;
    bool _closed = false;
};

RtmpSender::RtmpSender(const std::string& url, const PushMetadata& metadata)
    : _outbox(std::make_shared<Outbox>()), _packer([this](FlvMessage message) { _outbox->add(std::move(message)); }) {
    _packer.addMetadata(metadata);
    // Detached, because a look-up or a connect can't be broken off, and the room must not wait for either.
    const bool isRunning = rtc::unlessOutOfThreads([&] {
        std::thread([outbox = _outbox, url] { rtc::guarded("rtmp", [&] { outbox->run(url); }); }).detach();
        return true;
    });
    if (!isRunning) {
        log(LogWarning, "RtmpSender has no thread");
        _outbox->lose();
    }
}

RtmpSender::~RtmpSender() {
    _outbox->close();
}

RtmpSender::State RtmpSender::state() const {
    return _outbox->state();
}

bool RtmpSender::isUsable() const {
    const State now = state();
    return now == State::Connecting || now == State::Connected;
}

bool RtmpSender::SendH264Data(rtc::ByteSpan unit, uint32_t timestampMs, bool endOfFrame) {
    const std::lock_guard lock(_packerMutex);
    return isUsable() && _packer.addH264(unit, timestampMs, endOfFrame);
}

bool RtmpSender::SendAACData(rtc::ByteSpan frame, uint32_t timestampMs) {
    const std::lock_guard lock(_packerMutex);
    return isUsable() && _packer.addAac(frame, timestampMs);
}

} // namespace vyx
