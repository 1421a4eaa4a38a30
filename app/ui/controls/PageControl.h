#pragma once

#include "app/ui/views/View.h"

namespace mirovo {

/// A row of dots, one for each page, as wide as they need.
class PageControl : public View {
public:
    static constexpr int DotPitch = 13;

    explicit PageControl(QWidget* parent = nullptr) : View(parent) { setNumberOfPages(0); }

    void setNumberOfPages(int count) { setFixedSize(count * DotPitch, DotPitch); }
    int currentPage() const { return _currentPage; }
    void setCurrentPage(int page) { change(_currentPage, page); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int _currentPage = 0;
};

} // namespace mirovo
