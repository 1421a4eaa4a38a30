#include "app/data/Message.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/routes/Purchases.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

namespace {

bool hasRow(const Ref<Message>& message) {
    const int type = message->messageType().toInt();
    return type >= int(MessageType::Bought) && type <= int(MessageType::HostApproved);
}

/// The service's notices: purchases, reminders, and booking requests with their answers.
class MessageListVC : public PagedListVC<Message> {
public:
    MessageListVC()
        : PagedListVC({.cellNib = "MessageCell",
                       .title = "我的消息",
                       .emptyText = "还没有消息",
                       .estimatedRowHeight = 160,
                       .isPersonal = true,
                       .isFedByOthers = true,
                       .idOf = [](const Message& message) { return message.messageId(); }}) {}

private:
    Signal<Refs<Message>> loadPage(int number) override {
        // Whoever reads further down doesn't see the newest.
        const auto tellThatTheyAreRead = [this, number] {
            if (number == 1 && isAtTop())
                ModelCenter::sharedCenter().unreadMessagesSignal.send(0);
        };
        return Message::messageListWithPageNum(number)
            .map([](const Message::Listing& listing) { return listing.first; })
            .onValue(tellThatTheyAreRead);
    }

    // Filtered here and not in the load, where a page of unknown notices would pass for the end of the list.
    void handleDataWithList(const Page& page, int number) override {
        Page known;
        std::ranges::copy_if(page, std::back_inserter(known), hasRow);
        PagedListVC::handleDataWithList(known, number);
    }

    void viewDidLoad() override {
        PagedListVC::viewDidLoad();
        ModelCenter& center = ModelCenter::sharedCenter();
        fillWhileShown(*this, center.messageRefresh, [this] {
            // The row shows its answer already, and new messages would push it away from the reader.
            if (isAtTop())
                reload();
        });
        fillWhileShown(*this, center.publishTopicCommand, [this] { open(*this, route::PublishTopic{}); });
        fillWhileShown(*this, center.toPayCommand, [this](const std::any& row) {
            const auto message = std::any_cast<Ref<Message>>(row);
            const BookTimes& slot = orEmpty(orEmpty(message->bookContent()).times());
            orderAndPay(*this, Order::bookOrderWithId(message->messageId(), slot.timeID()));
        });
        reloadOnReturn();
    }
};

MIROVO_REGISTER(MessageListVC);

} // namespace

} // namespace mirovo
