#include "rtc/sessions/rse/conference/Invitations.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/sessions/rse/conference/ConfUri.h"

using Common::StrStrMap;

namespace rtc::rse {
namespace {

void post(const char* name, Json info, const std::string& uri, const StrStrMap& notice) {
    info.set(MtcConfUriKey, uri);
    info.set(MtcConfNumberKey, propertyOf(notice, kRseConfNumberKey).toLong(0));
    info.set(MtcConfTitleKey, propertyOf(notice, kRseConfTitleKey).str());
    info.set(MtcConfIsVideoKey, propertyOf(notice, kRseConfVideoKey) == "1");
    info.set(MtcConfUserUriKey, propertyOf(notice, NoticeSenderKey).str());
    Rsd_EnbLeaveNtfnM(name, 0, std::move(info));
}

void onInvitation(const std::string& uri, const StrStrMap& notice) {
    if (!notice.contains(MtcConfPartpLstKey))
        return rseLog.error("RseConfMsgReciver invalid conf string PartpLst.");
    const std::string text = notice.at(MtcConfPartpLstKey).str();
    const auto participants = Json::parse(text);
    if (!participants)
        return rseLog.error("RseConfMsgReciver invalid conf json PartpLst.");
    rseLog.info("ConfMsg invite:%s.", text.c_str());
    Json info = Json::object({{MtcConfPartpLstKey, *participants}});
    if (notice.contains(kRseConfPwdKey))
        info.set(MtcConfPasswordKey, notice.at(kRseConfPwdKey).str());
    post(MtcConfInviteReceivedNotification, info, uri, notice);
}

} // namespace

void onNotice(const StrStrMap& notice, const Common::Stream&) {
    if (!notice.contains(NoticeKindKey))
        return rseLog.error("RseConfMsgReciver invalid message.");
    const auto uri = Rse_ConfUri(notice);
    if (!uri)
        return rseLog.error("RseConfMsgReciver invalid conf uri protocol.");

    const Common::String& kind = notice.at(NoticeKindKey);
    const int declined = MTC_CONF_REASON_DECLINED;
    if (kind == "invite") {
        onInvitation(*uri, notice);
    } else if (kind == "decline") {
        rseLog.info("ConfMsg decline.");
        post(MtcConfInviteDidFailNotification,
             Json::object({{MtcConfEventKey, int(MTC_CONF_EVENT_INVITE)}, {MtcConfReasonKey, declined}}), *uri, notice);
    } else if (kind == "cancel") {
        rseLog.info("ConfMsg cancel.");
        post(MtcConfCancelReceivedNotification, Json::object({{MtcConfReasonKey, declined}}), *uri, notice);
    } else {
        rseLog.error("RseConfMsgReciver invalid conf notify.");
    }
}

} // namespace rtc::rse
