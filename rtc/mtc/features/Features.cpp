#include "rtc/mtc/features/Features.h"

#include "rtc/mtc/MtcUser.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/mtc/features/CallStatistics.h"
#include "rtc/mtc/features/InstantMessages.h"
#include "rtc/mtc/features/RelationNotices.h"
#include "rtc/mtc/features/ServiceNotices.h"
#include "rtc/sessions/mnf/Mnf.h"
#include "rtc/sessions/rme/Rme.h"
#include "rtc/sessions/rse/Rse.h"

#include <array>
#include <utility>

namespace rtc::mtc {
namespace {

/// A feature logs its own failure to start, and is stopped all the same.
struct Feature {
    FeatureSpan span;
    int (*start)();
    void (*stop)();
};

int startSessionEnabler() {
    return Rse_EnbStart({.userName = Mtc_UeDbGetId(MTC_USER_ID_USERNAME).value_or("-"),
                         .tempFolder = Mtc_ProfGetTempDir(),
                         .setLastReason = Mtc_SetLastReason});
}

/// They start in this order, and stop in this order too.
constexpr Feature Features[] = {
    {FeatureSpan::Client, Mtc_StsInit, Mtc_StsDestroy},
    {FeatureSpan::Enablers, startSessionEnabler, Rse_EnbStop},
    {FeatureSpan::Enablers, Rme_EnbStart, Rme_EnbStop},
    {FeatureSpan::Enablers, Mnf_CompStart, [] { Mnf_CompStop(); }},
    {FeatureSpan::Login, Mtc_DiagInit, Mtc_DiagDestroy},
    {FeatureSpan::Login, Mtc_ImInit, Mtc_ImDestroy},
    {FeatureSpan::Login, Mtc_DsrInit, Mtc_DsrDestroy},
    {FeatureSpan::Login, Mtc_UeRelationPreemptInit, Mtc_UeRelationPreemptDestroy},
};

constinit std::array<bool, 3> hasBegun{};

void setBegun(FeatureSpan span, bool begun) {
    if (std::exchange(hasBegun[size_t(span)], begun) == begun)
        return;
    for (const Feature& feature : Features) {
        if (feature.span == span)
            begun ? void(feature.start()) : feature.stop();
    }
}

} // namespace

void startFeatures(FeatureSpan span) {
    setBegun(span, true);
}

void stopFeatures(FeatureSpan span) {
    setBegun(span, false);
}

} // namespace rtc::mtc
