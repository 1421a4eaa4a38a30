#pragma once

#include "app/ui/controls/Button.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// A tag of a tag cloud.
struct TagItem {
    QString text;
    QColor textColor = theme::SecondaryText;
    QColor backgroundColor = theme::White;
    int fontSize = 13;
    QMargins padding = {12, 4, 12, 5};
    QColor borderColor = theme::Separator;
    double borderWidth = 1;
    double cornerRadius = 14;
};

/// A tag cloud: tags flow from left to right and on into new lines, and the height follows from the width.
/// In a form: interitemSpacing, lineSpacing.
class TagView : public View {
public:
    explicit TagView(QWidget* parent = nullptr);

    /// A tag without text is skipped.
    void addTag(const TagItem& tag);
    void removeAllTags();
    /// The place among the shown tags, and the text, of each that is tapped.
    Signal<std::pair<int, QString>> tagTapped() const { return _tagTapped; }

    void setInteritemSpacing(int spacing);
    void setLineSpacing(int spacing);

    int heightForWidth(int width) const override;
    QSize sizeHint() const override { return {width(), heightForWidth(width())}; }
    bool setFormProperty(const FormProperty& property) override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    QList<QRect> flow(int width) const;
    void place();
    void tagsChanged();

    QList<Button*> _tags;
    int _interitemSpacing = 8;
    int _lineSpacing = 8;
    Subject<std::pair<int, QString>> _tagTapped;
};

} // namespace mirovo
