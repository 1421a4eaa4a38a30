#include "app/shell/cells/SectionTitleView.h"

namespace mirovo {

MIROVO_REGISTER(SectionTitleView);

SectionTitleView* SectionTitleView::make(const QString& title) {
    auto view = loadFromNibFile<SectionTitleView>();
    view->_titleLabel->setText(title);
    return view.release();
}

void SectionTitleView::setMoreButton(const QString& title, std::function<void()> action) {
    _moreBtn->setTitle(title);
    _moreBtn->tapped().subscribe(this, std::move(action));
    _moreBtn->show();
}

} // namespace mirovo
