#pragma once

#include "rtc/sessions/mnf/PortPool.h"
#include "rtc/sessions/mnf/Unit.h"

namespace rtc::mnf {

/// The word that begins the medium's media line.
constexpr const char* kindOf(Medium medium) {
    return medium == Medium::Audio ? "audio" : "video";
}

/// One media description of a session and the engine stream that it configures. It has the address and the direction
/// itself, and leaves all else to its units.
class Stream {
public:
    virtual ~Stream();
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    const char* name() const { return _medium == Medium::Audio ? "Audio Stream" : "Video Stream"; }
    bool isUsed() const { return _used; }
    void setUsed(bool used) { _used = used; }
    bool isAccepted() const { return _remote.port != 0; }
    std::optional<sdp::Format> firstFormat(Phase phase) const;

    uint32_t id() const { return _id; }
    /// Takes a newly opened engine stream, and gives it our own configuration.
    void bind(uint32_t streamId);

    /// The port 0 closes the stream.
    void read(const sdp::Media& media, const sdp::Description& offer);
    /// For an offer that doesn't have this stream.
    void withdraw();
    /// False, and no longer in use, when the two sides have no codec in common or the offer is not for plain RTP.
    bool negotiate();
    sdp::Media describe(Phase phase, const sdp::Address& sessionAddress) const;

    bool applyParameters(Phase phase);
    void applyDirection(Phase phase);

protected:
    struct Endpoint {
        sdp::Address address;
        uint16_t port = 0;

        bool operator==(const Endpoint&) const = default;
    };

    Stream(Medium medium, std::shared_ptr<PortPool> ports);

    /// The units belong to the derived class. Their order is that of the formats and attributes that they write.
    void setUnits(CodecUnit& codecs, std::vector<Unit*> units);

    virtual void stop() = 0;
    /// Stops sending, so that the codec may change too.
    virtual void redirect(const Endpoint& remote) = 0;
    virtual void setDirection(sdp::Direction direction) = 0;

private:
    /// "As" or "Vs", with which the stream's log lines begin.
    const char* logPrefix() const { return _medium == Medium::Audio ? "As" : "Vs"; }
    /// True when the stream is in use; otherwise its engine stream is stopped.
    bool stopUnlessUsed();
    bool applyUnits(Phase phase);

    const Medium _medium;
    const std::shared_ptr<PortPool> _ports;
    const uint16_t _localPort;
    CodecUnit* _codecs = nullptr;
    std::vector<Unit*> _units;

    bool _used = true;
    /// Of the last offer.
    bool _isPlainRtp = true;
    uint32_t _id = NoStream;
    Negotiable<sdp::Direction> _direction;
    Endpoint _remote;
    std::optional<Endpoint> _appliedRemote;
};

} // namespace rtc::mnf
