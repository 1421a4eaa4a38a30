#pragma once

#include "app/base/Combine.h"
#include "app/data/ModelCenter.h"
#include "app/data/User.h"
#include "app/shell/bases/MutableTableViewController.h"
#include "app/shell/platform/Device.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/Screen.h"

namespace mirovo {

/// A paged list whose rows all have one cell, which gets the record as a `Ref<Item>`.
template <class Item>
class PagedListVC : public MutableTableViewController<Ref<Item>> {
    using Base = MutableTableViewController<Ref<Item>>;

public:
    struct Look {
        QString cellNib;
        QString title = {};
        /// In place of the general text of an empty list.
        QString emptyText = {};
        int estimatedRowHeight = 120;
        /// Cards have gaps of their own between them.
        bool hasSeparators = false;
        double headerHeight = 0;
        /// The rows are the logged-in user's own, so they go with the login and load anew with the next one.
        bool isPersonal = false;
        /// Others add rows at the top. Whoever comes back further down reads on, and only after a long absence finds
        /// the list loaded anew.
        bool isFedByOthers = false;
        /// Tells a record when the list has loaded anew, so that its row stays before the reader, and no tap that was
        /// on its way hits another.
        std::function<QString(const Item&)> idOf = {};
    };

protected:
    explicit PagedListVC(Look look) : _look(std::move(look)) { this->setTitle(_look.title); }

    /// `number` counts from 1.
    virtual Signal<Refs<Item>> loadPage(int number) = 0;
    /// Makes the rows tappable. Call it before the first load.
    void onRowTap(Handler<Ref<Item>> action) { _rowTap = std::move(action); }

    /// For a list whose content the screens behind it change: it loads anew each time that it comes back, be it with
    /// the minimised app, and when such a change is made later than that.
    void reloadOnReturn() {
        const auto isOnScreen = this->appearanceChanges().map([](Appearance appearance) {
            return appearance == Appearance::Appearing || appearance == Appearance::Visible;
        });
        const auto isAppOpen =
            Device::shared().state.signal().map([](Device::State state) { return state != Device::State::Background; });
        allOf(isOnScreen, isAppOpen).distinct().subscribe(this->bag(), [this](bool isInSight) {
            if (!isInSight)
                _leftAt = MainQueue::now();
            else if (_leftAt.isValid() && (!_look.isFedByOthers || this->isAtTop() || Device::isLongAgo(_leftAt)))
                this->reload();
        });
        fillWhileShown(*this, ModelCenter::sharedCenter().refreshList, [this] { this->reload(); });
    }

    void viewDidLoad() override {
        Base::viewDidLoad();
        this->tableView->setEstimatedRowHeight(_look.estimatedRowHeight);
        this->tableView->setSeparatorColor(_look.hasSeparators ? theme::Separator : theme::Clear);
        if (_look.isPersonal)
            followLogin();
    }

    typename Base::PageCommand createCommand() override {
        return typename Base::PageCommand([this](int number) {
            const Signal<Refs<Item>> page = afterTap(loadPage(number));
            // Once the list is empty because the login has ended, a late answer must not fill it again.
            // `whileLoginLasts` would also end the load when the same user signs in anew.
            return _look.isPersonal ? page.takeUntil(otherUsers()) : page;
        });
    }

    Row cellObjectWithObject(const Ref<Item>& item) override {
        return NINibCellObject::objectWithNib(_look.cellNib, item, _look.idOf ? _look.idOf(*item) : QString());
    }

    Row attendActionToObject(const Row& row) override {
        if (!_rowTap)
            return row;
        return this->actions().attachToObject(row, [this, item = row->info<Ref<Item>>()] { (*_rowTap)(item); });
    }

    double heightForHeaderInSection(int /*section*/) override { return _look.headerHeight; }

    EmptyTitle titleForEmpty() override {
        return _look.emptyText.isEmpty() ? Base::titleForEmpty() : EmptyTitle{_look.emptyText};
    }

    QImage imageForEmpty() override { return this->tableView->tableHeaderView() ? QImage() : imageNamed("item_empty"); }

private:
    /// The id of each user after the present one; empty when the login ends.
    static Signal<QString> otherUsers() {
        return ModelCenter::sharedCenter().followLoginUser(&User::userId).distinct().skip(1);
    }

    // An expired login leaves the screens standing, and somebody else may sign in over them.
    void followLogin() {
        otherUsers().subscribe(this->bag(), [this](const QString& userId) {
            this->clear();
            if (!userId.isEmpty())
                this->reload();
        });
    }

    Look _look;
    /// Invalid until the list is left for the first time.
    QDateTime _leftAt;
    std::optional<Handler<Ref<Item>>> _rowTap;
};

} // namespace mirovo
