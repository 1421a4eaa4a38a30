#pragma once

#include "Common/ServerCall.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rse/call/CallMedia.h"
#include "rtc/sessions/rse/call/ReleaseReason.h"

namespace rtc::rse {

/// One call's signalling with the call server. Its session owns it, and it lives on the main thread. It frees itself
/// when the call has ended, after the notifications that it has posted.
class RseEx : public std::enable_shared_from_this<RseEx> {
public:
    using Props = Common::StrStrMap;
    using Request = Common::Handle<Common::ServerCall>;

    static constexpr long long NoCallId = -1;

    /// Gives up unless it is connected within two minutes.
    RseEx(CallSession& session, const CallHost& host, std::unique_ptr<CallMedia> media, long long callId,
          std::string peer);
    /// Releases the call if the server still has it.
    ~RseEx();

    CallSession& session() const { return _session; }
    CallMedia& media() const { return *_media; }
    const std::string& peer() const { return _peer; }
    long long callId() const { return _callId; }
    bool isOpenAtServer() const { return _callId >= 0 && !_isReleased; }

    /// For a call that we have no record of.
    static void releaseAtServer(long long callId, MTC_CALL_STATUS status);
    /// For when the client is about to close, which would cut an unanswered release off. Waits a second at most.
    void releaseAndWait();

    // In RseExRequests.cpp: what the server asks for.

    void onRefer(const Props& props);
    /// `crossing` is our own call to the same peer that is still ringing there, or null.
    void onInvited(const Props& props, RseEx* crossing);
    void onWaitAccepted(const std::string& alertType);
    void onAccepted(const Props& props);
    void onInformed(const std::string& info);
    /// Answers the request, unless the call is ending or the update adds a stream.
    void onUpdate(const Request& request, const Props& props);
    void onReleased(const ReleaseReason& reason);

private:
    /// Gives our own call up, and answers the peer's in its place.
    void takeOver(RseEx& invitation, const std::string& offer);
    bool answer();
    void onDidAccept(bool accepted, const Props& props);
    bool connectMedia(const Props& props);
    void keepAlive();
    void onAlertLimit();

    void release(MTC_CALL_STATUS status);
    /// Releases the call with one status, and tells the app another.
    void fail(MTC_CALL_STATUS sent, MTC_CALL_STATUS reported);
    void onDidFail(MTC_CALL_STATUS reported);
    void freeLater();

    /// Keeps the reason of a request that has failed. Gives `succeeded`.
    bool noteResult(bool succeeded) const;

    // In RseExRequests.cpp.
    void notifyIncoming(const Props& props) const;
    void holdUpdate(const Request& request);
    void answerUpdate(const Request& request);

    CallSession& _session;
    const CallHost& _host;
    const std::unique_ptr<CallMedia> _media;
    long long _callId;
    bool _isReleased = false;
    const std::string _peer;
    /// An update that waits for the app's consent to a new stream.
    Request _heldUpdate;
    OwnedTimer _alertTimer;
    OwnedTimer _keepAliveTimer;
};

} // namespace rtc::rse
