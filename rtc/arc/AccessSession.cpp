#include "rtc/arc/AccessSession.h"

#include "rtc/arc/ArcClientListener.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/arc/ArcLog.h"

namespace rtc::arc {
namespace {

const char* nameOf(ARC_AC_STATE state) {
    constexpr const char* Names[] = {"DISCONNING", "IDLE", "CONNING", "RECONNING", "CONNED"};
    return Names[state - ARC_AC_DISCONNING];
}

ARC_AC_REASON reasonOfFailure(int clientReason) {
    switch (clientReason) {
    case Client::ReasonNetwork:
        return ARC_REASON_NETWORK;
    case Client::ReasonDomain:
        return ARC_REASON_DOMAIN;
    case Client::ReasonAccount:
        return ARC_REASON_ACCOUNT;
    case Client::ReasonServerBusy:
        return ARC_REASON_SERVER_BUSY;
    default:
        return ARC_REASON_OTHER;
    }
}

std::string makeSessionId(uint32_t mode, const std::string& deviceId) {
    const std::string name = mode & ARC_SESS_ID_UNIFIED ? "UnifiedSession" : mode & ARC_SESS_ID_DEVICE ? deviceId : "";
    const std::string id = "<" + name + ">";
    arcLog.debug("AcGenSessId %s.", id.c_str());
    return id;
}

} // namespace

std::shared_ptr<AccessSession> AccessSession::open(Settings settings) {
    const auto session = std::make_shared<AccessSession>(settings);
    session->_client =
        Client::Client::create(settings.accessEntry, settings.appKey, Common::makeHandle<ArcClientListener>(session));
    if (!session->_client) {
        arcLog.error("AcInit create client.");
        return nullptr;
    }
    Client::setLogSink([](bool isError, const Common::String& text) {
        clientLog.print(isError ? ZOS_LOG_ERROR : ZOS_LOG_INFO, "%s", text.c_str());
    });
    arcLog.info("AcInit %p.", static_cast<void*>(session.get()));
    return session;
}

void AccessSession::close() {
    arcLog.info("AcDestroy %p.", static_cast<void*>(this));
    {
        const std::lock_guard lock(_mutex);
        _closed = true;
        if (_state != ARC_AC_IDLE)
            _client->stopConnect();
        publish(ARC_AC_IDLE, ARC_REASON_CLOSED);
    }
    _client->removeMessageReceiver("*");
    _client->close();
}

Common::String AccessSession::accountId() {
    const std::lock_guard lock(_mutex);
    if (_accountId.empty())
        _accountId = _client->getAccountId();
    return _accountId;
}

Common::String AccessSession::userId() {
    const std::lock_guard lock(_mutex);
    if (_userId.empty())
        _userId = _client->getUserId();
    return _userId;
}

bool AccessSession::signIn(const Credentials& credentials, bool force) {
    const std::lock_guard lock(_mutex);
    if (_closed)
        return false;
    if (_state != ARC_AC_IDLE) {
        arcLog.info("AcSignIn state %s.", nameOf(_state));
        return true;
    }
    ++_signIns;
    _accountId.clear();
    _userId.clear();
    _userUri = credentials.userUri;
    _sessionId = makeSessionId(credentials.sessionIdMode, credentials.deviceId);

    _client->setClientProperty("DeviceId", credentials.deviceId);
    _client->setClientProperty("ClientId", credentials.appId + credentials.deviceId);
    _client->setClientProperty("ForceFlag", force ? "1" : "0");
    arcLog.info("AcSignIn %s %s%s.", _userUri.c_str(), _sessionId.c_str(), force ? " froce" : "");
    _client->startConnect(_userUri, _sessionId, credentials.password);
    publish(ARC_AC_CONNING);
    return true;
}

bool AccessSession::signOut() {
    const std::lock_guard lock(_mutex);
    if (_state == ARC_AC_IDLE) {
        arcLog.info("AcSignOut state %s.", nameOf(_state));
        return false;
    }
    if (!_client->logout()) {
        arcLog.info("AcSignOut fail.");
        _state = ARC_AC_IDLE;
        return false;
    }
    arcLog.info("AcSignOut %s %s.", _userUri.c_str(), _sessionId.c_str());
    _state = ARC_AC_DISCONNING;
    return true;
}

void AccessSession::onNetworkLost() {
    const std::lock_guard lock(_mutex);
    if (_state == ARC_AC_CONNED)
        publish(ARC_AC_RECONNING);
}

void AccessSession::postStatus(int status, int reason) {
    Zos_ModPerform(_settings.task, [weak = weak_from_this(), signIn = _signIns.load(), status, reason] {
        arcLog.trace("Arc_AcStatusChanged");
        if (const auto session = weak.lock())
            session->onStatusChanged(signIn, status, reason);
        else
            arcLog.error("AcStateChanged no session.");
    });
}

void AccessSession::onStatusChanged(unsigned signIn, int status, int reason) {
    const std::lock_guard lock(_mutex);
    arcLog.info("AcStateChanged session 0 %s proc %d <%d>.", nameOf(_state), status, reason);
    const bool failed = status == Client::StatusFailed;
    const bool isSignOut = status == Client::StatusLoggedOut || (failed && reason == Client::ReasonLogoutFailed);
    // The end of one sign-in may still have been queued, or on its way here, when the next began.
    if (_state == ARC_AC_IDLE || signIn != _signIns || (isSignOut && _state != ARC_AC_DISCONNING))
        return;

    if (status == Client::StatusDisconnected || (failed && reason == Client::ReasonAnotherDevice)) {
        arcLog.info("AcStateChanged callback disconnected.");
        giveUp(ARC_REASON_DISCONNECTED);
    } else if (status == Client::StatusLoggedOut) {
        arcLog.info("AcStateChanged callback logout.");
        publish(ARC_AC_IDLE);
    } else if (failed && reason == Client::ReasonLogoutFailed) {
        arcLog.error("AcStateChanged logout failed.");
        publish(ARC_AC_IDLE);
    } else if (failed) {
        onFailed(reason);
    } else if (status == Client::StatusConnected) {
        onConnected();
    } else if (status == Client::StatusConnecting && _state == ARC_AC_CONNED) {
        arcLog.info("AcStateChanged reconning.");
        publish(ARC_AC_RECONNING);
    }
}

void AccessSession::onConnected() {
    if (_state == ARC_AC_CONNING) {
        arcLog.info("AcStateChanged callback conned.");
        publish(ARC_AC_CONNED);
    } else if (_state == ARC_AC_RECONNING) {
        arcLog.info("AcStateChanged reconned.");
        publish(ARC_AC_CONNED);
    } else if (_state == ARC_AC_DISCONNING) {
        arcLog.info("AcStateChanged callback logout again.");
        if (!_client->logout()) {
            arcLog.info("AcSignOut fail.");
            giveUp(ARC_REASON_NONE);
        }
    }
}

// A first sign-in ends at any failure. One that has succeeded before ends only when it is refused.
void AccessSession::onFailed(int reason) {
    if (_state == ARC_AC_CONNING) {
        arcLog.info("AcStateChanged callback disconnected.");
        giveUp(reasonOfFailure(reason));
    } else if (_state == ARC_AC_CONNED) {
        arcLog.info("AcStateChanged error reconning.");
        publish(ARC_AC_RECONNING);
    } else if (_state == ARC_AC_RECONNING) {
        if (reason == Client::ReasonDomain || reason == Client::ReasonAccount)
            giveUp(reasonOfFailure(reason));
        else
            arcLog.info("AcStateChanged wait for recovery.");
    }
}

void AccessSession::giveUp(ARC_AC_REASON reason) {
    _client->stopConnect();
    publish(ARC_AC_IDLE, reason);
}

void AccessSession::publish(ARC_AC_STATE state, ARC_AC_REASON reason) {
    _state = state;
    _settings.onStateChanged(state, reason);
}

} // namespace rtc::arc
