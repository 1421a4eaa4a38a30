#pragma once

#include "rtc/mme/srtp/SrtpLibrary.h"
#include "rtc/mme/srtp/SrtpPolicy.h"
#include "rtc/src/zos/ModuleLog.h"

#include <mutex>
#include <optional>
#include <set>

struct srtp_ctx_t_;

namespace rtc {

/// The libsrtp session of one stream, with a libsrtp stream for every SSRC that has been seen. Any thread may use it.
class SrtpSession {
public:
    SrtpSession(uint32_t streamId, const ModuleLog& log);
    ~SrtpSession();

    int setSendPolicy(const SrtpPolicy& policy);
    int setRecvPolicy(const SrtpPolicy& policy);

    /// Both take RTP and RTCP, and give the length of the output: 0 and -1 respectively when the packet is dropped.
    int protect(ByteSpan packet, std::span<uint8_t> output);
    int unprotect(ByteSpan packet, std::span<uint8_t> output);

private:
    struct Direction {
        const char* name;
        std::optional<SrtpPolicy> policy{};
        std::set<uint32_t> ssrcs{};
    };

    int setPolicy(Direction& direction, const SrtpPolicy& policy);
    bool addStream(Direction& direction, uint32_t ssrc);
    void removeStream(uint32_t ssrc);

    const uint32_t _streamId;
    const ModuleLog& _log;

    std::mutex _mutex;
    /// Both are there from the first policy on; most streams never have one.
    std::optional<SrtpLibrary> _library;
    srtp_ctx_t_* _session = nullptr;
    Direction _send{"SrtpChkSendStrm"};
    Direction _recv{"SrtpChkRecvStrm"};
};

} // namespace rtc
