#include "app/data/BookContent.h"
#include "app/data/Message.h"
#include "app/data/Topic.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/text/Wording.h"
#include "app/shell/topics/MeetingFactsView.h"

namespace mirovo {

namespace {

/// One notice: its sender, its text, the meeting or the request that it is about, and what can be done about it.
class MessageCell : public ItemCell<Message> {
public:
    MessageCell() {
        action("touchHead:", [this] { _center.headImageCommand.execute(_senderId); });
        action("touchTopic:", [this] { _center.messageTopicCommand.execute(topicWithId(content().topicId())); });
        action("touchAgree:", [this] { answer(item(), true); });
        action("touchRefuse:", &MessageCell::askToRefuse);
        action("touchPay:", [this] { _center.toPayCommand.execute(item()); });
        action("touchPublish:", [this] { _center.publishTopicCommand.execute(); });
    }

private:
    MessageType type() const { return MessageType(item()->messageType().toInt()); }
    const BookContent& content() const { return orEmpty(item()->bookContent()); }

    void showItem(const Message& message) override {
        _timeLabel->setText(DateUtil::descriptionFromDate(message.createTime()));
        _topicView->hide();
        _payBtn->setVisible(type() == MessageType::RequestAccepted);
        _publishBtn->setVisible(type() == MessageType::HostApproved);
        showKind();
        message.messageStatus.signal().subscribe(reuseBag(),
                                                 [this](const Number& status) { showAnswer(status.toInt()); });
    }

    void showKind() {
        switch (type()) {
        case MessageType::Bought:
            showPerson(content().buyerId(), "购买");
            return showMeeting(orEmpty(item()->topic()));
        case MessageType::ChatOpened:
            showPerson(content().sellerId(), "开启聊天");
            return showMeeting(orEmpty(item()->topic()));
        case MessageType::Reminder:
            showService("提醒");
            return showMeeting(orEmpty(item()->topic()));
        case MessageType::RequestReminder:
            showService("提醒");
            return showMeeting(orEmpty(content().topic()));
        case MessageType::Requested:
        case MessageType::RequestUnanswered:
            showPerson(content().buyerId(), "发来预约", content().remarks());
            return showRequest();
        case MessageType::RequestAccepted:
        case MessageType::RequestUnpaid:
        case MessageType::RequestRefused:
            showService("预约结果");
            return showRequest();
        case MessageType::Announcement:
        case MessageType::HostApproved:
            return showService("通知");
        }
    }

    void showPerson(const QString& userId, const QString& deed, const QString& text = {}) {
        _headBtn->setBackgroundImageWithUrl(content().avatar(), "item_avatar_default");
        showSender(userId, content().name(), deed, text);
    }

    void showService(const QString& kind) {
        _headBtn->setBackgroundImage(imageNamed("icon_aboutUs_logo"));
        showSender({}, "Mirobi", kind, item()->tipStr());
    }

    void showSender(const QString& userId, const QString& name, const QString& kind, const QString& text) {
        _senderId = userId;
        _headBtn->setEnabled(!userId.isEmpty());
        _nameLabel->setText(name);
        _kindLabel->setText(kind);
        _textLabel->setText(text);
        _textLabel->setHidden(text.isEmpty());
    }

    void showMeeting(const Topic& topic) {
        _factsView->setFacts(topic.actionTime(), topic.talkTime(), topic.number());
        showTopic(topic.title(), {});
    }

    void showRequest() {
        const BookContent& request = content();
        showTopic(request.topicTitile(),
                  QString("%1 · %2\n%3元/次")
                      .arg(DateUtil::stringWithDate(request.expectTime(), "yyyy.MM.dd HH:mm"),
                           DateUtil::stringWithMinutes(request.timeLegth().toInt64()), request.expectPrice()));
    }

    /// Without the terms of a request, the meeting's facts show.
    void showTopic(const QString& title, const QString& terms) {
        _titleLabel->setText(title);
        _termsLabel->setText(terms);
        _termsLabel->setHidden(terms.isEmpty());
        _factsView->setVisible(terms.isEmpty());
        _topicView->setHidden(title.isEmpty() && terms.isEmpty());
    }

    void showAnswer(int status) {
        const bool isOpen = type() == MessageType::Requested && status == 0;
        QString state;
        if (type() == MessageType::Requested && !isOpen)
            state = status == 1 ? "已应邀" : "已拒绝";
        else if (type() == MessageType::RequestUnanswered)
            state = "逾期未处理";
        else if (type() == MessageType::RequestUnpaid)
            state = "逾期未支付";
        _stateLabel->setText(state);
        _agreeBtn->setVisible(isOpen);
        _refuseBtn->setVisible(isOpen);
        _actionsView->setVisible(isOpen || !state.isEmpty() || !_payBtn->isHidden() || !_publishBtn->isHidden());
    }

    // The row may show another message by the time of the answer.
    void askToRefuse() {
        const QString question = questionAbout("拒绝后不能恢复，确定要拒绝吗？", content().topicTitile(),
                                               content().expectTime(), content().name());
        Alert::confirm("拒绝预约", question, "再想想", "确定").subscribe(window(), [message = item()] {
            answer(message, false);
        });
    }

    static void answer(const Ref<Message>& message, bool agree) {
        const ScreenPtr list = keyWindow().visibleViewController();
        const auto answered = [message, agree, list] {
            message->messageStatus = agree ? 1 : 2;
            // A list that was opened anew meanwhile has this message from the service, maybe from before the answer.
            if (list->appearance() == Appearance::Visible)
                ModelCenter::sharedCenter().messageRefresh.execute(agree);
            else
                ModelCenter::sharedCenter().refreshList.execute();
        };
        const auto answering = Topic::agreeBookTopicWithMessageId(message->messageId(), agree);
        list->submit(answering.onError(reportChange("操作", "我的消息")), answered);
    }

    ModelCenter& _center = ModelCenter::sharedCenter();
    QString _senderId;
    Outlet<Button> _headBtn{this, "headBtn"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _kindLabel{this, "kindLabel"};
    Outlet<Label> _timeLabel{this, "timeLabel"};
    Outlet<Label> _textLabel{this, "textLabel"};
    Outlet<Button> _topicView{this, "topicView"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _termsLabel{this, "termsLabel"};
    Outlet<MeetingFactsView> _factsView{this, "factsView"};
    Outlet<View> _actionsView{this, "actionsView"};
    Outlet<Label> _stateLabel{this, "stateLabel"};
    Outlet<Button> _refuseBtn{this, "refuseBtn"};
    Outlet<Button> _agreeBtn{this, "agreeBtn"};
    Outlet<Button> _payBtn{this, "payBtn"};
    Outlet<Button> _publishBtn{this, "publishBtn"};
};

MIROVO_REGISTER(MessageCell);

} // namespace

} // namespace mirovo
