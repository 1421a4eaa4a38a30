#include "app/data/ModelCenter.h"
#include "app/data/SearchDynamic.h"
#include "app/data/Topic.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

namespace {

/// A topic that a search has found, with its host.
class SearchCell : public ItemCell<SearchDynamic> {
public:
    SearchCell() {
        action("tuochAvatarBtn:", [this] { ModelCenter::sharedCenter().headImageCommand.execute(item()->userId()); });
        action("touchTopic:", [this] { ModelCenter::sharedCenter().messageTopicCommand.execute(item()->topic()); });
    }

private:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 127; }

    void showItem(const SearchDynamic& hit) override {
        _avatarBtn->setBackgroundImageWithUrl(hit.upfile(), {});
        _nameLabel->setText(hit.userName());
        _titleLabel->setText(orEmpty(hit.topic()).title());
        _contentLabel->setText(orEmpty(hit.topic()).content().simplified());
    }

    Outlet<Button> _avatarBtn{this, "avatarBtn"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _contentLabel{this, "contentLabel"};
};

MIROVO_REGISTER(SearchCell);

} // namespace

} // namespace mirovo
