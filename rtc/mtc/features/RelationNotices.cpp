#include "rtc/mtc/features/RelationNotices.h"

#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Immortal.h"

using namespace rtc;

namespace {

struct RelationNotices {
    std::optional<MessageSubscription> subscription;
};

void onRelationPreempt(Common::StrStrMap params, const Common::Stream&) {
    const std::string typeText = params["RelationType"].str();
    const MTC_USER_ID_TYPE type = Mtc_UserIdTypeOf(typeText);
    if (type == MTC_USER_ID_NONE || type == MTC_USER_ID_UID)
        return;
    Mtc_UeDbSetId(type, std::nullopt);
    Rsd_EnbLeaveNtfn(MtcUeRelationshipReleasedNotification, 0,
                     Json::object({{MtcUeIdTypeKey, typeText}, {MtcUeIdKey, params["RelationId"].str()}}));
}

} // namespace

int Mtc_UeRelationPreemptInit() {
    immortal<RelationNotices>().subscription.emplace("User.RelationPreempt", onRelationPreempt);
    return ZOS_OK;
}

void Mtc_UeRelationPreemptDestroy() {
    immortal<RelationNotices>().subscription.reset();
}
