#include "app/base/Dates.h"
#include "app/data/Topic.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/pickers/XKDatePicker.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/text/Wording.h"
#include "app/topics/booking/MeetingTermsView.h"

namespace mirovo {

namespace {

/// A host's topics, of which the guest picks one.
class ChooseTopicVC : public PagedListVC<Topic> {
public:
    ChooseTopicVC(QString sellerId, Handler<Ref<Topic>> onChosen)
        : PagedListVC({.cellNib = "HostTopicCell",
                       .title = "选择话题",
                       .emptyText = "这位Tavren还没有发布话题",
                       .hasSeparators = true}),
          _sellerId(std::move(sellerId)) {
        onRowTap([this, onChosen](const Ref<Topic>& topic) {
            onChosen(topic);
            popSelf();
        });
    }

private:
    static constexpr int PageSize = 10;

    Signal<Refs<Topic>> loadPage(int number) override {
        return Topic::myTopicListWithUserId(_sellerId, number, PageSize);
    }

    QString _sellerId;
};

/// The form with which a guest asks a host for a meeting at a time and a price of their own.
class BookTopicVC : public ViewController {
public:
    using Route = route::ProposeTime;

    explicit BookTopicVC(Route route) : _request(std::move(route)) {
        action("chooseTopic:", &BookTopicVC::chooseTopic);
        action("touchSend:", &BookTopicVC::send);
    }

private:
    void viewDidLoad() override {
        leaveWithUser(*this);
        if (_request.timeLimit)
            _termsView->setEarliestDate(XKDatePicker::getThreeDaysLaterDate());
        if (_request.topic)
            setTopic(_request.topic);
    }

    bool hasUnsavedChanges() const override { return _termsView->isChanged() || !_noteView->text().isEmpty(); }

    void setTopic(const Ref<Topic>& topic) {
        _request.topic = topic;
        _topicRow->setValue(topic->title());
    }

    void chooseTopic() {
        push(loadFromNibFile<ChooseTopicVC>(_request.sellerId, [this](const Ref<Topic>& topic) { setTopic(topic); }));
    }

    void send() {
        const Ref<Topic>& topic = _request.topic;
        if (const QString missing = topic ? _termsView->whatIsMissing() : "请选择话题"; !missing.isEmpty())
            return Alert::show("温馨提示", missing, "好的");
        if (!requireLogin(*this))
            return;
        const Signal<bool> asking = Topic::bookTopicWithId(
            topic->topicId(), _request.sellerId, topic->title(), _termsView->price(),
            formatDate(_termsView->start(), "yyyy-MM-dd HH:mm:ss"), _termsView->minutes(), notNull(_noteView->text()));
        const auto confirm = [this] {
            popSelf();
            Alert::show("预约已发出", "Tavren接受后，会在“我的消息”里通知您支付", "好的");
        };
        submit(asking.onError(reportChange("预约", "我的Mirovo")), confirm, Cover::Page);
    }

    Outlet<ChoiceRow> _topicRow{this, "topicRow"};
    Outlet<MeetingTermsView> _termsView{this, "termsView"};
    Outlet<TextView> _noteView{this, "noteView"};
    Route _request;
};

MIROVO_REGISTER(BookTopicVC);

} // namespace

} // namespace mirovo
