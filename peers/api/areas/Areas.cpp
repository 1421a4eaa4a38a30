#include "peers/api/areas/Areas.h"

namespace peers {

Endpoints allEndpoints() {
    Endpoints all;
    for (const auto area :
         {accountEndpoints, activityEndpoints, attachmentEndpoints, bookingEndpoints, careerEndpoints, commentEndpoints,
          fansEndpoints, feedbackEndpoints, moneyEndpoints, noticeEndpoints, orderEndpoints, paymentEndpoints,
          profileEndpoints, siteEndpoints, tagEndpoints, timesEndpoints, topicEndpoints, videoEndpoints})
        std::ranges::move(area(), std::back_inserter(all));
    return all;
}

} // namespace peers
