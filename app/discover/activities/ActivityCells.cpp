#include "app/data/Activity.h"
#include "app/data/ModelCenter.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

namespace {

constexpr QColor Unavailable{0x9E, 0x9E, 0x9E};

/// The price, with the button that joins the activity or, after its end, the one that shows the result.
class ActivityTypeCell : public ItemCell<Activity> {
public:
    ActivityTypeCell() {
        action("touchJoin:", [this] { ModelCenter::sharedCenter().activityJoinCommand.execute(this); });
        action("touchResult:", [this] { ModelCenter::sharedCenter().activityLotteryCommand.execute(this); });
    }

private:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 66; }

    void showItem(const Activity& activity) override {
        const ActivityPhase phase = activity.activityType();
        _priceLabel->setText(numberText(activity.price()));
        _resultButton->setVisible(phase == ActivityPhase::Ended);
        _participateInButton->setHidden(phase == ActivityPhase::Ended);
        _participateInButton->setDisabledBackgroundColor(Unavailable);
        activity.activityJoinType.signal().subscribe(reuseBag(), [this, phase](const Number& joinType) {
            const bool hasJoined = phase == ActivityPhase::UnderWay && joinType == 1;
            _participateInButton->setTitle(hasJoined ? "已参与" : "我要参与");
            _participateInButton->setEnabled(phase == ActivityPhase::UnderWay && !hasJoined);
        });
    }

    Outlet<Label> _priceLabel{this, "priceLabel"};
    Outlet<Button> _participateInButton{this, "participateInButton"};
    Outlet<Button> _resultButton{this, "resultButton"};
};

/// One fact; its row holds the title and the text as a pair.
class TitleSubTitleCell : public NibCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        const auto& [title, subTitle] = row.info<std::pair<QString, QString>>();
        _titleLabel->setText(title);
        _subTitleLabel->setText(subTitle);
    }

    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _subTitleLabel{this, "subTitleLabel"};
};

/// The caption above the activity's text.
class ActivitySectionCell : public NibCell {};

/// One line of the result; its row holds the text.
class ActivityResultCell : public NibCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { _titleLabel->setText(row.info<QString>()); }

    Outlet<Label> _titleLabel{this, "titleLabel"};
};

MIROVO_REGISTER(ActivityTypeCell);
MIROVO_REGISTER(TitleSubTitleCell);
MIROVO_REGISTER(ActivitySectionCell);
MIROVO_REGISTER(ActivityResultCell);

} // namespace

} // namespace mirovo
