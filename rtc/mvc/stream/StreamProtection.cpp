#include "rtc/mvc/stream/StreamProtection.h"

#include "rtc/mme/common/ModuleCall.h"
#include "rtc/mvc/engine/Codecs.h"

namespace rtc::mvc {

using qivmme::FecMode;

int StreamProtection::RedEnable(bool enable, int payloadType) {
    _redEnable = enable;
    if (payloadType >= 0)
        _redPayloadType = payloadType;
    if (!_channel.isLive()) {
        mvcLog.info("%s set red %s pl %d when suspend.", __func__, enableOrDisable(enable), _redPayloadType);
        return ZOS_OK;
    }

    _redEnable = enable && _codecTakesRedundancy;
    mvcLog.info("%s set red %s pl %d.", __func__, enableOrDisable(_redEnable), _redPayloadType);
    const int code = _redEnable ? _rtp.SetFECStatus(_channel.number, FecMode::WithVideo, _redPayloadType)
                                : _rtp.SetFECStatus(_channel.number, FecMode::Off, -1);
    if (failed(code, "MvcwEngine::RedEnable set fec status."))
        return ZOS_FAILED;
    _channel.text.setSwitch(row::FecRed, _redEnable);
    if (!_redEnable)
        return ZOS_OK;

    auto red = findEngineCodec(_channel.engine.codec(), "red");
    if (!red)
        return refuse("get RED codec failed.");
    if (_redPayloadType > 0)
        red->payloadType = _redPayloadType;
    _channel.engine.codec().SetRecPayloadType(_channel.number, *red);
    return ZOS_OK;
}

int StreamProtection::FecEnableX(bool enable, int payloadType) {
    if (_rtp.SetFECStatus(_channel.number, enable ? FecMode::WithVideo : FecMode::Off, payloadType) != 0)
        return ZOS_FAILED;
    _channel.text.setSwitch(row::FecRed, enable);
    _redEnable = enable;
    _redPayloadType = payloadType;
    return ZOS_OK;
}

int StreamProtection::TptEnableNack(bool enable) {
    _nackEnable = enable;
    if (_channel.isLive()) {
        _rtp.SetNACKFECStatus(_channel.number, enable);
        _channel.text.setSwitch(row::Nack, enable);
    } else {
        mvcLog.info("%s set nack %s", __func__, enableOrDisable(enable));
    }
    return ZOS_OK;
}

int StreamProtection::NotifyVideoStatus(bool videoActive) {
    _videoActive = videoActive;
    if (_redEnable)
        _rtp.SetFECStatus(_channel.number, videoActive ? FecMode::WithVideo : FecMode::WithoutVideo, _redPayloadType);
    return ZOS_OK;
}

} // namespace rtc::mvc
