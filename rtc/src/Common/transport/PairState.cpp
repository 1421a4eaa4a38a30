#include "rtc/src/Common/transport/PairState.h"

namespace Common {
namespace {

/// How long a connection may still come up by itself once its partner has.
constexpr int HeadStartMs = 1000;
constexpr int PartnerIntervalMs = 3000;

} // namespace

PairState::Reach PairState::reach() const {
    if (isConnected() || _partnerConnected)
        return Reach::Up;
    return _life == Life::Connecting ? Reach::Connecting : Reach::Lost;
}

bool PairState::isChoiceDue(unsigned now) const {
    return _life == Life::Connecting && _partnerConnected && !isOnPartner() && int(now - _partnerTicks) >= HeadStartMs;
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
