#include "app/shell/topics/TopicDetailContentView.h"

namespace mirovo {

MIROVO_REGISTER(TopicDetailContentView);

TopicDetailContentView::TopicDetailContentView() {
    action("touchExpand:", [this] {
        _expandBtn->setSelected(!_expandBtn->isSelected());
        fold();
    });
}

void TopicDetailContentView::setContentText(const QString& text) {
    _contentLabel->setText(text);
    fold();
}

void TopicDetailContentView::fold() {
    constexpr int FoldedHeight = 400;
    const int foldedLines = int(FoldedHeight / (_contentLabel->fontMetrics().height() + _contentLabel->lineSpacing()));
    const TextBlock whole(_contentLabel->text(), {.font = _contentLabel->font()}, width() - 2 * theme::Margin);
    _expandBtn->setVisible(whole.lineCount() > foldedLines);
    _contentLabel->setNumberOfLines(_expandBtn->isSelected() ? 0 : foldedLines);
}

} // namespace mirovo
