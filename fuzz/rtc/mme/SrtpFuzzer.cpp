#include "rtc/mme/srtp/SrtpSession.h"

#include <cstdlib>

// Nothing that was made without the key is accepted, and whatever is protected comes back the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static constinit rtc::ModuleLog silent{"SRTP", 0};
    static const rtc::SrtpLibrary library;
    const rtc::SrtpPolicy policy{.key = rtc::Bytes(30, 7)};
    rtc::SrtpSession sender(1, silent), receiver(2, silent);
    sender.setSendPolicy(policy);
    receiver.setRecvPolicy(policy);

    const rtc::Bytes packet(data, data + size);
    rtc::Bytes sent(size + 14), received(size + 14);
    if (receiver.unprotect(packet, received) > 0)
        std::abort();
    sent.resize(sender.protect(packet, sent));
    const int length = receiver.unprotect(sent, received);
    if (length > 0 && rtc::Bytes(received.begin(), received.begin() + length) != packet)
        std::abort();
    return 0;
}
