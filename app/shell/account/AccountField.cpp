#include "app/shell/account/AccountField.h"

#include "app/ui/forms/Registry.h"
#include "app/ui/pictures/Images.h"
#include "app/ui/theme/Theme.h"

namespace mirovo {

namespace {

constexpr int RowHeight = 52;
constexpr int IconWidth = 20;
constexpr int IconGap = 9;

/// A Chinese font's bullet is a speck in the room of a whole character.
QFont passwordFont() {
    constexpr int Pitch = 14;
    QFont font = theme::boldFont(18);
    font.setLetterSpacing(QFont::AbsoluteSpacing, Pitch - QFontMetricsF(font).horizontalAdvance(u'•'));
    return font;
}

} // namespace

AccountField::AccountField() {
    setFixedHeight(RowHeight);
    setTextMargins(IconWidth + IconGap, 0, 0, 0);
    submitted().subscribe(this, [this] { focusNextChild(); });
    connect(this, &QLineEdit::textChanged, [this](const QString& text) {
        if (echoMode() == Password)
            setFont(text.isEmpty() ? theme::font() : passwordFont());
    });
}

void AccountField::setIcon(const QImage& icon) {
    _litIcon = tinted(icon, theme::Accent);
    change(_icon, icon);
}

bool AccountField::setFormProperty(const FormProperty& property) {
    if (!property.is("icon"))
        return TextField::setFormProperty(property);
    setIcon(property.as<QImage>());
    return true;
}

void AccountField::paintEvent(QPaintEvent* event) {
    TextField::paintEvent(event);
    QPainter painter(this);
    drawImage(painter, {0, 0, IconWidth, height()}, hasFocus() ? _litIcon : _icon, ContentMode::Center);
}

MIROVO_REGISTER(AccountField);

} // namespace mirovo
