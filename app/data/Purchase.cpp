#include "app/data/Purchase.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields Purchase::fields() const {
    static constexpr Field Table[] = {
        field<&Purchase::purchaseTopicId>("topic_id"),
        field<&Purchase::sellerId>("seller_id"),
        field<&Purchase::timeId>("time_id"),
        field<&Purchase::orderId>("id"),
        field<&Purchase::title>("title"),
        field<&Purchase::sellerName>("name"),
        field<&Purchase::aboutMe>("id_auth"),
        field<&Purchase::photoUrl>("upfile"),
        field<&Purchase::time>("time"),
        field<&Purchase::talkTime>("length"),
        field<&Purchase::roomQty>("number"),
        field<&Purchase::topicStatus>("timestatus"),
        field<&Purchase::isCancel>("is_cancel"),
        field<&Purchase::type>("type"),
    };
    return Table;
}

} // namespace mirovo
