#include "app/ui/controls/TagView.h"

namespace mirovo {

TagView::TagView(QWidget* parent) : View(parent) {
    QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void TagView::addTag(const TagItem& tag) {
    if (tag.text.isEmpty())
        return;
    auto* button = new Button(tag.text, this);
    button->setTitleColor(tag.textColor);
    button->setBackgroundColor(tag.backgroundColor);
    button->setFontSize(tag.fontSize);
    button->setContentsMargins(tag.padding);
    button->setBorderColor(tag.borderColor);
    button->setBorderWidth(tag.borderWidth);
    button->setBorderRadius(tag.cornerRadius);
    button->tapped().subscribe(button, [this, button] {
        _tagTapped.send({int(_tags.indexOf(button)), button->title()});
    });
    button->show();
    _tags << button;
    tagsChanged();
}

void TagView::removeAllTags() {
    for (Button* tag : std::exchange(_tags, {}))
        removeFromSuperview(*tag);
    tagsChanged();
}

void TagView::setInteritemSpacing(int spacing) {
    _interitemSpacing = spacing;
    tagsChanged();
}

void TagView::setLineSpacing(int spacing) {
    _lineSpacing = spacing;
    tagsChanged();
}

int TagView::heightForWidth(int width) const {
    int bottom = contentsMargins().top();
    for (const QRect& place : flow(width))
        bottom = std::max(bottom, place.bottom() + 1);
    return bottom + contentsMargins().bottom();
}

bool TagView::setFormProperty(const FormProperty& property) {
    return property.set("interitemSpacing", this, &TagView::setInteritemSpacing) ||
           property.set("lineSpacing", this, &TagView::setLineSpacing) || View::setFormProperty(property);
}

void TagView::resizeEvent(QResizeEvent* event) {
    View::resizeEvent(event);
    place();
}

QList<QRect> TagView::flow(int width) const {
    const int left = contentsMargins().left();
    const int right = width - contentsMargins().right();
    QPoint next(left, contentsMargins().top());
    int lineHeight = 0;
    QList<QRect> places;
    for (const Button* tag : _tags) {
        const QSize size = tag->sizeHint().boundedTo({right - left, QWIDGETSIZE_MAX});
        if (next.x() > left && next.x() + size.width() > right)
            next = {left, next.y() + std::exchange(lineHeight, 0) + _lineSpacing};
        places << QRect(next, size);
        next.rx() += size.width() + _interitemSpacing;
        lineHeight = std::max(lineHeight, size.height());
    }
    return places;
}

void TagView::place() {
    const QList<QRect> places = flow(width());
    for (qsizetype index = 0; index < places.size(); ++index)
        _tags[index]->setGeometry(places[index]);
}

void TagView::tagsChanged() {
    place();
    updateGeometry();
}

} // namespace mirovo
