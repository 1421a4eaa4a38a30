#pragma once

#include "rtc/media/rate/SendOptimizer.h"

#include <vector>

namespace qivmme {

/// An encoder and an RTP sender that keep what the send optimizer tells them.
struct Steered : OptimizedEncoder, OptimizedSender {
    int setMode(BitrateMode newMode) override {
        mode = newMode;
        return 0;
    }
    void setRates(uint32_t newKbps, uint32_t newFrameRate) override {
        kbps = newKbps;
        frameRate = newFrameRate;
    }
    int setChannelParameters(uint8_t, uint32_t) override { return 0; }
    void setQpState(int state) override { qpState = state; }
    int setEncodeSize(uint32_t, EncodeSize newSize, int) override {
        size = newSize;
        return 0;
    }
    void reduceCapture() override { ++captureReductions; }

    SentRates setProtection(const Protection& newProtection) override {
        protection = newProtection;
        return sent;
    }
    void setApplicationData(uint8_t, rtc::ByteSpan data) override { sendRatio = data[0]; }
    void sendRtcpApp(uint8_t, uint32_t, rtc::ByteSpan data) override {
        announced.emplace_back(data.begin(), data.end());
    }
    void useFixedRate() override { fixedRate = true; }
    void limitTmmbr(uint32_t, uint32_t, float fraction) override { tmmbrLimits.push_back(fraction); }

    SentRates sent;

    BitrateMode mode = BitrateMode::Full;
    uint32_t kbps = 0;
    uint32_t frameRate = 0;
    int qpState = 0;
    EncodeSize size;
    int captureReductions = 0;
    Protection protection;
    int sendRatio = -1;
    std::vector<rtc::Bytes> announced;
    bool fixedRate = false;
    std::vector<float> tmmbrLimits;
};

} // namespace qivmme
