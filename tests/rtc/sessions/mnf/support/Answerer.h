#pragma once

#include "rtc/sessions/mnf/Mnf.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

namespace support {

/// The real voice and video components, the profiles and the negotiation component, as they run in an open client.
class NegotiationRuntime {
public:
    NegotiationRuntime();
    ~NegotiationRuntime();

    ZosRuntime runtime;
};

/// A negotiation session that is driven as a call drives it, on real streams whose packets go nowhere.
class Answerer {
public:
    explicit Answerer(std::vector<std::string> audioCodecs = {"opus", "AMR", "PCMU", "PCMA", "G722", "G729"},
                      std::vector<std::string> videoCodecs = {"H264", "H264-SVC", "VP8"});
    ~Answerer();

    /// Gives the answer's text once it has been applied; else "malformed", "refused", "no answer" or "not applied".
    std::string answer(std::string_view offer);

    const std::unique_ptr<MNF_MSE> session;
    uint32_t voice = MNF_STRM_NONE;
    uint32_t video = MNF_STRM_NONE;
};

} // namespace support
