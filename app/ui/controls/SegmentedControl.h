#pragma once

#include "app/base/Subject.h"
#include "app/ui/controls/Button.h"
#include "app/ui/views/Animation.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// A row of equal titles with a stripe under the selected one. In a form: sectionTitles.
class SegmentedControl : public View {
public:
    struct Look {
        /// The stripe is as wide as the title's text, or else as the segment.
        bool textWidthStripe = true;
        /// Moves the stripe's left edge by `left` and takes `right` off its width; negative values widen it.
        QMargins indicatorInsets = {};
        QColor indicatorColor = theme::Accent;
        int indicatorHeight = 2;
        QColor titleColor = theme::PrimaryText;
        QColor selectedTitleColor = theme::Accent;
        int fontSize = theme::TextSize;
    };

    explicit SegmentedControl(QWidget* parent = nullptr);

    QStringList sectionTitles() const;
    void setSectionTitles(const QStringList& titles);
    const Look& look() const { return _look; }
    void setLook(const Look& look);

    qsizetype selectedIndex() const { return _selectedIndex; }
    /// Sends nothing. An index without a segment selects none.
    void setSelectedIndex(qsizetype index, bool animated = false);
    /// The index of each segment that the user taps.
    Signal<qsizetype> valueChanged() const { return _valueChanged; }

    QRect segmentRect(qsizetype index) const;
    QRectF indicatorRect() const { return _indicator; }

    QSize sizeHint() const override { return {0, theme::RowHeight}; }
    bool setFormProperty(const FormProperty& property) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void arrange();
    QRectF stripeUnder(qsizetype index) const;

    QList<Button*> _segments;
    Look _look;
    qsizetype _selectedIndex = 0;
    QRectF _indicator;
    Subject<qsizetype> _valueChanged;
    Animation _slide;
};

} // namespace mirovo
