#pragma once

#include <QString>
#include <QWidget>

#include <compare>

namespace mirovo {

class TableView;
class TableViewCell;

struct IndexPath {
    int section = 0;
    int row = 0;

    auto operator<=>(const IndexPath&) const = default;
};

/// As a height: whatever the content needs.
inline constexpr double AutomaticDimension = -1;

/// What a table shows. The counts are read at a reload, and not between two.
class TableViewDataSource {
public:
    virtual ~TableViewDataSource() = default;

    virtual int numberOfSections() const { return 1; }
    virtual int numberOfRowsInSection(int section) const = 0;
    /// A cell of the table's (`dequeueCell`, `addCell`), filled. Null leaves the row blank.
    virtual TableViewCell* cellForRow(TableView& table, IndexPath path) = 0;
    virtual QString titleForHeaderInSection(int /*section*/) const { return {}; }
    /// What the row is about: after a reload it tells whether and where that is still there. Empty when nobody knows.
    virtual QString idOfRow(IndexPath) const { return {}; }
};

/// How a table's parts are sized, and who hears of the user's doings. A header or footer below 1 point is none.
class TableViewDelegate {
public:
    virtual ~TableViewDelegate() = default;

    /// What isn't positive means the table's row height.
    virtual double heightForRow(IndexPath) { return AutomaticDimension; }
    virtual double heightForHeaderInSection(int /*section*/) { return AutomaticDimension; }
    virtual double heightForFooterInSection(int /*section*/) { return 0; }
    /// In place of the section's title. A view without a parent is the table's to delete once it is out of sight; one
    /// that has a parent (a form's extra view) is only hidden.
    virtual QWidget* viewForHeaderInSection(int /*section*/) { return nullptr; }

    virtual void willDisplayCell(TableViewCell&, IndexPath) {}
    virtual void didSelectRow(IndexPath) {}
    virtual void scrollViewDidScroll(double /*offset*/) {}
    virtual void scrollViewWillBeginDragging() {}
};

} // namespace mirovo
