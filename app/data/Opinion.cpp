#include "app/data/Opinion.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Opinion::fields() const {
    static constexpr Field Table[] = {
        field<&Opinion::opinionId>("id"),
        field<&Opinion::userId>("user_id"),
        field<&Opinion::sellerId>("seller_id"),
        field<&Opinion::topicId>("topic_id"),
        field<&Opinion::orderNO>("order_no"),
        field<&Opinion::content>("content"),
        field<&Opinion::star>("star"),
        field<&Opinion::topic>("topic"),
        field<&Opinion::user>("user"),
        field<&Opinion::createTime>("create_time"),
        field<&Opinion::updateTime>("update_time"),
    };
    return Table;
}

Signal<Ref<Opinion>> Opinion::shareOpinionWithOrderNO(const QString& orderNO, int star, const QString& content) {
    return api::XKApiCommentCreate(orderNO, content, star).toSaved<Opinion>();
}

Signal<Refs<Opinion>> Opinion::myOpinionsWithPageNum(int pageNum) {
    return api::XKApiCommentMy(pageNum).toList<Opinion>();
}

Signal<Refs<Opinion>> Opinion::getOpinionsWithPageNum(int pageNum) {
    return api::XKApiCommentReceive(pageNum).toList<Opinion>();
}

} // namespace mirovo
