#pragma once

#include "app/ui/forms/FormView.h"

namespace mirovo {

/// One row of a table. A cell that scrolls out of sight is used again for another row.
class TableViewCell : public FormView {
public:
    explicit TableViewCell(QWidget* parent = nullptr);

    /// Subscriptions that concern the row on show: they end before the cell gets another.
    DisposeBag& reuseBag() { return _reuseBag; }
    virtual void prepareForReuse() {}

    /// Whether the cell darkens under a finger.
    bool highlightsWhenTouched() const { return _highlights; }
    void setHighlightsWhenTouched(bool highlights) { _highlights = highlights; }

    // For the table.
    void setHighlighted(bool highlighted) { change(_highlighted, highlighted); }
    void setSeparator(const QColor& color, int inset);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool _highlights = true;
    bool _highlighted = false;
    QColor _separatorColor = theme::Clear;
    int _separatorInset = 0;
    DisposeBag _reuseBag;
};

} // namespace mirovo
