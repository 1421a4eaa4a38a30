#pragma once

#include "app/base/Subject.h"
#include "app/ui/views/Animation.h"
#include "app/ui/views/Draggable.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// One column of a picker: a drum of texts, turned by dragging, by the mouse wheel or by a tap on a row.
class PickerWheel : public View, public Draggable {
public:
    static constexpr int RowHeight = 30;

    using View::View;

    const QStringList& titles() const { return _titles; }
    /// The selected row stays, or becomes the last.
    void setTitles(const QStringList& titles);
    void setAlignment(Qt::Alignment alignment) { change(_alignment, alignment); }

    int selectedRow() const { return _selectedRow; }
    QString selectedTitle() const { return _titles.value(_selectedRow); }
    /// Sends nothing.
    void selectRow(int row, bool animated);
    /// Each row that the user turns the wheel to.
    Signal<int> rowSelected() const { return _rowSelected; }

    bool beginDrag(QPointF direction) override;
    void dragBy(QPointF step) override;
    void endDrag(QPointF velocity) override;
    QStringList shownTexts() const override { return {selectedTitle()}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    double radius() const { return std::max(height() / 2.0 - 4, 1.0 * RowHeight); }
    void choose(int row);

    QStringList _titles;
    Qt::Alignment _alignment = Qt::AlignHCenter;
    int _selectedRow = 0;
    /// In rows.
    double _position = 0;
    int _wheelAngle = 0;
    Subject<int> _rowSelected;
    Animation _turn;
};

} // namespace mirovo
