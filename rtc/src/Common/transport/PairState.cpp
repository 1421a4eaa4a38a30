#include "rtc/src/Common/transport/PairState.h"

namespace Common {
namespace {

/// How long a connection may still come up by itself once its partner has.
constexpr int HeadStartMs = 1000;
/// When the partner is asked for a sign of the peer. Where that takes long, this connection needs as long to come up,
/// and so it has half a second more than a round trip.
constexpr int DoubtMs = 500;
constexpr int PartnerIntervalMs = 3000;

} // namespace

PairState::Reach PairState::reach() const {
    if (isConnected() || _partnerConnected)
        return Reach::Up;
    return _life == Life::Connecting ? Reach::Connecting : Reach::Lost;
}

bool PairState::isChoiceDue(unsigned now) const {
    return _partnerHeard && isPartnerAhead(now, HeadStartMs);
}

bool PairState::isPartnerInDoubt(unsigned now) const {
    return !_partnerHeard && isPartnerAhead(now, DoubtMs);
}

bool PairState::isPartnerAhead(unsigned now, int ms) const {
    return _life == Life::Connecting && _partnerConnected && !isOnPartner() && int(now - _partnerTicks) >= ms;
}

bool PairState::isPartnerMissed(unsigned now) const {
    return isConnected() && _hadPartner && !_partnerConnected && int(now - _partnerTicks) >= PartnerIntervalMs;
}

void PairState::moveTo(Life life) {
    if (isReleased() && life <= _life)
        return;
    _life = life;
    if (isReleased())
        _partnerConnected = false;
    if (life != Life::Connecting)
        switchTo(life == Life::Lost && _partnerConnected);
}

void PairState::setPartner(const PairState& partner, unsigned now) {
    _partnerReplied = partner._replied;
    _partnerHeard = partner._heard;
    if (isReleased() || _partnerConnected == partner.isConnected())
        return;
    _partnerConnected = partner.isConnected();
    _partnerTicks = now;
    _hadPartner = true;
    switchTo(_partnerConnected && _life == Life::Lost);
}

void PairState::choose(unsigned now) {
    if (isChoiceDue(now))
        switchTo(true);
}

void PairState::switchTo(bool partner) {
    if (partner != isOnPartner())
        ++_switches;
}

} // namespace Common
