#pragma once

#include "app/ui/forms/FormProperty.h"

#include <QPainter>
#include <QWidget>

namespace mirovo {

/// What every view and control has beside being a widget: a background, a border, round corners and a tag.
/// In a form: backgroundColor, borderColor, borderWidth, borderRadius, alpha, tag, fontSize, bold.
class Styled {
public:
    virtual ~Styled() = default;

    QColor backgroundColor() const { return _backgroundColor; }
    void setBackgroundColor(const QColor& color) { change(_backgroundColor, color); }
    QColor borderColor() const { return _borderColor; }
    void setBorderColor(const QColor& color) { change(_borderColor, color); }
    double borderWidth() const { return _borderWidth; }
    void setBorderWidth(double width) { change(_borderWidth, width); }
    /// Never more than half the shorter side is used, so a large radius makes a circle or a pill.
    double borderRadius() const { return _borderRadius; }
    virtual void setBorderRadius(double radius) { change(_borderRadius, radius); }

    double alpha() const;
    void setAlpha(double alpha);
    int tag() const { return _tag; }
    void setTag(int tag) { _tag = tag; }
    void setFontSize(int size);
    void setBold(bool bold);

    /// Takes a property of a form. False when it is none of this class, which fails the load.
    virtual bool setFormProperty(const FormProperty& property);

    /// The texts that this widget itself paints, as a person reads them.
    virtual QStringList shownTexts() const { return {}; }

protected:
    explicit Styled(QWidget& widget) : _widget(widget) {}

    double cornerRadius() const;
    void paintBackground(QPainter& painter) const { fill(painter, _backgroundColor); }
    void paintBorder(QPainter& painter) const;
    void fill(QPainter& painter, const QColor& color) const;

    /// Sets a member that shows.
    template <class Value>
    void change(Value& member, const Value& value) {
        member = value;
        _widget.update();
    }

private:
    QWidget& _widget;
    QColor _backgroundColor = Qt::transparent;
    QColor _borderColor = Qt::black;
    double _borderWidth = 0;
    double _borderRadius = 0;
    int _tag = 0;
};

} // namespace mirovo
