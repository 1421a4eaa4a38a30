#pragma once

#include "app/shell/rows/NINibCellObject.h"
#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// A table's delegate that runs the tap blocks of row objects, lets only such rows highlight, and passes every call on
/// to the screen.
class TableViewActions : public TableViewDelegate {
public:
    using RowAt = std::function<Row(IndexPath)>;

    TableViewActions(ViewController& target, TableViewDelegate& screen, TableView& table, RowAt rowAt);

    /// Returns `row`. An empty block is no action.
    Row attachToObject(const Row& row, TapBlock block) const;
    /// For an action that needs to know nothing; the row is deselected.
    Row attachToObject(const Row& row, std::function<void()> action) const;

    double heightForRow(IndexPath path) override { return _screen.heightForRow(path); }
    double heightForHeaderInSection(int section) override { return _screen.heightForHeaderInSection(section); }
    double heightForFooterInSection(int section) override { return _screen.heightForFooterInSection(section); }
    QWidget* viewForHeaderInSection(int section) override { return _screen.viewForHeaderInSection(section); }
    void willDisplayCell(TableViewCell& cell, IndexPath path) override;
    void didSelectRow(IndexPath path) override;
    void scrollViewDidScroll(double offset) override { _screen.scrollViewDidScroll(offset); }
    void scrollViewWillBeginDragging() override { _screen.scrollViewWillBeginDragging(); }

private:
    ViewController& _target;
    TableViewDelegate& _screen;
    TableView& _table;
    RowAt _rowAt;
};

/// Hands the tapped row's item to the new screen before it shows.
template <class Screen = ViewController>
using ConfigBlock = std::function<void(const NINibCellObject& row, ViewController& target, Screen& screen)>;

/// Pushes the screen registered under `nibName`.
TapBlock XKPushNibControllerAction(const QString& nibName, ConfigBlock<> configure = {});

/// Pushes a new screen of the class, with the tab bar hidden.
template <class Screen>
TapBlock XKPushControllerAction(ConfigBlock<Screen> configure = {}) {
    return [configure](const NINibCellObject& row, ViewController& target, IndexPath) {
        const std::shared_ptr<Screen> screen = loadFromNibFile<Screen>();
        if (configure)
            configure(row, target, *screen);
        screen->setHidesBottomBarWhenPushed(true);
        target.push(screen);
        return true;
    };
}

} // namespace mirovo
