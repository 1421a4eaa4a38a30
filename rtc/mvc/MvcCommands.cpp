#include "rtc/mvc/MvcCommands.h"

#include "rtc/mme/common/FlatCommands.h"
#include "rtc/mvc/Mvc.h"

namespace rtc {

CommandTable voiceCommands() {
    using Codec = MvcCdcCfg;
    return {
        {"Mvc_Open", openCommand(Mvc_Open)},
        {"Mvc_GetStatistics", textCommand(Mvc_GetStatistics)},
        {"Mvc_GetCdc", getCodecCommand(Mvc_GetCdc, &Codec::packetTime, &Codec::bitRate, &Codec::payloadType)},
        {"Mvc_SetCdc",
         setCodecCommand(Mvc_GetCdc, Mvc_SetCdc, &Codec::packetTime, &Codec::bitRate, &Codec::payloadType)},
        {"Mvc_Close", streamCommand(Mvc_Close)},
        {"Mvc_SetRecv", streamCommand(Mvc_SetRecv)},
        {"Mvc_SetSend", streamCommand(Mvc_SetSend)},
        {"Mvc_SetRec", streamCommand(Mvc_SetRec)},
        {"Mvc_SetPlay", streamCommand(Mvc_SetPlay)},
        {"Mvc_SetRmtAddr", streamCommand(Mvc_SetRmtAddr)},
        {"Mvc_SetSendPayload", streamCommand(Mvc_SetSendPayload)},
        {"Mvc_SndSendStartX", streamCommand(Mvc_SndSendStartX)},
        {"Mvc_TptSetLimit", streamCommand(Mvc_TptSetLimit)},
        {"Mvc_DspSetVadEnable", streamCommand(Mvc_DspSetVadEnable)},
        {"Mvc_RedEnable", streamCommand(Mvc_RedEnable)},
        {"Mvc_DspSetRxAgcTgt", streamCommand(Mvc_DspSetRxAgcTgt)},
        {"Mvc_SpkSetScale", streamCommand(Mvc_SpkSetScale)},
        {"Mvc_RtcpEnableMux", streamCommand(Mvc_RtcpEnableMux)},
        {"Mvc_ArsEnable", streamCommand(Mvc_ArsEnable)},
        {"Mvc_ArsSetParm", streamCommand(Mvc_ArsSetParm)},
        {"Mvc_DspSetAecMode", plainCommand(Mvc_DspSetAecMode)},
        {"Mvc_DspSetAecEnable", plainCommand(Mvc_DspSetAecEnable)},
        {"Mvc_DspSetAnrMode", plainCommand(Mvc_DspSetAnrMode)},
        {"Mvc_DspSetAnrEnable", plainCommand(Mvc_DspSetAnrEnable)},
        {"Mvc_DspSetAgcTgt", plainCommand(Mvc_DspSetAgcTgt)},
        {"Mvc_DspSetAgcEnable", plainCommand(Mvc_DspSetAgcEnable)},
    };
}

} // namespace rtc
