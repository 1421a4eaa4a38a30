#pragma once

#include "rtc/sessions/mnf/Stream.h"

namespace rtc::mnf {

struct SessionParameters {
    /// Only for the log.
    uint32_t ownerId = 0;
    std::string userName{};
    sdp::Address localAddress{};
    /// The names of the codecs, the preferred one first.
    std::vector<std::string> audioCodecs{};
    std::vector<std::string> videoCodecs{};
};

enum class ApplyKind {
    /// The peer's address, the codecs and the features.
    Parameters = 1,
    /// The switches for sending and receiving.
    Direction = 2,
};

/// The offers and answers of one call (RFC 3264), on the answering side. It belongs to one thread.
class Session final : private Context {
public:
    Session(SessionParameters parameters, MediaSettings settings, PortPools ports);
    ~Session();

    Stream& addStream(Medium medium);
    /// Null when there is none.
    Stream* stream(Medium medium) const { return _streams[static_cast<size_t>(medium)].get(); }

    /// Adds the streams that the offer has and the session lacks, and closes those that it leaves out. False when it
    /// has neither audio nor video.
    bool read(const sdp::Description& offer);
    /// False when the offer leaves no stream in use, for want of a codec.
    bool negotiate();
    /// Forgets the last offer that was read: what was agreed before it holds again.
    void reject();
    /// Whether the offer has the version of the last one, so that reading it would change nothing.
    bool hasNegotiated(const sdp::Description& offer) const;
    /// Has a media description for each of the offer's, in its order; those that we don't take have the port 0.
    std::optional<sdp::Description> takeAnswer();
    /// Our own wishes, as they would stand in an offer.
    sdp::Description describe() const;
    bool apply(ApplyKind kind);

    /// Local again from the reading of a new offer until its negotiation.
    Phase phase() const { return _phase; }
    bool usesReliableUdp() const { return _reliableUdp.in(_phase); }

private:
    const MediaSettings& settings() const override { return _settings; }
    bool hasVideo() const override;
    uint32_t audioStreamId() const override;

    void readStreams();
    bool negotiateStreams();
    sdp::Description sessionLines(Phase phase) const;

    const SessionParameters _parameters;
    const MediaSettings _settings;
    const PortPools _ports;
    std::unique_ptr<Stream> _streams[2];
    Negotiable<bool> _reliableUdp;

    sdp::Origin _origin;
    sdp::Description _offer;
    Phase _phase = Phase::Local;

    struct Agreement {
        std::optional<sdp::Description> offer;
        /// Of our answer.
        uint64_t version = 0;
        bool answerIsDue = false;
    };
    Agreement _agreement;
    /// From before the offer that was read last.
    Agreement _earlierAgreement;
};

} // namespace rtc::mnf
