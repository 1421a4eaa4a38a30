#pragma once

#include "rtc/media/api/Transport.h"
#include "rtc/mvd/MvdCodec.h"
#include "rtc/mvd/MvdTransport.h"

namespace rtc::mvd {

/// How a stream encodes. All of it outlasts a suspension.
struct CodingSettings {
    /// 0 until one is chosen.
    uint32_t sendPayload = 0;
    std::string externalCodec;

    bool ars = false;
    MvdArsParm range;
    bool resize = false;
    bool cpuControl = false;
    int cpuTarget = 80;
    bool frameRateControl = false;
    /// 0 prefers a sharp picture to a fluent one.
    uint32_t qualityMode = 0;
    bool saveBitrate = false;

    bool color = false;
    bool brightness = false;
    bool contrast = false;
    bool concealment = false;
    bool adaptiveAspect = true;
    float aspectRatio = 0;
    bool rpsi = false;
    bool smallNalu = false;
};

/// How a stream's packets travel. All of it outlasts a suspension.
struct TransportSettings {
    static constexpr uint8_t DefaultRedPayload = 124;
    static constexpr uint8_t DefaultFecPayload = 123;

    std::string localIp;
    uint16_t localPort = 0;
    std::string remoteIp;
    uint16_t remoteRtpPort = 0;
    uint16_t remoteRtcpPort = 0;
    /// 0 until it is set.
    uint32_t mtu = 0;
    qivmme::LinkLimits limits;
    uint32_t longTimeoutSeconds = 20;
    uint32_t shortTimeoutSeconds = 5;
    /// By the types of Mvd_RtpSetExt; 0 is off.
    std::array<uint8_t, 5> extensionIds{};

    bool rtcp = true;
    bool rtcpMux = false;
    bool fir = false;
    bool tmmbr = false;
    bool keyRequestNotify = false;
    uint32_t keyIntervalMs = 10'000;
    uint32_t keyRepeat = 0;

    bool nack = false;
    int32_t nackLowRttMs = 100;
    int32_t nackHighRttMs = 300;
    bool rtx = false;
    uint8_t rtxPayload = 0;
    bool red = false;
    uint8_t redPayload = DefaultRedPayload;
    uint8_t fecPayload = DefaultFecPayload;
    MvdRedParm redParm;
    bool reliableUdp = false;
};

} // namespace rtc::mvd
