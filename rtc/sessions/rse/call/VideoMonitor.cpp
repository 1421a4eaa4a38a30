#include "rtc/sessions/rse/call/VideoMonitor.h"

#include "rtc/sessions/msf/MsfLog.h"

#include <utility>

namespace rtc::rse {
namespace {

constexpr uint32_t FairQuality = 3;
constexpr uint32_t TrickleFrameRate = 2;
constexpr int SecondsUntilPoor = 6;
constexpr int SecondsUntilNormal = 4;
constexpr int SecondsUntilPeerMaySend = 6;
constexpr int SecondsUntilWeMaySend = 10;

} // namespace

void VideoMonitor::tick(const Readings& readings) {
    if (!_isAdviceAcknowledged)
        _sink.send(Advice, _adviceToPeer);

    _noFrames.add(readings.renderFrameRate == 0);
    _goodReceiving.add(readings.voiceReceiveQuality > FairQuality);
    if (_status != MTC_CALL_VIDEO_NORMAL) {
        if (!_adviceToPeer && _goodReceiving.heldFor(SecondsUntilPeerMaySend))
            advisePeer(true);
    } else if (_adviceToPeer && _noFrames.heldFor(SecondsUntilPoor)) {
        advisePeer(false);
        setStatus(MTC_CALL_VIDEO_POOR);
    }

    _goodSending.add(!_sendAdvice && readings.voiceSendQuality > FairQuality);
    if (_goodSending.heldFor(SecondsUntilWeMaySend))
        setSendAdvice(true);

    _frames.add(readings.renderFrameRate > TrickleFrameRate);
    rseLog.debug("ProcRecvState 0x%X 0x%X %u.", _frames.bits, _noFrames.bits, _status);
    if (_status != MTC_CALL_VIDEO_NORMAL && _frames.heldFor(SecondsUntilNormal)) {
        setStatus(MTC_CALL_VIDEO_NORMAL);
        _noFrames = {};
    }
}

bool VideoMonitor::receive(uint8_t subtype, uint32_t value) {
    switch (subtype) {
    case ReceiveState:
        _sink.send(ReceiveStateAck, value);
        takePeerState(value);
        return true;
    case ReceiveStateAck:
        // Our own state is always normal, so we never have one to repeat.
        return true;
    case Advice:
        _sink.send(AdviceAck, value);
        setSendAdvice(value != 0);
        return true;
    case AdviceAck:
        _isAdviceAcknowledged |= (value != 0) == _adviceToPeer;
        return true;
    default:
        return false;
    }
}

void VideoMonitor::takePeerState(uint32_t state) {
    if (state == _status)
        return;
    _noFrames = _frames = {};
    // Only frames that really arrive end the poor status.
    if (_status != MTC_CALL_VIDEO_POOR || state != MTC_CALL_VIDEO_NORMAL)
        setStatus(state);
}

void VideoMonitor::advisePeer(bool send) {
    _adviceToPeer = send;
    _isAdviceAcknowledged = false;
    _sink.send(Advice, send);
}

void VideoMonitor::setStatus(uint32_t status) {
    _status = status;
    _sink.onStatus(status);
}

void VideoMonitor::setSendAdvice(bool send) {
    if (std::exchange(_sendAdvice, send) != send)
        _sink.onSendAdvice(send);
}

} // namespace rtc::rse
