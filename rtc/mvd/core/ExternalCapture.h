#pragma once

#include "rtc/mvd/core/Vie.h"

namespace rtc::mvd {

/// A source whose pictures the application hands over one by one.
class ExternalCapture {
public:
    enum PixelFormat : uint32_t { Rgb24 = 1, I420 = 2 };

    explicit ExternalCapture(qivmme::ViECapture& capture) : _capture(capture) {}
    ~ExternalCapture() { stop(); }
    ExternalCapture(const ExternalCapture&) = delete;
    ExternalCapture& operator=(const ExternalCapture&) = delete;

    bool isStarted() const { return _id != NoCapture; }
    int id() const { return _id; }

    int start(int width, int height);
    void stop();
    /// It must be started. `timeMs` is on the stack's monotonic clock; 0 means now.
    int push(int width, int height, ByteSpan picture, uint32_t format, int64_t timeMs);

private:
    qivmme::ViECapture& _capture;
    int _id = NoCapture;
    std::shared_ptr<qivmme::ViEExternalCapture> _sink;
};

} // namespace rtc::mvd
