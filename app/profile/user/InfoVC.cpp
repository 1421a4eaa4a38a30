#include "app/profile/user/InfoVC.h"

#include "app/data/Topic.h"
#include "app/profile/records/Record.h"
#include "app/shell/cells/SectionTitleView.h"
#include "app/shell/cells/SingleTitleCell.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/social/SocialService.h"
#include "app/ui/tables/StretchHeader.h"

namespace mirovo {

MIROVO_REGISTER(InfoVC);

namespace {

constexpr int TopicsShown = 2;
const QString TopicsTitle = "话题";

} // namespace

InfoVC::InfoVC(const Route& route) : _userId(route.userId) {
    action("touchFollow:", &InfoVC::toggleFollow);
    action("touchOrder:", [this] {
        if (requireLogin(*this))
            open(*this, route::ProposeTime{_userId});
    });
}

void InfoVC::viewDidLoad() {
    StaticTableViewController::viewDidLoad();
    setStretchHeader(*tableView, *_headView, *_headView->bgImageView);
    navigationBar().setTranslucent(true);
    setBarOpaque(false);
    _shareBtn = &navigationBar().addRightButton({}, "icn_share", [this] { share(); });
    // The answer to a tap on "follow" may come only after the page has been left and opened anew.
    fillWhileShown(*this, ModelCenter::sharedCenter().refreshList, [this] {
        _refresh = User::userDetailWithToUserId(_userId).listen([this](const Ref<User>& user) { setUser(user); });
    });
    ModelCenter::sharedCenter().followLoginUser(&User::userId).distinct().subscribe(bag(), [this] { followLogin(); });
}

void InfoVC::followLogin() {
    // Whom the last user followed says nothing about the next one.
    _refresh.dispose();
    if (_user)
        _user->ifFocus = Number();
    updateControls();
    load();
}

void InfoVC::load() {
    const auto loading = User::userDetailWithToUserId(_userId).flatMap([this](const Ref<User>& user) {
        setUser(user);
        return user->hasHostPage() ? firstTopics() : Signal<Refs<Topic>>::just({});
    });
    const auto shown = whileLoading(showingLoadState(loading, [this] { load(); }));
    _load = shown.listen([this](const Refs<Topic>& topics) { showRows(topics); },
                         unlessLoginIsWanted(Alert::reporter("获取数据出错")));
}

Signal<Refs<Topic>> InfoVC::firstTopics() const {
    return Topic::myTopicListWithUserId(_userId, 1, TopicsShown).orElse({});
}

void InfoVC::setUser(const Ref<User>& user) {
    _user = user;
    _headView->setUser(*user);
    updateControls();
}

std::vector<TableViewModel::Entry> InfoVC::hostRows() {
    std::vector<TableViewModel::Entry> rows{"", NINibCellObject::objectWithNib("TagCell", _user)};
    if (!_topics.empty())
        rows.emplace_back(TopicsTitle);
    for (const Ref<Topic>& topic : _topics)
        rows.emplace_back(actions().attachToObject(NINibCellObject::objectWithNib("HostTopicCell", topic),
                                                   [this, topic] { open(*this, route::TopicDetail{topic}); }));
    rows.emplace_back("关于我");
    if (!_user->sign().isEmpty())
        rows.emplace_back(NINibCellObject::objectWithNib(
            "SingleTitleCell", TitleObject{_user->sign(), theme::PrimaryText, theme::font(13)}));
    const auto addRecords = [&rows](const QString& title, const auto& entries) {
        rows.emplace_back(title);
        for (const auto& entry : entries)
            rows.emplace_back(NINibCellObject::objectWithNib("DetailTitleCell", Record(entry)));
    };
    addRecords("教育经历", _user->educations());
    addRecords("工作经历", _user->jobs());
    return rows;
}

void InfoVC::showRows(const Refs<Topic>& topics) {
    _topics = topics;
    const bool isHost = _user->hasHostPage();
    tableView->setSeparatorColor(isHost ? theme::Separator : theme::Clear);
    setDataSource(isHost ? makeModel(hostRows())
                         : makeModel({NINibCellObject::objectWithNib("UserInfoSimpleCell", _user),
                                      NINibCellObject::objectWithNib("TagCell", _user)}));
    tableView->reloadData();
}

double InfoVC::heightForHeaderInSection(int section) {
    const QString title = dataSource()->titleForHeaderInSection(section);
    return title.isEmpty() ? 0 : title == TopicsTitle ? 44 : 39;
}

QWidget* InfoVC::viewForHeaderInSection(int section) {
    const QString title = dataSource()->titleForHeaderInSection(section);
    SectionTitleView* header = SectionTitleView::make(title);
    if (title == TopicsTitle && _topics.size() > 1)
        header->setMoreButton("全部话题", [this] { open(*this, route::HostTopics{_userId}); });
    return header;
}

void InfoVC::updateControls() {
    const bool isHost = _user && _user->hasHostPage();
    _shareBtn->setVisible(isHost);
    _orderView->setVisible(isHost && !isLoginUser(_userId));
    _followBtn->setEnabled(ModelCenter::sharedCenter().loginUser() != nullptr);
    _followBtn->setSelected(_user && _user->ifFocus().toBool());
}

void InfoVC::scrollViewDidScroll(double offset) {
    setBarOpaque(offset > _headView->height() - NavigationBar::BarHeight);
}

void InfoVC::setBarOpaque(bool opaque) {
    if (std::exchange(_isBarOpaque, opaque) == opaque)
        return;
    navigationBar().setBackgroundImage(opaque ? QImage() : imageNamed("bg_course_head"));
    setTitle(opaque && _user ? _user->name() : QString());
}

StatusBarStyle InfoVC::preferredStatusBarStyle() const {
    return _isBarOpaque ? StatusBarStyle::Default : StatusBarStyle::LightContent;
}

void InfoVC::toggleFollow() {
    // It would still tell of the state before.
    _refresh.dispose();
    submit(_user->ifFocus().toBool() ? _user->unFollowUserWithId(_userId) : _user->followUserWithId(_userId), [this] {
        ModelCenter::sharedCenter().refreshList.execute();
        updateControls();
        Alert::show(_user->ifFocus().toBool() ? "关注成功" : "取消关注成功", QString(), "好的");
    });
}

void InfoVC::share() {
    SocialService::shareWithlink(_user->link(), QString("【Mirovo】%1 约你视频聊天啦，快Mirovo见吧").arg(_user->name()),
                                 _user);
}

} // namespace mirovo
