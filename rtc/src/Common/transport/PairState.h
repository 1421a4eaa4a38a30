#pragma once

#include <cstdint>

namespace Common {

/// The state of a connection, what it knows of its TCP partner, and the rules by which one of the two carries the
/// traffic. It calls nobody and has no lock: as a value that fits into an atomic, any thread may look at it.
class alignas(uint64_t) PairState {
public:
    /// A connection moves between the first three until it is released. From then on it only moves forward.
    enum class Life : uint8_t { Connecting, Connected, Lost, Released, Closed, Ended };
    /// Whether the peer can be reached, over this connection or its partner.
    enum class Reach : uint8_t { Connecting, Up, Lost };

    Life life() const { return _life; }
    bool isConnected() const { return _life == Life::Connected; }
    bool isReleased() const { return _life >= Life::Released; }
    bool isClosed() const { return _life >= Life::Closed; }
    bool hasEnded() const { return _life == Life::Ended; }
    Reach reach() const;

    /// Whether a reply has come, here or on the partner, since a request last could not be sent.
    bool hasReplied() const { return _replied || _partnerReplied; }
    bool hasRepliedItself() const { return _replied; }
    /// Whether the peer has ever been heard over this connection itself. TCP may be connected to a proxy only.
    bool hasHeard() const { return _heard; }
    bool isPartnerUp() const { return _partnerConnected; }
    /// It has lost its partner, or tried in vain to get a new one, a while ago.
    bool isPartnerMissed(unsigned now) const;
    /// Whether the partner carries the traffic.
    bool isOnPartner() const { return _switches % 2 != 0; }
    /// Changes whenever the peer comes to see us on another connection; odd while that is the partner.
    unsigned switches() const { return _switches; }
    /// Whether this connection has not come up in the time that it had before its partner, so that `choose` would
    /// now take the partner.
    bool isChoiceDue(unsigned now) const;
    /// Whether the partner may be needed soon, and the peer has yet to be heard over it.
    bool isPartnerInDoubt(unsigned now) const;

    // What happens to it. Each follows the rules at once; only the head start takes time.
    void moveTo(Life life);
    void setReplied(bool replied) { _replied = replied; }
    void setHeard() { _heard = true; }
    void setPartner(const PairState& partner, unsigned now);
    void choose(unsigned now);
    /// A new partner is on its way.
    void awaitPartner(unsigned now) { _partnerTicks = now; }
    /// The peer knows nothing of this connection any more, and has begun a new one.
    void renew() { _switches += 2; }

private:
    bool isPartnerAhead(unsigned now, int ms) const;
    void switchTo(bool partner);

    Life _life = Life::Connecting;
    bool _replied : 1 = false;
    bool _heard : 1 = false;
    bool _partnerConnected : 1 = false;
    bool _partnerReplied : 1 = false;
    bool _partnerHeard : 1 = false;
    bool _hadPartner : 1 = false;
    uint16_t _switches = 0;
    uint32_t _partnerTicks = 0; ///< when the partner came up, was lost or was last awaited
};

} // namespace Common
