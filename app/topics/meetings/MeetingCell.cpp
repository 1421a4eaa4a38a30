#include "app/data/Purchase.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/topics/MeetingFactsView.h"

namespace mirovo {

namespace {

/// A meeting that is booked, asked for or on offer, with the button for its next step.
class MeetingCell : public ItemCell<Purchase> {
public:
    MeetingCell() {
        action("touchHead:", [this] { ModelCenter::sharedCenter().headImageCommand.execute(item()->sellerId()); });
        action("touchJoin:", &MeetingCell::join);
        action("touchNotSuitable:", [this] {
            const ModelCenter& center = ModelCenter::sharedCenter();
            (item()->isCancel().toBool() ? center.cancelTopic : center.refreshHost).execute(item());
        });
    }

private:
    void showItem(const Purchase& meeting) override {
        _headBtn->setBackgroundImageWithUrl(meeting.photoUrl(), "item_avatar_default");
        _nameLabel->setText(meeting.sellerName());
        _identityLabel->setText(meeting.aboutMe());
        _titleLabel->setText(meeting.title());
        _factsView->setFacts(meeting.time(), meeting.talkTime(), meeting.roomQty());
        _notSuitableBtn->setVisible(meeting.type().toBool());
        switch (meeting.state()) {
        case MeetingState::Coming:
            return showState("待开聊", theme::Accent, "进入聊天室");
        case MeetingState::Running:
            return showState("聊天中", theme::Price, "进入聊天室");
        case MeetingState::Waiting:
            return showState("等待中", theme::HintText, "查看话题");
        case MeetingState::Payable:
            return showState("可预约", theme::HintText, "预约");
        }
        showState("可预约", theme::HintText, {});
    }

    void showState(const QString& text, const QColor& color, const QString& nextStep) {
        _stateLabel->setText(text);
        _stateLabel->setTextColor(color);
        _joinBtn->setTitle(nextStep);
        // A host finds their own offers in the public list too.
        _joinBtn->setHidden(nextStep.isEmpty() ||
                            (item()->state() == MeetingState::Payable && isLoginUser(item()->sellerId())));
    }

    void join() {
        const ModelCenter& center = ModelCenter::sharedCenter();
        if (item()->state() == MeetingState::Waiting)
            center.messageTopicCommand.execute(topicWithId(item()->purchaseTopicId()));
        else if (item()->state() == MeetingState::Payable)
            center.toPayCommand.execute(item());
        else
            center.toConferenceCommand.execute(item());
    }

    Outlet<Button> _headBtn{this, "headBtn"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _identityLabel{this, "identityLabel"};
    Outlet<Label> _stateLabel{this, "stateLabel"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<MeetingFactsView> _factsView{this, "factsView"};
    Outlet<Button> _notSuitableBtn{this, "notSuitableBtn"};
    Outlet<Button> _joinBtn{this, "joinBtn"};
};

MIROVO_REGISTER(MeetingCell);

} // namespace

} // namespace mirovo
