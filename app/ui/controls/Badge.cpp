#include "app/ui/controls/Badge.h"

namespace mirovo {

Badge::Badge(QWidget* parent) : Label({}, theme::font(11), theme::White, parent) {
    setAlignment(Qt::AlignCenter);
    setBackgroundColor(theme::Warning);
    setBorderRadius(9);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setValue({});
}

void Badge::setValue(const QString& value) {
    setText(value);
    setFixedSize(value.isEmpty() ? QSize(10, 10) : QSize(std::max(17, sizeHint().width() + 9), 17));
}

} // namespace mirovo
