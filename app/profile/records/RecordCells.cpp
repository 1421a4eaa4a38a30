#include "app/data/ModelCenter.h"
#include "app/profile/records/Record.h"
#include "app/shell/rows/NibCell.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

/// A cell whose row holds a `Record`: the school or company, above the details.
class RecordCell : public NibCell {
protected:
    void showRecord(const Record& record, const QString& separator) {
        _placeLabel->setText(record.place());
        record.details(separator).subscribe(reuseBag(), [this](const QString& text) { _detailsLabel->setText(text); });
    }

private:
    Outlet<Label> _placeLabel{this, "placeLabel"};
    Outlet<Label> _detailsLabel{this, "detailsLabel"};
};

/// On a user's page.
class DetailTitleCell : public RecordCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { showRecord(row.info<Record>(), "，"); }
};

/// In the list of one's own records.
class TextTextArrowCellCell : public RecordCell {
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 59; }
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { showRecord(row.info<Record>(), ","); }
};

/// Stands for all the user's records of a kind, in the personal data and the host application.
class PersonalCauseTableViewCell : public RecordCell {
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 59; }

    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        _titleText->setText(row.info<Record>().kindName());
        showRecord(row.info<Record>(), ",");
    }

    Outlet<Label> _titleText{this, "titleText"};
};

/// The row that adds a record; it holds the button's title.
class ButtonCell : public NibCell {
public:
    ButtonCell() {
        action("click:", [] { ModelCenter::sharedCenter().addEducationSignal.execute(true); });
    }

private:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 70; }
    void shouldUpdateCellWithObject(const NINibCellObject& row) override { _button->setTitle(row.info<QString>()); }

    Outlet<Button> _button{this, "button"};
};

MIROVO_REGISTER(DetailTitleCell);
MIROVO_REGISTER(TextTextArrowCellCell);
MIROVO_REGISTER(PersonalCauseTableViewCell);
MIROVO_REGISTER(ButtonCell);

} // namespace

} // namespace mirovo
