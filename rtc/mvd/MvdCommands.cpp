#include "rtc/mvd/MvdCommands.h"

#include "rtc/mme/common/FlatCommands.h"
#include "rtc/mvd/Mvd.h"

namespace rtc {

CommandTable videoCommands() {
    using Codec = MvdCdcCfg;
    return {
        {"Mvd_Open", openCommand(Mvd_Open)},
        {"Mvd_GetStatistics", textCommand(Mvd_GetStatistics)},
        {"Mvd_GetCdc", getCodecCommand(Mvd_GetCdc, &Codec::iBitRate, &Codec::iFrameRate, &Codec::iXRes, &Codec::iYRes,
                                       &Codec::iPayload)},
        {"Mvd_SetCdc", setCodecCommand(Mvd_GetCdc, Mvd_SetCdc, &Codec::iBitRate, &Codec::iFrameRate, &Codec::iXRes,
                                       &Codec::iYRes, &Codec::iPayload)},
        {"Mvd_Close", streamCommand(Mvd_Close)},
        {"Mvd_ArsSetEnable", streamCommand(Mvd_ArsSetEnable)},
        {"Mvd_ArsEnableResize", streamCommand(Mvd_ArsEnableResize)},
        {"Mvd_TptSetRecv", streamCommand(Mvd_TptSetRecv)},
        {"Mvd_TptSetSend", streamCommand(Mvd_TptSetSend)},
        {"Mvd_ArsEnableBem", streamCommand(Mvd_ArsEnableBem)},
        {"Mvd_RedSetEnable", streamCommand(Mvd_RedSetEnable)},
        {"Mvd_TptEnableNack", streamCommand(Mvd_TptEnableNack)},
        {"Mvd_SetSendPayload", streamCommand(Mvd_SetSendPayload)},
        {"Mvd_ProcStart", streamCommand(Mvd_ProcStart)},
        {"Mvd_SetUniqueName", streamCommand(Mvd_SetUniqueName)},
        {"Mvd_SetRmtAddr", streamCommand(Mvd_SetRmtAddr)},
        {"Mvd_ArsSetParm", streamCommand(Mvd_ArsSetParm)},
        {"Mvd_ArsEnableFrCtrl", streamCommand(Mvd_ArsEnableFrCtrl)},
        {"Mvd_TptEnableTmmbr", streamCommand(Mvd_TptEnableTmmbr)},
        {"Mvd_TptEnableRpsi", streamCommand(Mvd_TptEnableRpsi)},
        {"Mvd_TptEnableFir", streamCommand(Mvd_TptEnableFir)},
        {"Mvd_TptSetKeyInterval", streamCommand(Mvd_TptSetKeyInterval)},
        {"Mvd_RtpSetExt", streamCommand(Mvd_RtpSetExt)},
        {"Mvd_RtcpEnableMux", streamCommand(Mvd_RtcpEnableMux)},
        {"Mvd_ConcealError", streamCommand(Mvd_ConcealError)},
        {"Mvd_TptEnableSmallNalu", streamCommand(Mvd_TptEnableSmallNalu)},
        {"Mvd_CaptureAttach", streamCommand(Mvd_CaptureAttach)},
        {"Mvd_CaptureDetach", streamCommand(Mvd_CaptureDetach)},
        {"Mvd_ProcStop", streamCommand(Mvd_ProcStop)},
        {"Mvd_TptSetLimit", streamCommand(Mvd_TptSetLimit)},
        {"Mvd_FilePlayAsCamera", plainCommand(Mvd_FilePlayAsCamera)},
        {"Mvd_FilePlayStop", plainCommand(Mvd_FilePlayStop)},
    };
}

} // namespace rtc
