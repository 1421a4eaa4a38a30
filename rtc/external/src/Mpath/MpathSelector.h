#pragma once

#include "Common/Handle.h"
#include "rtc/external/src/Mpath/StatusRecord.h"

#include <atomic>
#include <mutex>

namespace Mpath {

/// A selector's owner. It is called with no lock held, on the thread that called the selector.
class MpathListener : public virtual Common::Shared {
public:
    /// Put the header in front, and send it on the header's path.
    virtual void onSendPacket(const MpathHeader& header, Common::Stream body) = 0;
    virtual void onRecvPacket(int path, unsigned char index, const Common::Stream& data) = 0;
};

/// Sends each datagram over the best of up to four paths to one peer, whose own selector reports their delay and loss.
/// Made by an MpathDriver. Any thread may use it. It holds its listener until it is closed.
class MpathSelector final : public virtual Common::Shared {
public:
    /// The largest datagram; one above 1227 bytes travels in two halves.
    static constexpr int MaxDataSize = 2918;

    /// What one client sends on path 1 reaches the other on path 2 and vice versa, so one side swaps their reports. A
    /// client sets both and swaps when it reads; a server that is the other end sets only `writeSwap`, to cancel that
    /// out.
    MpathSelector(Common::Handle<MpathListener> listener, bool readSwap, bool writeSwap);

    /// An existing path starts its counts afresh. Both are false for a number outside 0 to 3, and once closed.
    bool addPath(int path, const Common::String& name);
    bool removePath(int path);
    /// Each path's score is multiplied by its factor.
    void setPathFactor(const std::array<double, PathCount>& factors);
    void close();
    bool isClosed() const { return _closed; }

    /// False when there is no path, and for data that is empty or too large.
    bool send(unsigned char index, Common::Stream data);
    void onRecv(const MpathHeader& header, Common::Stream body);
    /// Reports to the peer on every path, when that is due.
    void sendReports();

    /// "Mpath." + "SmoothSwitch", "FreezeSwitch" or "Path0.Mute" to "Path3.Mute", on for "1" and "true". Gives the
    /// new state.
    bool setConfig(const Common::String& name, const Common::String& value);
    /// Those, and the bytes sent: "Mpath.P2pBytes" on path 3, "Mpath.ServerBytes" on the others.
    bool getConfig(const Common::String& name, Common::String& value);
    /// "Mpath." + "FirstPath", "SecondPath", "FirstPathPercent", "RecordedStatus", or "Path0." to "Path3." + "Score"
    /// or "Send"/"Recv" + "Delay", "Lossrate" or "Bytes". False for a path that is not there.
    bool getStatistic(const Common::String& name, Common::String& value);
    Common::String getStatusText();
    /// The peer still reports, but that nothing arrives on this path any more.
    bool isUnheard(int path);

private:
    static constexpr int MinIntervalMs = 1000;

    static bool isPath(int path) { return path >= 0 && path < PathCount; }
    int choosePath(unsigned now);
    void evaluate(unsigned now);
    void record(int path, unsigned now) { _record.note(path, _paths, _baseDelay, now); }
    MpathHeader nextHeader(PacketType type, int path, unsigned now);

    void adaptInterval();
    Report makeReport(unsigned now);
    void takeReport(Report report, unsigned now);

    bool* flagNamed(std::string_view name);
    std::optional<long long> figureNamed(std::string_view name) const;
    std::optional<long long> pathFigureNamed(const Path& path, std::string_view name) const;

    const bool _swapsOnRead;
    const bool _swapsOnWrite;
    std::atomic<bool> _closed = false;

    std::mutex _mutex; // guards the rest; the time is read under it, so that it never runs backwards
    Common::Handle<MpathListener> _listener;
    Paths _paths;
    double _baseDelay = 0; // the round trip of the quickest packets, smoothed

    PathChoice _choice;
    bool _smooth = false;
    bool _frozen = false;
    std::array<bool, PathCount> _muted{};
    unsigned _evaluationTicks;

    int _intervalMs = MinIntervalMs;
    unsigned _reportTicks;
    std::array<long long, 4> _intervalBytes{}; // sent in this interval and the three before

    long long _p2pBytes = 0;
    long long _serverBytes = 0;
    StatusRecord _record;
};

} // namespace Mpath
