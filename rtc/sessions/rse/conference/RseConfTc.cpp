#include "rtc/sessions/rse/conference/RseConfTc.h"

#include "rtc/arc/ArcAccess.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/src/client/Vyx.h"

using Client::MediaSession, Common::Handle, Common::Stream, Common::String, rtc::rseLog;

namespace Lumarc {
namespace {

constexpr unsigned char SignalStream = 0;
constexpr unsigned char MediaStream = 1;

} // namespace

bool RseConfTc::TcStart(const String& endpoint, const String& ticket) {
    const Handle<Client::Client> client = Arc_AcRetainClient();
    if (!client) {
        rseLog.error("TcStart no client.");
        return false;
    }
    _session = MediaSession::create(client, this);
    _state = Connecting;
    if (!_session || !_session->connect(endpoint, ticket, {}, {})) {
        rseLog.error("TcStart create media session.");
        TcStop();
        return false;
    }
    rseLog.info("TcStart connect media session.");
    return true;
}

void RseConfTc::TcStop() {
    _state = Idle;
    const Handle<MediaSession> session = _session;
    if (!session)
        return;
    _session.reset();
    session->closeFileStream(SignalStream);
    session->closeStream(MediaStream);
    session->close();
    rseLog.info("TcStop.");
}

void RseConfTc::onConnectResult(bool connected, const Common::StrSet&, const Common::StrStrMap&) {
    rtc::performOnMain(_owner, [self = Handle(this), connected, reason = Common::getLastReason()] {
        self->takeConnectResult(connected, reason);
    });
}

void RseConfTc::takeConnectResult(bool connected, const String& reason) {
    if (_state == Idle || (connected && isConnected()))
        return rseLog.warn("onConnectResult state<%d>.", _state.load());
    if (connected) {
        rseLog.info("onConnectResult connected.");
        _session->openFileStream(SignalStream, 0, this);
        _session->openStream(MediaStream, this);
        _state = Connected;
    } else {
        rseLog.error("onConnectResult connect failed.");
        TcStop();
    }
    _onConnected(connected, reason);
}

void RseConfTc::TcSendSignal(rtc::ByteSpan text) {
    rseLog.print(ZOS_LOG_FUNC, "TcSendSignal %zu.", text.size());
    if (const Handle<MediaSession> session = _session)
        session->sendFileData(SignalStream, text.data(), int(text.size()));
}

void RseConfTc::TcSendMedia(rtc::ByteSpan datagram) {
    if (const Handle<MediaSession> session = _session; session && isConnected())
        session->sendData(MediaStream, datagram.data(), int(datagram.size()));
    else
        rseLog.warn("TcSendMedia state<%d>.", _state.load());
}

void RseConfTc::onRecvData(unsigned char, const Stream& datagram) {
    if (isConnected())
        Vyx_RecvData(false, _roomId, datagram.bytes());
}

// A stream may deliver on the thread of a sender, who is inside the room client just then.
void RseConfTc::onRecvData(long long position, const Stream& text) {
    rtc::performOnMain(_owner, [self = Handle(this), position, text] { self->takeSignal(position, text); });
}

void RseConfTc::takeSignal(long long position, const Stream& text) {
    const Stream unseen = _received.takeNew(position, text);
    if (!isConnected())
        return rseLog.warn("onRecvData signal state<%d>.", _state.load());
    rseLog.print(ZOS_LOG_FUNC, "onTcRecvSignal %s %d.", _roomId.c_str(), unseen.size());
    if (!unseen.empty())
        Vyx_RecvData(true, _roomId, unseen.bytes());
}

} // namespace Lumarc
