#pragma once

#include "app/ui/controls/Label.h"

namespace mirovo {

/// A paragraph set from the top: justified unless centred or right-aligned, with spacing between its characters and a
/// limit to its lines. In a form: characterSpacing, maxLineCount.
class LPLabel : public Label {
public:
    explicit LPLabel(QWidget* parent = nullptr);

    /// Only whole points count.
    void setCharacterSpacing(double spacing);
    /// With none, nothing is drawn.
    void setMaxLineCount(int count);
    /// The height that the text needs at the present width.
    int textHeight() const { return heightForWidth(width()); }

    int heightForWidth(int width) const override;
    bool setFormProperty(const FormProperty& property) override;

protected:
    TextStyle textStyle() const override;
    void paintEvent(QPaintEvent* event) override;

private:
    int _characterSpacing = 0;
    int _maxLineCount = 2000;
};

} // namespace mirovo
