#pragma once

#include "app/base/MainQueue.h"
#include "rtc/src/util/JsonFramer.h"

#include <QJsonObject>

#include <optional>
#include <vector>

namespace mirovo {

/// Reads the messages in the room socket's stream, and keeps a flood of them, which anybody may send there, from taking
/// more than a share of the main thread. It has no socket, timer or clock: its owner feeds it what has arrived, and the
/// time.
class FloodControl {
public:
    using Duration = MainQueue::Duration;

    /// In bytes, some 150 messages. The owner reads at most so much at once; the main loop does everything else between
    /// two pieces.
    static constexpr qsizetype PieceSize = 32 << 10;

    struct Batch {
        /// In order; in a flood without those that a later one replaces.
        std::vector<QJsonObject> messages;
        /// For how long nothing is to be read after them.
        Duration rest;
    };

    /// The messages that this piece completes.
    Batch feed(const QByteArray& piece, Duration now);
    /// An object was too long, and nothing is read any more.
    bool hasOverflowed() const { return _framer.hasOverflowed(); }
    /// For how long there has always been more to read.
    Duration lag(Duration now) const { return _lagsSince ? now - *_lagsSince : Duration(0); }
    /// The connection is lost. A flood may go on over the next.
    void endStream();

private:
    std::vector<QJsonObject> messagesIn(const QByteArray& piece);
    /// Whether that many more messages are part of a flood.
    bool isFloodWith(qsizetype count, Duration now);

    rtc::JsonFramer _framer;
    Duration _secondBegan{};
    qsizetype _recentCount = 0; ///< in this second
    bool _wasFlood = false;     ///< in the second before
    /// Since then each piece was a full one.
    std::optional<Duration> _lagsSince;
};

} // namespace mirovo
