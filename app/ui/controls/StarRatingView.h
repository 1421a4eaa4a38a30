#pragma once

#include "app/ui/views/View.h"

namespace mirovo {

/// Five stars that show a rating to the nearest half. In a form: starSize, editable.
class StarRatingView : public View {
public:
    static constexpr int MaxRating = 5;

    explicit StarRatingView(QWidget* parent = nullptr);

    double rating() const { return _rating; }
    void setRating(double rating);
    void setStarSize(int size);
    /// A tap on a star then makes it the last lit one; a tap on the only lit star clears the rating.
    void setEditable(bool editable);

    bool setFormProperty(const FormProperty& property) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    int pitch() const { return height() + height() / 4; }

    double _rating = 0;
};

} // namespace mirovo
