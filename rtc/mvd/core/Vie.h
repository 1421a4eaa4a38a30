#pragma once

#include "rtc/media/api/VideoEngine.h"

namespace rtc::mvd {

inline constexpr int NoChannel = -1;
inline constexpr int NoCapture = 0;

constexpr bool isFileId(int captureId) {
    return captureId >= qivmme::FirstFileId && captureId <= qivmme::LastFileId;
}

/// The video engine's ten interfaces.
struct Vie {
    explicit Vie(qivmme::VideoEngine& engine)
        : base(engine.base()), codec(engine.codec()), externalCodec(engine.externalCodec()), capture(engine.capture()),
          encryption(engine.encryption()), file(engine.file()), image(engine.imageProcess()), network(engine.network()),
          render(engine.render()), rtp(engine.rtpRtcp()) {}

    /// 0 also for a call that has failed only because things already were as it asked.
    int unless(qivmme::ViEError alreadySo, int result) const {
        return result != 0 && base.LastError() == alreadySo ? 0 : result;
    }

    qivmme::ViEBase& base;
    qivmme::ViECodec& codec;
    qivmme::ViEExternalCodec& externalCodec;
    qivmme::ViECapture& capture;
    qivmme::ViEEncryption& encryption;
    qivmme::ViEFile& file;
    qivmme::ViEImageProcess& image;
    qivmme::ViENetwork& network;
    qivmme::ViERender& render;
    qivmme::ViERTP_RTCP& rtp;
};

} // namespace rtc::mvd
