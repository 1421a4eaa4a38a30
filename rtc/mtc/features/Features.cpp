#include "rtc/mtc/features/Features.h"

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

/// They start in this order, and stop in this order too.
constexpr Feature Features[] = {
    {FeatureSpan::Enablers, Mnf_CompStart, [] { Mnf_CompStop(); }},
    {FeatureSpan::Enablers, Rse_EnbStart, Rse_EnbStop},
    {FeatureSpan::Enablers, Rme_EnbStart, Rme_EnbStop},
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
