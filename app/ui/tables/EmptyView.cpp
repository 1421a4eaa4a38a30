#include "app/ui/tables/EmptyView.h"

#include "app/ui/controls/ImageView.h"
#include "app/ui/controls/Label.h"

#include <QVBoxLayout>

namespace mirovo {

EmptyView::EmptyView(const EmptyTitle& title, const QImage& image) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(2 * theme::Margin, 0, 2 * theme::Margin, 0);
    column->setSpacing(theme::Margin);
    column->addStretch();
    if (!image.isNull()) {
        auto* picture = new ImageView;
        picture->setImage(image);
        column->addWidget(picture, 0, Qt::AlignHCenter);
    }
    auto* label = new Label(title.text, title.font, title.color);
    label->setWordWrap(true);
    label->setAlignment(Qt::AlignCenter);
    column->addWidget(label);
    column->addStretch();
}

} // namespace mirovo
