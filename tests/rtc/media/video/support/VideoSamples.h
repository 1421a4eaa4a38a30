#pragma once

#include "rtc/media/api/VideoTypes.h"
#include "rtc/media/devices/video/I420Frame.h"

namespace support {

constexpr int H263PayloadType = 34;
constexpr int PlainPayloadType = 121;
constexpr int Vp8PayloadType = 122;
constexpr int LayeredPayloadType = 125;
constexpr int RedPayloadType = 124;
constexpr int FecPayloadType = 123;

/// Plain H.264 at 30 frames a second and a fixed rate.
qivmme::VideoCodec plainCodec(int width, int height, uint32_t kbps);
qivmme::VideoCodec vp8Codec(int width, int height, uint32_t kbps);

qivmme::VideoCodec h263Codec(int width, int height, uint32_t kbps);

/// The lowest `layers` of a room's 160x90 and 320x180 at 15 frames a second and 640x360 at 30, with four temporal ones.
qivmme::VideoCodec roomCodec(int layers = 3);

/// The peak signal-to-noise ratio over all planes, in dB.
double psnr(const qivmme::I420Frame& a, const qivmme::I420Frame& b);

/// With the grain of a camera's sensor. A drawn picture alone is too easy to use up a bit rate.
qivmme::I420Frame grainy(qivmme::I420Frame frame, unsigned seed);

/// One luma all over, and no colour.
qivmme::I420Frame flatPicture(int width, int height, uint8_t luma);

} // namespace support
