#pragma once

#include "rtc/mme/srtp/CryptHooks.h"
#include "rtc/mme/srtp/SrtpPolicy.h"
#include "rtc/src/zos/ModuleLog.h"

#include <memory>

namespace rtc {

class SrtpSession;

/// Protects one voice or video stream with SRTP and SRTCP, as its innermost encryption layer. The stream guards it like
/// any other member; the hooks that it installs may run on any thread meanwhile, and may outlive it.
class SrtpContext {
public:
    static constexpr uint32_t Layer = 2;

    /// The stream's own two operations on an encryption layer.
    using InstallLayer = std::function<int(uint32_t layer, CryptHooks hooks)>;
    using EnableLayer = std::function<int(uint32_t layer, bool enable)>;

    SrtpContext(uint32_t streamId, const ModuleLog& log, InstallLayer install, EnableLayer enable);

    /// A policy counts from the next packet of its direction. A key that is too long is refused.
    int setSend(const SrtpPolicy& policy);
    int setRecv(const SrtpPolicy& policy);

    /// While either direction is on, the packets of both are transformed; without a policy they are dropped.
    int enableSend(bool on);
    int enableRecv(bool on);
    bool isEnabled() const { return _sendOn || _recvOn; }

private:
    int enable(const char* operation, bool& direction, bool on, bool otherDirection);
    bool open();
    void close();

    const uint32_t _streamId;
    const ModuleLog& _log;
    const InstallLayer _install;
    const EnableLayer _enable;
    const std::shared_ptr<SrtpSession> _session;
    bool _sendOn = false;
    bool _recvOn = false;
};

} // namespace rtc
