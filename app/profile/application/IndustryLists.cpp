#include "app/data/ModelCenter.h"
#include "app/data/TradeSpecies.h"
#include "app/profile/data/ProfileChange.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

namespace {

class TradeListCell : public ItemCell<TradeSpecies> {
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 44; }
    void showItem(const TradeSpecies& industry) override { _titleLabel->setText(industry.name()); }

    Outlet<Label> _titleLabel{this, "titleLabel"};
};

/// A sub-class above a rule; the first row has both in the accent colour.
class SelectIndustryCell : public NibCell {
public:
    /// What its row holds.
    struct Choice {
        QString name;
        bool isFirst;
    };

private:
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 44; }

    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        constexpr QColor PlainRule{0xDD, 0xDD, 0xDD};
        const auto& [name, isFirst] = row.info<Choice>();
        _titleLabel->setText(name);
        _titleLabel->setTextColor(isFirst ? theme::Accent : theme::PrimaryText);
        _line->setBackgroundColor(isFirst ? theme::Accent : PlainRule);
    }

    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<View> _line{this, "line"};
};

/// Loads the industry classes, and lists sub-classes of which the user chooses one. The choice goes to
/// `bussinessSignal`, or else straight into the profile.
class IndustryChoiceVC : public StaticTableViewController {
public:
    explicit IndustryChoiceVC(bool updatesProfile = false) : _updatesProfile(updatesProfile) { setTitle("选择行业"); }

protected:
    virtual void showClasses(const Refs<TradeSpecies>& classes) = 0;

    /// `row`, with a tap that chooses the industry.
    Row choosing(const Ref<TradeSpecies>& industry, const Row& row) {
        return actions().attachToObject(row, [this, industry] { choose(industry); });
    }

private:
    bool shouldEmptyData() override { return true; }

    void viewWillFirstAppear() override { load(); }

    void load() {
        tableView->setSeparatorColor(theme::Clear);
        whileLoading(showingLoadState(TradeSpecies::allTradeSpeciesList(), [this] {
            load();
        })).subscribe(bag(), [this](const Refs<TradeSpecies>& classes) { showClasses(classes); });
    }

    void choose(const Ref<TradeSpecies>& industry) {
        if (_updatesProfile)
            return submit(ProfileChange{.businessId = industry->speciesId()}.save(), [this] { popSelf(); });
        ModelCenter::sharedCenter().bussinessSignal.execute(industry);
        popSelf();
    }

    bool _updatesProfile;
};

/// All sub-classes in one list.
class TradeListVC : public IndustryChoiceVC {
public:
    using IndustryChoiceVC::IndustryChoiceVC;

private:
    void showClasses(const Refs<TradeSpecies>& classes) override {
        std::vector<TableViewModel::Entry> rows;
        for (const Ref<TradeSpecies>& parent : classes)
            for (const Ref<TradeSpecies>& industry : parent->speciesList())
                rows.emplace_back(choosing(industry, NINibCellObject::objectWithNib("TradeListCell", industry)));
        setDataSource(makeModel(rows));
    }
};

/// The classes at the left, and the sub-classes of the highlighted one at the right.
class SelectIndustryVC : public IndustryChoiceVC {
public:
    using IndustryChoiceVC::IndustryChoiceVC;

private:
    void showClasses(const Refs<TradeSpecies>& classes) override {
        for (const Ref<TradeSpecies>& parent : classes) {
            auto* button = new Button(parent->name());
            button->setFixedHeight(theme::RowHeight);
            button->setTitleColor(theme::SecondaryText);
            button->setContentAlignment(Qt::AlignLeft);
            button->setPadding(theme::Margin);
            button->tapped().subscribe(bag(), [this, button, parent] { highlight(*button, *parent); });
            _classesView->layout()->addWidget(button);
            if (!_highlighted)
                highlight(*button, *parent);
        }
    }

    void highlight(Button& button, const TradeSpecies& parent) {
        if (Button* former = std::exchange(_highlighted, &button))
            former->setBackgroundColor(theme::Clear);
        button.setBackgroundColor(theme::White);

        std::vector<TableViewModel::Entry> rows;
        for (const Ref<TradeSpecies>& industry : parent.speciesList()) {
            const SelectIndustryCell::Choice choice{industry->name(), rows.empty()};
            rows.emplace_back(choosing(industry, NINibCellObject::objectWithNib("SelectIndustryCell", choice)));
        }
        setDataSource(makeModel(rows));
    }

    Outlet<View> _classesView{this, "classesView"};
    Button* _highlighted = nullptr;
};

MIROVO_REGISTER(TradeListCell);
MIROVO_REGISTER(SelectIndustryCell);
MIROVO_REGISTER(TradeListVC);
MIROVO_REGISTER(SelectIndustryVC);

} // namespace

} // namespace mirovo
