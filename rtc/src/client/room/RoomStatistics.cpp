#include "rtc/src/client/room/RoomStatistics.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Text.h"

namespace vyx {
namespace {

using Statistics = MediaStreams::Statistics;

constexpr size_t TooLarge = 4096;
constexpr const char* NotAvailable = "N/A";

std::string levelsText(Subscription levels) {
    return rtc::formatText("S%dT%d", levels.spatial, levels.temporal);
}

std::string subscribeRow(Subscription levels) {
    return "  Subscribe:      " + (levels.isActive() ? levelsText(levels) : NotAvailable) + "\r\n";
}

} // namespace

/// A text that ends where a component has no statistics to give.
class RoomStatistics::Text {
public:
    Text& operator<<(const std::optional<std::string>& part) {
        _ended |= !part;
        if (!_ended)
            _text += *part;
        return *this;
    }

    std::string orIfTooLarge(const char* substitute) const { return _text.size() < TooLarge ? _text : substitute; }

private:
    std::string _text;
    bool _ended = false;
};

std::string RoomStatistics::linkRows(const LinkStatistics& link, bool compact) const {
    std::string rows;
    const auto row = [&](const char* label, int64_t value, std::optional<int64_t> second = {}) {
        rows += rtc::formatText("  %-*s", compact ? 15 : 16, label) + std::to_string(value) +
                (second ? "/" + std::to_string(*second) : "") + "\r\n";
    };
    const auto lossRows = [&](const rtc::qod::ReportBlock& block) {
        row("Jitter:", block.jitterMs);
        row("Lost:", block.cumulativeLost);
        row("Lost Ratio:", block.fractionLost * 100 / 255);
    };

    rows += "Send Statistic:\r\n";
    row("Packets:", link.packetsSent);
    row("RTT:", link.sent.rtt.last);
    lossRows(link.sent.block);
    row("BitRate/BWE:", link.sendRate / 1000, link.upEstimate / 1000);
    if (!compact)
        row("AudFec/VidFec:", _state.audioFec ? 100 : 0, _state.videoFecPercent.load());
    if (!link.received)
        return rows;

    rows += "Recv Statistic:\r\n";
    row("Packets:", link.packetsReceived);
    lossRows(link.received->block);
    row("BitRate/BWE:", link.receiveRate / 1000, link.downEstimate / 1000);
    row("EBitRate:", _state.services.receiver.incomingBitrate() >> 10);
    return rows;
}

std::string RoomStatistics::getNetworkStatistics(const std::optional<std::string>& actorId) const {
    const std::optional<LinkStatistics> link = _media.route().statistics(actorId);
    return link ? (Text() << linkRows(*link, false)).orIfTooLarge("network statistics size is too large")
                : NotAvailable;
}

std::string RoomStatistics::getConfigStatistics() const {
    MediaStreams& streams = _state.services.streams;
    Text text;
    if (const StreamId stream = _media.channels().audioStream())
        text << "Audio Config:\r\n" << streams.audioStatistics(stream, Statistics::Config);
    if (const StreamId stream = _media.channels().videoStream(VideoKind::Camera))
        text << "Video Config:\r\n" << streams.videoStatistics(stream, Statistics::Config);
    return text.orIfTooLarge("config statistics size is too large.");
}

std::string RoomStatistics::getActorStatistics(const std::string& id) const {
    if (const std::optional<RoomPublisher::Streams> push = _publisher.streamsOf(id))
        return pushRows(*push);
    const ActorList::ActorPtr actor = _state.actors.find(id);
    const bool isRoom = id == _state.id();
    if (!_state.joined || (!actor && !isRoom))
        return NotAvailable;

    Text text;
    if (actor)
        addStreams(text, *actor);
    const std::string sharer = _state.sharer();
    if (id == _state.ownId) {
        if (_state.actors.find(sharer))
            addScreen(text);
    } else {
        if (isRoom && !sharer.empty()) {
            addScreen(text);
            if (sharer != _state.ownId)
                text << "Screen Subscribe Stats:\r\n" << subscribeRow(_media.channels().screenSubscription());
        }
        if (_media.isPerActor())
            text << "\r\n" << getNetworkStatistics(id);
    }
    return text.orIfTooLarge("statistics size is too large.");
}

std::string RoomStatistics::pushRows(RoomPublisher::Streams push) const {
    MediaStreams& streams = _state.services.streams;
    Text text;
    if (push.audio)
        text << "Audio Deliver Sending Stats:\r\n" << streams.audioStatistics(push.audio, Statistics::Sent);
    if (push.video)
        text << "Video Deliver Sending Stats:\r\n" << streams.videoStatistics(push.video, Statistics::Sent);
    return text.orIfTooLarge("statistics size is too large.");
}

void RoomStatistics::addStreams(Text& text, const Actor& actor) const {
    MediaStreams& streams = _state.services.streams;
    const bool own = actor.id == _state.ownId;
    const Statistics which = own ? Statistics::Sent : Statistics::Received;
    const std::string heading = own ? " Sending Stats:\r\n" : " Receiving Stats:\r\n";
    if (const StreamId stream = actor.audioStream)
        text << "Audio" + heading << streams.audioStatistics(stream, which);
    if (const StreamId stream = actor.videoStream)
        text << "Video" + heading << streams.videoStatistics(stream, which);
    const ActorInfo info = actor.info();
    text << "Video Subscribe Stats:\r\n"
         << subscribeRow(actor.subscription)
         << rtc::formatText("       Role:      %u\r\n      State:      %u\r\n", info.roles, info.states);
}

void RoomStatistics::addScreen(Text& text) const {
    const bool sharing = _state.isSharing();
    if (const StreamId stream = _media.channels().videoStream(VideoKind::Screen))
        text << (sharing ? "Screen Send Stats:\r\n" : "Screen Recv Stats:\r\n")
             << _state.services.streams.videoStatistics(stream, sharing ? Statistics::Sent : Statistics::Received);
}

void RoomStatistics::log() const {
    std::vector<ActorList::ActorPtr> senders = _state.actors.snapshot();
    std::erase_if(senders, [](const auto& actor) { return !actor->hasRole(VyxRoleSender); });

    if (!_media.isPerActor())
        vyx::log(LogDetail, "NetworkStatistics, %s", flattenStatistics(getNetworkStatistics({})).c_str());
    for (const ActorList::ActorPtr& actor : senders)
        if (const auto link = _media.route().statistics(actor->id); link && actor->id != _state.ownId)
            vyx::log(LogDetail, "NetworkStatistics, %s",
                     flattenStatistics("<" + actor->id + ">:\r\n" + linkRows(*link, true)).c_str());
    for (const ActorList::ActorPtr& actor : senders)
        logActor(*actor);
    logScreen();
}

void RoomStatistics::logActor(const Actor& actor) const {
    MediaStreams& streams = _state.services.streams;
    const bool own = actor.id == _state.ownId;
    const Statistics which = own ? Statistics::Sent : Statistics::Received;
    const char* const direction = own ? "Send" : "Recv";
    if (const StreamId stream = actor.audioStream)
        vyx::log(LogDetail, "ActorsStatistics, <%s>Audio%s: %s", actor.id.c_str(), direction,
                 flattenStatistics(streams.audioStatistics(stream, which)).c_str());
    if (const StreamId stream = actor.videoStream)
        vyx::log(LogDetail, "ActorsStatistics, <%s>Video%s: %s%s", actor.id.c_str(), direction,
                 flattenStatistics(streams.videoStatistics(stream, which)).c_str(),
                 own ? "" : levelsText(actor.subscription).c_str());
}

void RoomStatistics::logScreen() const {
    const StreamId stream = _media.channels().videoStream(VideoKind::Screen);
    if (!stream || _state.sharer().empty())
        return;
    MediaStreams& streams = _state.services.streams;
    if (_state.isSharing())
        vyx::log(LogDetail, "ScreenStatistics, Send %s",
                 flattenStatistics(streams.videoStatistics(stream, Statistics::Sent)).c_str());
    else
        vyx::log(LogDetail, "ScreenStatistics, Recv %s%s",
                 flattenStatistics(streams.videoStatistics(stream, Statistics::Received)).c_str(),
                 levelsText(_media.channels().screenSubscription()).c_str());
}

std::string flattenStatistics(const std::optional<std::string>& text) {
    if (!text)
        return NotAvailable;
    std::string line;
    char previous = 0;
    for (const char c : *text) {
        if (c == '\n')
            line += ' ';
        else if (c == '\r' && previous != ':')
            line += ',';
        else if (c != '\r' && c != ' ')
            line += c;
        previous = c;
    }
    return line;
}

} // namespace vyx
