#include "rtc/mvc/MvcProvisioning.h"

#include "rtc/mme/MmeProvision.h"
#include "rtc/mvc/Mvc.h"

int Mme_ApplyAudioGlobalCfg() {
    Mvc_DspSetAecMode(Mme_CfgValueId("audio.aec.mode"));
    Mvc_DspSetAecEnable(Mme_CfgGetBool("audio.aec.enable"));
    Mvc_DspSetAgcMode(Mme_CfgValueId("audio.agc.mode"));
    Mvc_DspSetAgcEnable(Mme_CfgGetBool("audio.agc.enable"));
    Mvc_DspSetAnrMode(Mme_CfgValueId("audio.anr.mode"));
    Mvc_DspSetAnrEnable(Mme_CfgGetBool("audio.anr.enable"));
    return ZOS_OK;
}

int Mme_ApplyAudioStrmCfg(MVC_STREAM_ID id) {
    Mvc_RtcpEnableMux(id, Mme_CfgGetBool("audio.rtcp.mux"));
    Mvc_DspSetVadMode(id, Mme_CfgValueId("audio.vad.mode"));
    Mvc_DspSetVadEnable(id, Mme_CfgGetBool("audio.vad.enable"));
    Mvc_DspSetRxAgcMode(id, Mme_CfgValueId("audio.rx_agc.mode"));
    Mvc_DspSetRxAgcTgt(id, Mme_CfgGetUint("audio.rx_agc.target"));
    Mvc_DspSetRxAgcEnable(id, Mme_CfgGetBool("audio.rx_agc.enable"));
    Mvc_DspSetRxAnrMode(id, Mme_CfgValueId("audio.rx_anr.mode"));
    Mvc_DspSetRxAnrEnable(id, Mme_CfgGetBool("audio.rx_anr.enable"));
    Mvc_TptEnableNack(id, Mme_CfgGetBool("audio.nack"));
    return ZOS_OK;
}
