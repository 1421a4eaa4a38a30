#include "app/profile/data/ChangeNameVC.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/NibCell.h"

#include <QLoggingCategory>
#include <QPointer>
#include <QSet>

namespace mirovo {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.profile")

/// A caption above a cloud of tags that can be tapped; its row holds the tags.
class TagsEditorCell : public NibCell {
protected:
    QString loadNibName() const override { return "TagsEditorCell"; }
    /// What a tap asks of the service. The cell may be gone when the answer comes.
    virtual Signal<Unit> change(const Ref<Tag>& tag) = 0;

    void awakeFromNib() override {
        _tagView->tagTapped().subscribe(this,
                                        [this](int index, const QString&) { tagTapped(Ref<Tag>(_shown.at(index))); });
    }

    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<TagView> _tagView{this, "tagView"};
    Refs<Tag> _shown;

private:
    /// The service does it also when the user leaves at once. A second tap meanwhile would only be refused.
    void tagTapped(const Ref<Tag>& tag) {
        const QString id = tag->tagId();
        if (!requireLogin() || _changing.contains(id))
            return;
        _changing.insert(id);
        const auto ended = [cell = QPointer(this), id] {
            if (cell)
                cell->_changing.remove(id);
        };
        change(tag).finally(ended).start([] { ModelCenter::sharedCenter().refreshTags.execute(); });
    }

    /// The ids of those that wait for an answer.
    QSet<QString> _changing;
};

/// The user's own tags; a tap deletes one.
class MyTagsCell : public TagsEditorCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { setTags(row.info<Refs<Tag>>()); }

    void setTags(const Refs<Tag>& tags) {
        _titleLabel->setText(QString("已选择标签(%1/5)").arg(tags.size()));
        _shown = showTags(*_tagView, tags, plainTag(), " X");
    }

    Signal<Unit> change(const Ref<Tag>& tag) override {
        const auto forget = [cell = QPointer(this), id = tag->tagId(), tappedAt = MainQueue::steadyNow()] {
            if (!cell)
                return;
            std::erase_if(cell->_shown, [&id](const Ref<Tag>& each) { return each->tagId() == id; });
            cell->setTags(cell->_shown);
            // The other cloud moves as well when a line of this one goes.
            ignoreNextTaps(*cell->parentWidget(), restAfterTap(tappedAt));
        };
        return tag->deleteTag()
            .onValue(forget)
            .onError([](const Error& error) { qCWarning(log, "err%s", qUtf8Printable(error.displayText())); })
            .toUnit();
    }
};

/// The recommended tags; a tap makes one the user's own.
class EditorTagCell : public TagsEditorCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        _shown = showTags(*_tagView, row.info<Refs<Tag>>());
    }

    Signal<Unit> change(const Ref<Tag>& tag) override {
        return Tag::addTagWithName(tag->name()).onError(Alert::reporter("创建标签失败")).toUnit();
    }
};

/// The user's tags. Every change goes to the service at once, so saving only leaves the screen.
class EditLabelVC : public StaticTableViewController {
public:
    EditLabelVC() {
        action("addclick:", [this] {
            if (requireLogin(*this))
                push(loadFromNibFile<ChangeNameVC>(ChangeNameVC::PersonalType::CustomTag));
        });
        action("touchSaveBtn:", [this] { popSelf(); });
    }

private:
    double heightForHeaderInSection(int /*section*/) override { return 15; }

    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        tableView->setSeparatorColor(theme::Clear);
        fillWhileShown(*this, ModelCenter::sharedCenter().refreshTags, [this] {
            getMyTagsList();
            _isChanging = true;
        });
        showRows();
        // The login may expire under this screen, and somebody else sign in over it.
        ModelCenter::sharedCenter().followLoginUser(&User::userId).distinct().skip(1).subscribe(bag(), [this] {
            _myTags.clear();
            showRows();
            getMyTagsList();
        });
    }

    void viewWillAppear() override {
        _recommendLoad = loadInto(_recommendList, Tag::recommendTags());
        getMyTagsList();
    }

    void getMyTagsList() { _myTagsLoad = loadInto(_myTags, tagsOfLoginUser()); }

    Disposable loadInto(Refs<Tag>& list, const Signal<Refs<Tag>>& call) {
        const auto take = [this, &list](const Refs<Tag>& tags) {
            list = tags;
            showRows();
        };
        return call.listen(
            take, [this](const Error& error) { HUDUtil::showTextView(&view(), "获取失败 " + error.displayText()); });
    }

    int topOfRecommended() const {
        const QWidget* cell = tableView->cellForRow({1, 0});
        return cell ? cell->y() : 0;
    }

    void showRows() {
        const int top = topOfRecommended();
        setDataSource(makeModel({"", NINibCellObject::objectWithNib("MyTagsCell", _myTags), "",
                                 NINibCellObject::objectWithNib("EditorTagCell", _recommendList)}));
        tableView->reloadData();
        // The finger may be on its way to the next tag, which another line of the user's own has pushed down.
        if (std::exchange(_isChanging, false) && topOfRecommended() != top)
            ignoreNextTaps(*tableView, ReactionTime);
    }

    Refs<Tag> _myTags;
    Refs<Tag> _recommendList;
    /// A change of the user's has been made and doesn't show yet.
    bool _isChanging = false;
    Disposable _myTagsLoad;
    Disposable _recommendLoad;
};

MIROVO_REGISTER(MyTagsCell);
MIROVO_REGISTER(EditorTagCell);
MIROVO_REGISTER(EditLabelVC);

} // namespace

} // namespace mirovo
