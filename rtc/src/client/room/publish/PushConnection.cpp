#include "rtc/src/client/room/publish/PushConnection.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/utils/rtmp/RtmpSender.h"

#include <condition_variable>
#include <deque>
#include <thread>

namespace vyx {
namespace {

/// About a quarter of a minute of the largest picture.
constexpr size_t MaxQueuedBytes = 4 << 20;
constexpr uint8_t SequenceParameterSet = 7;

/// The last part of the path is the stream's key.
std::string withoutKey(const std::string& url) {
    return url.substr(0, url.rfind('/') + 1) + "***";
}

} // namespace

/// What the connection and its thread share; the thread may hold it longer.
class PushConnection::Worker {
public:
    struct Unit {
        rtc::Bytes data;
        uint32_t timeMs = 0;
        bool isVideo = false;
        bool endsFrame = false;
    };

    void run(const std::string& url, const DeliverLayersProfile& picture) {
        RtmpSender sender;
        if (!connect(sender, url, picture)) {
            change(State::Connecting, State::Refused);
            return;
        }
        change(State::Connecting, State::Connected);
        while (const std::optional<Unit> unit = next()) {
            if (unit->isVideo ? sender.SendH264Data(unit->data, unit->timeMs, unit->endsFrame)
                              : sender.SendAACData(unit->data, unit->timeMs))
                continue;
            log(LogWarning, "_sendRtmpData, send data to CND failed");
            end();
        }
    }

    State state() const {
        const std::lock_guard lock(_mutex);
        return _state;
    }

    void add(Unit unit) {
        const std::lock_guard lock(_mutex);
        if (_state != State::Connected || unit.data.empty())
            return;
        _hasKeyFrame |= unit.isVideo && (unit.data.front() & 0x1F) == SequenceParameterSet;
        if (unit.isVideo && !_hasKeyFrame)
            return;
        _queuedBytes += unit.data.size();
        _queue.push_back(std::move(unit));
        if (_queuedBytes > MaxQueuedBytes)
            _state = State::Lost;
        _changed.notify_one();
    }

    void end() {
        const std::lock_guard lock(_mutex);
        _state = State::Lost;
        _changed.notify_one();
    }

private:
    static bool connect(RtmpSender& sender, const std::string& url, const DeliverLayersProfile& picture) {
        const rtc::Stopwatch watch;
        const bool connected = sender.Connect(url);
        log(connected ? LogInfo : LogWarning, "RtmpSender Connected %s, uri=%s, useTime=%ums",
            connected ? "succeed" : "failed", withoutKey(url).c_str(), unsigned(watch.elapsed()));
        return connected && sender.SendMetaData({picture.width, picture.height, picture.kbps, SampleRate, 16, 1,
                                                 AudioKbps, picture.frameRate});
    }

    void change(State from, State to) {
        const std::lock_guard lock(_mutex);
        if (_state == from)
            _state = to;
    }

    /// Nothing once the connection has ended.
    std::optional<Unit> next() {
        std::unique_lock lock(_mutex);
        _changed.wait(lock, [this] { return _state != State::Connected || !_queue.empty(); });
        if (_state != State::Connected)
            return std::nullopt;
        Unit unit = std::move(_queue.front());
        _queue.pop_front();
        _queuedBytes -= unit.data.size();
        return unit;
    }

    mutable std::mutex _mutex;
    std::condition_variable _changed;
    State _state = State::Connecting;
    bool _hasKeyFrame = false;
    std::deque<Unit> _queue;
    size_t _queuedBytes = 0;
};

PushConnection::PushConnection(const std::string& url, const DeliverLayersProfile& picture)
    : _worker(std::make_shared<Worker>()) {
    std::thread(&Worker::run, _worker, url, picture).detach();
}

PushConnection::~PushConnection() {
    _worker->end();
}

PushConnection::State PushConnection::state() const {
    return _worker->state();
}

void PushConnection::sendAudio(rtc::ByteSpan adtsFrame, uint32_t timeMs) {
    _worker->add({{adtsFrame.begin(), adtsFrame.end()}, timeMs});
}

void PushConnection::sendVideo(rtc::ByteSpan nalUnit, uint32_t timeMs, bool endsFrame) {
    _worker->add({{nalUnit.begin(), nalUnit.end()}, timeMs, true, endsFrame});
}

} // namespace vyx
