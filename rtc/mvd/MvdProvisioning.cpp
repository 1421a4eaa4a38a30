#include "rtc/mvd/MvdProvisioning.h"

#include "rtc/mme/MmeProvision.h"
#include "rtc/mvd/Mvd.h"

int Mme_ApplyVideoGlobalCfg() {
    return ZOS_OK;
}

int Mme_ApplyVideoStrmCfg(MVD_STREAM_ID id) {
    Mvd_RtcpEnableMux(id, Mme_CfgGetBool("video.rtcp.mux"));
    Mvd_ArsSetEnable(id, Mme_CfgGetBool("video.ars"));
    Mvd_ArsEnableResize(id, Mme_CfgGetBool("video.ars.resize"));
    Mvd_ArsEnableCpuCtrl(id, Mme_CfgGetBool("video.ars.cpu.ctrl"));
    Mvd_ArsSetCpuCtrlTgt(id, Mme_CfgGetUint("video.ars.cpu.ctrl.target"));
    Mvd_ArsEnableFrCtrl(id, Mme_CfgGetBool("video.ars.fr.ctrl"));
    Mvd_ArsEnableBem(id, Mme_CfgGetBool("video.ars.bem"));
    Mvd_EnhanceColor(id, Mme_CfgGetBool("video.color.enhancement"));
    Mvd_EnhanceBrightness(id, Mme_CfgGetBool("video.bright.enhancement"));
    Mvd_EnhanceContrast(id, Mme_CfgGetBool("video.contrast.enhancement"));
    Mvd_TptEnableNack(id, Mme_CfgGetBool("video.nack"));
    Mvd_TptSetNackParam(id, Mme_CfgGetUint("video.nack.low.rtt"), Mme_CfgGetUint("video.nack.high.rtt"));
    Mvd_TptEnableFir(id, Mme_CfgGetBool("video.fir"));
    Mvd_TptEnableTmmbr(id, Mme_CfgGetBool("video.tmmbr"));
    Mvd_TptEnableRpsi(id, Mme_CfgGetBool("video.ref.pic.sel"));
    Mvd_TptEnableSmallNalu(id, Mme_CfgGetBool("video.small_nalu"));
    Mvd_TptSetKeyInterval(id, Mme_CfgGetUint("video.key.interval"));
    Mvd_TptSetKeyRepeat(id, Mme_CfgGetUint("video.key.repeat"));
    Mvd_ConcealError(id, Mme_CfgGetBool("video.error.conceal"));
    return ZOS_OK;
}
