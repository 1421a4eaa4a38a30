#pragma once

#include "rtc/src/client/room/media/RoomMedia.h"
#include "rtc/src/client/room/publish/RoomPublisher.h"

namespace vyx {

/// Describes a room's sessions and streams in rows of text, each of which ends in "\r\n". Any thread may ask.
class RoomStatistics {
public:
    RoomStatistics(RoomState& state, RoomMedia& media, const RoomPublisher& publisher)
        : _state(state), _media(media), _publisher(publisher) {}

    /// Of the session with the server or, in per-actor mode, with that actor; else "N/A".
    std::string getNetworkStatistics(const std::optional<std::string>& actorId) const;
    /// The codecs of our own streams.
    std::string getConfigStatistics() const;
    /// `id` is an actor's, the room's for the screen, or the address of the push.
    std::string getActorStatistics(const std::string& id) const;

    /// Writes all of it to the log, a line for each session and stream.
    void log() const;

private:
    class Text;

    std::string linkRows(const LinkStatistics& link, bool compact) const;
    std::string pushRows(RoomPublisher::Streams push) const;
    void addStreams(Text& text, const Actor& actor) const;
    void addScreen(Text& text) const;
    void logActor(const Actor& actor) const;
    void logScreen() const;

    RoomState& _state;
    RoomMedia& _media;
    const RoomPublisher& _publisher;
};

/// Rows as one line, without their padding.
std::string flattenStatistics(const std::optional<std::string>& text);

} // namespace vyx
