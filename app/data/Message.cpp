#include "app/data/Message.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Message::fields() const {
    static constexpr Field Table[] = {
        field<&Message::messageId>("qid"),
        field<&Message::userId>("user_id"),
        field<&Message::createTime>("create_time"),
        field<&Message::topic>("topic"),
        field<&Message::tipStr>("tip"),
        field<&Message::messageType>("type"),
        field<&Message::messageStatus>("status_bespeak"),
        field<&Message::bookContent>("content"),
    };
    return Table;
}

Signal<Message::Listing> Message::messageListWithPageNum(int pageNum) {
    return api::XKApiTopicMyNotice(pageNum).tryMap([](const QJsonValue& payload) -> Result<Listing> {
        const auto messages = mapModels<Message>(payload["list"]);
        if (!messages)
            return messages.error();
        const auto page = mapModel<Page>(payload["page"]);
        if (!page)
            return page.error();
        return Listing(*messages, *page);
    });
}

} // namespace mirovo
