#include "rtc/mme/srtp/SrtpContext.h"

#include "rtc/mme/srtp/SrtpSession.h"

namespace rtc {

SrtpContext::SrtpContext(uint32_t streamId, const ModuleLog& log, InstallLayer install, EnableLayer enable)
    : _streamId(streamId), _log(log), _install(std::move(install)), _enable(std::move(enable)),
      _session(std::make_shared<SrtpSession>(streamId, log)) {}

int SrtpContext::setSend(const SrtpPolicy& policy) {
    return _session->setSendPolicy(policy);
}

int SrtpContext::setRecv(const SrtpPolicy& policy) {
    return _session->setRecvPolicy(policy);
}

int SrtpContext::enableSend(bool on) {
    return enable("SrtpEnableSend", _sendOn, on, _recvOn);
}

int SrtpContext::enableRecv(bool on) {
    return enable("SrtpEnableRecv", _recvOn, on, _sendOn);
}

int SrtpContext::enable(const char* operation, bool& direction, bool on, bool otherDirection) {
    const bool needed = on || otherDirection;
    if (needed && !isEnabled() && !open())
        return _log.failure("%s start srtp.", operation);
    if (!needed && isEnabled())
        close();
    direction = on;
    _log.info("%s %s.", operation, on ? "enable" : "disable");
    return ZOS_OK;
}

bool SrtpContext::open() {
    _log.info("SrtpOpen stream <%u>.", _streamId);
    const auto protect = [session = _session](uint32_t, ByteSpan input, std::span<uint8_t> output) {
        return session->protect(input, output);
    };
    const auto unprotect = [session = _session](uint32_t, ByteSpan input, std::span<uint8_t> output, PacketSource) {
        return session->unprotect(input, output);
    };
    if (_install(Layer, {protect, unprotect, protect, unprotect}) != ZOS_OK) {
        _log.error("SrtpOpen init encrypt.");
        return false;
    }
    if (_enable(Layer, true) != ZOS_OK) {
        _log.error("SrtpOpen enable encrypt.");
        return false;
    }
    return true;
}

void SrtpContext::close() {
    _log.info("SrtpClose stream <%u>.", _streamId);
    if (_enable(Layer, false) != ZOS_OK)
        _log.error("SrtpOpen disable encrypt.");
}

} // namespace rtc
