#include "app/shell/people/PersonRowCell.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

namespace {

/// An expert: the avatar opens their page, the button the form that proposes a time.
class RecommendCell : public PersonRowCell {
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 80; }

    void awakeFromNib() override {
        const ModelCenter& center = ModelCenter::sharedCenter();
        _headBtn->setFixedSize(52, 52);
        _headBtn->setBorderRadius(26);
        _headBtn->tapped().subscribe(this, [this, &center] { center.headImageCommand.execute(item()->accountId()); });
        _actionBtn->setTitle("约见");
        _actionBtn->tapped().subscribe(this,
                                       [this, &center] { center.bookingSeeCommand.execute(item()->accountId()); });
    }

    void showItem(const User& user) override {
        showPerson(user, user.name(), user.idInfo(), "item_topic_default");
        ModelCenter::sharedCenter().followLoginUser().subscribe(
            reuseBag(), [this] { _actionBtn->setHidden(isLoginUser(item()->accountId())); });
    }
};

MIROVO_REGISTER(RecommendCell);

} // namespace

} // namespace mirovo
