#include "app/profile/data/ChangeNameVC.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/NibCell.h"

#include <QLoggingCategory>

namespace mirovo {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.profile")

/// A caption above a cloud of tags that can be tapped; its row holds the tags.
class TagsEditorCell : public NibCell {
protected:
    QString loadNibName() const override { return "TagsEditorCell"; }
    virtual void tagTapped(const Ref<Tag>& tag) = 0;

    void awakeFromNib() override {
        _tagView->tagTapped().subscribe(this,
                                        [this](int index, const QString&) { tagTapped(Ref<Tag>(_shown.at(index))); });
    }

    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<TagView> _tagView{this, "tagView"};
    Refs<Tag> _shown;
};

/// The user's own tags; a tap deletes one.
class MyTagsCell : public TagsEditorCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { setTags(row.info<Refs<Tag>>()); }

    void setTags(const Refs<Tag>& tags) {
        _titleLabel->setText(QString("已选择标签(%1/5)").arg(tags.size()));
        _shown = showTags(*_tagView, tags, plainTag(), " X");
    }

    void tagTapped(const Ref<Tag>& tag) override {
        if (!requireLogin())
            return;
        const auto deleted = [this, tag] {
            std::erase_if(_shown, [&tag](const Ref<Tag>& each) { return each->tagId() == tag->tagId(); });
            setTags(_shown);
            ModelCenter::sharedCenter().refreshTags.execute();
        };
        tag->deleteTag().subscribe(
            this, deleted, [](const Error& error) { qCWarning(log, "err%s", qUtf8Printable(error.displayText())); });
    }
};

/// The recommended tags; a tap makes one the user's own.
class EditorTagCell : public TagsEditorCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        _shown = showTags(*_tagView, row.info<Refs<Tag>>());
    }

    void tagTapped(const Ref<Tag>& tag) override {
        if (!requireLogin())
            return;
        Tag::addTagWithName(tag->name())
            .subscribe(
                this, [] { ModelCenter::sharedCenter().refreshTags.execute(); }, Alert::reporter("创建标签失败"));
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
        fillWhileShown(*this, ModelCenter::sharedCenter().refreshTags, [this] { getMyTagsList(); });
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

    void showRows() {
        setDataSource(makeModel({"", NINibCellObject::objectWithNib("MyTagsCell", _myTags), "",
                                 NINibCellObject::objectWithNib("EditorTagCell", _recommendList)}));
        tableView->reloadData();
    }

    Refs<Tag> _myTags;
    Refs<Tag> _recommendList;
    Disposable _myTagsLoad;
    Disposable _recommendLoad;
};

MIROVO_REGISTER(MyTagsCell);
MIROVO_REGISTER(EditorTagCell);
MIROVO_REGISTER(EditLabelVC);

} // namespace

} // namespace mirovo
