#include "rtc/mdm/Capabilities.h"
#include "rtc/mdm/MdmStore.h"
#include "rtc/mvd/Mvd.h"

#include <algorithm>

using namespace rtc::mdm;

int Mdm_ApplyVideoParms(MdmVideoCaps* caps, uint32_t videoStream, const std::string& codecName) {
    constexpr uint32_t LowestBitRate = 10'000;
    if (!caps || (caps->width == 0 && caps->height == 0))
        return ZOS_OK;
    const uint32_t needed = Capabilities(*currentParameters()).bitRateFor(*caps);
    caps->bitRate = caps->bitRate > 0 ? std::min(caps->bitRate, needed) : needed;

    if (MvdCdcCfg codec; Mvd_GetCdc(videoStream, codecName, codec) == ZOS_OK) {
        codec.iBitRate = 0;
        codec.iFrameRate = caps->frameRate;
        codec.iXRes = caps->width;
        codec.iYRes = caps->height;
        Mvd_SetCdc(videoStream, codec);
    }
    const uint32_t highestBitRate = std::min(caps->bitRate, UINT32_MAX / 1000) * 1000;
    if (Mvd_ArsSetEnable(videoStream, true) == ZOS_OK)
        Mvd_ArsSetParm(videoStream, LowestBitRate, highestBitRate, 1, caps->frameRate);
    return ZOS_OK;
}
