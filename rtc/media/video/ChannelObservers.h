#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/media/rtp/CallbackSlot.h"

namespace qivmme {

/// The objects that the engine's user has registered with one channel.
struct ChannelObservers {
    CallbackSlot<ViEDecoderObserver> decoder;
    CallbackSlot<ViEEncoderObserver> encoder;
    CallbackSlot<ViERenderObserver> render;
    CallbackSlot<ViENetworkObserver> network;
    CallbackSlot<ViERTPObserver> rtp;
    CallbackSlot<ViERTCPObserver> rtcp;
    CallbackSlot<ViENalTransport> nalTransport;
    CallbackSlot<ViEDecodeProcess> decodeProcess;
};

} // namespace qivmme
