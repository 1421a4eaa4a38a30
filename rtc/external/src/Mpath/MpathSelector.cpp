#include "rtc/external/src/Mpath/MpathSelector.h"

#include "Common/Random.h"
#include "Common/Time.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

using namespace Common;

namespace Mpath {
namespace {

constexpr int P2pPath = 3;

constexpr int IndexSize = 1;
/// What passes a tunnel of 1280 bytes, beside the headers of IPv6 and UDP and our own.
constexpr int MaxWholeSize = 1280 - 40 - 8 - MpathHeader::Size - IndexSize;
/// What the layers below add to each packet.
constexpr int WireOverhead = 42;
constexpr int ReportCost = Report::Size + MpathHeader::Size + WireOverhead;

constexpr int MaxIntervalMs = 3000;
constexpr int IntervalStepMs = 300;

/// Keeps scores within what an int holds, whatever a server names.
constexpr double MaxFactor = 1e6;

} // namespace

MpathSelector::MpathSelector(Handle<MpathListener> listener, bool readSwap, bool writeSwap)
    : _swapsOnRead(readSwap), _swapsOnWrite(writeSwap && !readSwap), _listener(std::move(listener)),
      _evaluationTicks(getCurTicks()), _reportTicks(_evaluationTicks) {
    const unsigned firstSequence = getRand(0xFFFF);
    for (Path& path : _paths)
        path.nextSequence = firstSequence;
}

// Paths

bool MpathSelector::addPath(int path, const String& name) {
    const std::lock_guard lock(_mutex);
    if (_closed || !isPath(path))
        return false;
    _paths[path].channel.emplace().name = name;
    return true;
}

bool MpathSelector::removePath(int path) {
    const std::lock_guard lock(_mutex);
    if (_closed || !isPath(path))
        return false;
    _paths[path].channel.reset();
    _paths[path].sending = {};
    if (path == _choice.first() || path == _choice.second()) {
        _choice.clear();
        evaluate(getCurTicks());
    }
    return true;
}

void MpathSelector::setPathFactor(const std::array<double, PathCount>& factors) {
    const std::lock_guard lock(_mutex);
    for (int path = 0; path < PathCount; ++path)
        _paths[path].weight = std::isnan(factors[path]) ? 1 : std::clamp(factors[path], -MaxFactor, MaxFactor);
}

void MpathSelector::close() {
    Handle<MpathListener> releasedAfterUnlock;
    const std::lock_guard lock(_mutex);
    _closed = true;
    releasedAfterUnlock = std::move(_listener);
    _paths = {};
    _choice.clear();
}

// Sending

bool MpathSelector::send(unsigned char index, Stream data) {
    const int size = data.size();
    if (size < 1 || size > MaxDataSize)
        return false;
    const bool isSplit = size > MaxWholeSize;
    const int packets = isSplit ? 2 : 1;

    std::unique_lock lock(_mutex);
    const unsigned now = getCurTicks();
    const int path = choosePath(now);
    if (path == NoPath)
        return false;
    (path == P2pPath ? _p2pBytes : _serverBytes) += IndexSize + size;
    _paths[path].channel->bytesSent += IndexSize + size + packets * MpathHeader::Size;
    _intervalBytes.front() += IndexSize + size + packets * (MpathHeader::Size + WireOverhead);
    const MpathHeader first = nextHeader(isSplit ? PacketType::FirstHalf : PacketType::Whole, path, now);
    const MpathHeader second = isSplit ? nextHeader(PacketType::SecondHalf, path, now) : MpathHeader();
    const Handle<MpathListener> listener = _listener;
    lock.unlock();

    data.putHeadByte(index);
    if (isSplit) {
        listener->onSendPacket(first, data.slice(0, IndexSize + size / 2));
        listener->onSendPacket(second, data.slice(IndexSize + size / 2));
    } else {
        listener->onSendPacket(first, std::move(data));
    }
    return true;
}

MpathHeader MpathSelector::nextHeader(PacketType type, int path, unsigned now) {
    return {type, path, _paths[path].nextSequence++ & SequenceMask, now};
}

int MpathSelector::choosePath(unsigned now) {
    if (now - _evaluationTicks > unsigned(_intervalMs))
        evaluate(now);
    if (_choice.first() != NoPath)
        return _choice.draw();
    // Without reports, the most direct path is the best guess.
    int path = PathCount - 1;
    while (path != NoPath && !_paths[path].channel)
        --path;
    record(path, now);
    return path;
}

void MpathSelector::evaluate(unsigned now) {
    _evaluationTicks = now;
    PathChoice::Candidates candidates;
    for (int number = 0; number < PathCount; ++number) {
        Path& path = _paths[number];
        path.score = path.sending.valid ? scoreOfDelay(_baseDelay + path.sending.delayMs) * path.weight : 0;
        candidates[number] = {path.score, _muted[number]};
    }
    if (!_frozen && _choice.evaluate(candidates, _smooth, now))
        record(_choice.first(), now);
}

// Receiving

void MpathSelector::onRecv(const MpathHeader& header, Stream body) {
    std::unique_lock lock(_mutex);
    if (!isPath(header.path) || !_paths[header.path].channel)
        return;
    MpathChannel& channel = *_paths[header.path].channel;
    const unsigned now = getCurTicks();
    if (!channel.receiver.accept(header, body, now, _intervalMs))
        return;
    if (header.type == PacketType::Report) {
        if (const auto report = Report::decode(body))
            takeReport(*report, now);
        return;
    }
    channel.dataTicks = now;
    const Handle<MpathListener> listener = _listener;
    lock.unlock();

    const unsigned char index = body.bytes().front();
    body.cutHead(IndexSize);
    listener->onRecvPacket(header.path, index, body);
}

// Reports

void MpathSelector::sendReports() {
    std::unique_lock lock(_mutex);
    const unsigned now = getCurTicks();
    if (now - _reportTicks < unsigned(_intervalMs))
        return;
    _reportTicks = now;
    adaptInterval();
    const Stream body = makeReport(now).encode();
    std::vector<MpathHeader> headers;
    for (int path = 0; path < PathCount; ++path) {
        if (auto& channel = _paths[path].channel) {
            channel->bytesSent += MpathHeader::Size + IndexSize + Report::Size;
            headers.push_back(nextHeader(PacketType::Report, path, now));
        }
    }
    const Handle<MpathListener> listener = _listener;
    lock.unlock();

    for (const MpathHeader& header : headers)
        listener->onSendPacket(header, body);
}

/// Aims at reports that make four to five percent of the traffic.
void MpathSelector::adaptInterval() {
    const long long average = std::accumulate(_intervalBytes.begin(), _intervalBytes.end(), 0LL) / 4;
    std::shift_right(_intervalBytes.begin(), _intervalBytes.end(), 1);
    _intervalBytes.front() = 0;

    const auto cost = ReportCost * std::count_if(_paths.begin(), _paths.end(),
                                                 [](const Path& path) { return path.channel.has_value(); });
    if (average < 20 * cost)
        _intervalMs = std::min(_intervalMs + IntervalStepMs, MaxIntervalMs);
    else if (average > 25 * cost)
        _intervalMs = std::max(_intervalMs - IntervalStepMs, MinIntervalMs);
}

Report MpathSelector::makeReport(unsigned now) {
    Report report;
    for (int number = 0; number < PathCount; ++number) {
        Path& path = _paths[number];
        PathReport& entry = report.paths[number];
        if (path.channel)
            entry = path.channel->receiver.measure(now, _intervalMs);
        if (entry.valid)
            entry.sendDelay = std::int16_t(path.sendDelay(_baseDelay));
        path.receiving.valid = entry.valid;
        path.receiving.loss = entry.loss;
    }
    if (_swapsOnWrite)
        report.swapCrossingPaths();
    return report;
}

bool MpathSelector::isUnheard(int path) {
    const std::lock_guard lock(_mutex);
    return isPath(path) && _paths[path].channel && _paths[path].hasBeenHeard && !_paths[path].sending.valid;
}

void MpathSelector::takeReport(Report report, unsigned now) {
    if (_swapsOnRead)
        report.swapCrossingPaths();

    // The quickest path makes our clock seem the latest.
    std::optional<std::uint16_t> newest;
    for (int number = 0; number < PathCount; ++number) {
        PathReport& entry = report.paths[number];
        if (!entry.valid || !_paths[number].channel)
            entry = {};
        else if (!newest || std::int16_t(entry.clock - *newest) > 0)
            newest = entry.clock;
    }
    if (newest) {
        const double roundTrip = std::max<int>(std::int16_t(now - *newest), 0);
        _baseDelay = std::min(roundTrip, 0.9 * _baseDelay + 0.1 * roundTrip);
    }
    for (int number = 0; number < PathCount; ++number) {
        const PathReport& entry = report.paths[number];
        Path& path = _paths[number];
        if (entry.valid)
            path.hasBeenHeard = true;
        path.sending = entry.valid
                           ? PathQuality{true, std::int16_t(*newest - entry.clock + entry.relativeDelay), entry.loss}
                           : PathQuality();
        path.receiving.delayMs = entry.sendDelay;
    }
}

} // namespace Mpath
