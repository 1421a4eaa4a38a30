#include "app/ui/theme/Theme.h"

#include <QApplication>
#include <QHash>
#include <QPalette>
#include <QProxyStyle>
#include <QWidget>

namespace mirovo {

namespace {

class PhoneStyle : public QProxyStyle {
public:
    PhoneStyle() : QProxyStyle("Fusion") {}

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        // The one dialog there is, that for files, belongs to the desktop.
        if (widget && widget->window()->windowType() == Qt::Dialog)
            return QProxyStyle::pixelMetric(metric, option, widget);
        switch (metric) {
        case PM_LayoutLeftMargin:
        case PM_LayoutTopMargin:
        case PM_LayoutRightMargin:
        case PM_LayoutBottomMargin:
        case PM_LayoutHorizontalSpacing:
        case PM_LayoutVerticalSpacing:
            return 0;
        case PM_TextCursorWidth:
            return 2;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        constexpr char16_t Bullet = u'•';
        return hint == SH_LineEdit_PasswordCharacter ? Bullet : QProxyStyle::styleHint(hint, option, widget, result);
    }
};

} // namespace

QFont theme::font(int size) {
    QFont font("Noto Sans CJK SC");
    font.setPixelSize(size);
    font.setHintingPreference(QFont::PreferVerticalHinting);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}

QFont theme::boldFont(int size) {
    QFont bold = font(size);
    bold.setBold(true);
    return bold;
}

QColor theme::color(const QString& text) {
    static const QHash<QString, QColor> named{{"accent", Accent},
                                              {"selectedTab", SelectedTab},
                                              {"primaryText", PrimaryText},
                                              {"secondaryText", SecondaryText},
                                              {"hintText", HintText},
                                              {"background", Background},
                                              {"separator", Separator},
                                              {"highlight", Highlight},
                                              {"disabled", Disabled},
                                              {"warning", Warning},
                                              {"price", Price},
                                              {"white", White},
                                              {"clear", Clear}};
    return named.contains(text) ? named[text] : QColor::fromString(text.startsWith('#') ? text : '#' + text);
}

void theme::install() {
    QApplication::setStyle(new PhoneStyle);
    QApplication::setFont(font());

    QPalette palette(White, White);
    palette.setColor(QPalette::WindowText, PrimaryText);
    palette.setColor(QPalette::Text, PrimaryText);
    // Of a menu's entries, which the app has only in the menus of its fields.
    palette.setColor(QPalette::Disabled, QPalette::Text, Disabled);
    palette.setColor(QPalette::PlaceholderText, QColor(0xB4, 0xB4, 0xBA));
    palette.setColor(QPalette::Highlight, QColor(0xC2, 0xDD, 0xF2));
    palette.setColor(QPalette::HighlightedText, PrimaryText);
    QApplication::setPalette(palette);
}

} // namespace mirovo
