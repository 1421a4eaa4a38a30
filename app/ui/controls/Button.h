#pragma once

#include "app/base/Subject.h"
#include "app/ui/theme/Theme.h"
#include "app/ui/views/Styled.h"

#include <QAbstractButton>

#include <array>

namespace mirovo {

/// A title, an image or both; what a form's QPushButton becomes. What isn't set for a state is that of the normal one.
/// With a layout and subviews it is a tappable row or tile.
///
/// In a form: look, contentAlignment (center, left, right), imagePlace (left, right, top), padding, selected,
/// titleColor, image, backgroundImage, selectedTitle, selectedTitleColor, selectedImage, selectedBackgroundImage,
/// disabledTitleColor, disabledImage, disabledBackgroundColor, stretchesBackground.
class Button : public QAbstractButton, public Styled {
public:
    enum State { Normal, Selected, Disabled };
    /// Accent text; white on the accent colour; accent text in an accent border.
    enum class Look { Plain, Filled, Outline };
    enum class ImagePlace { Left, Right, Top };

    explicit Button(QWidget* parent = nullptr);
    explicit Button(const QString& title, QWidget* parent = nullptr);

    Signal<Unit> tapped() const { return _tapped; }

    /// What shows in the present state.
    QString title() const;
    QColor titleColor() const;
    QImage image() const { return current(&Face::image).value_or(QImage()); }
    QImage backgroundImage() const { return current(&Face::backgroundImage).value_or(QImage()); }

    void setTitle(const QString& title, State state = Normal);
    void setTitleColor(const QColor& color, State state = Normal);
    void setImage(const QImage& image, State state = Normal);
    void setBackgroundImage(const QImage& image, State state = Normal);
    /// The placeholder, a named picture, shows until and unless the remote one comes.
    void setImageWithUrl(const QString& url, const QString& placeholder, Handler<QImage> completion = {});
    void setBackgroundImageWithUrl(const QString& url, const QString& placeholder, Handler<QImage> completion = {});

    /// Only code selects a button; a tap doesn't.
    bool isSelected() const { return _selected; }
    void setSelected(bool selected);

    void setLook(Look look);
    void setDisabledBackgroundColor(const QColor& color) { change(_disabledBackgroundColor, color); }
    /// Background images then keep their corners at any size, and are not cropped to fill the button.
    void setStretchesBackground(bool stretches) { change(_stretchesBackground, stretches); }
    void setContentAlignment(Qt::Alignment alignment) { change(_contentAlignment, alignment); }
    void setImagePlace(ImagePlace place);
    void setPadding(int padding) { setContentsMargins(padding, 0, padding, 0); }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool setFormProperty(const FormProperty& property) override;
    QStringList shownTexts() const override { return {title()}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    struct Face {
        std::optional<QString> title;
        std::optional<QColor> titleColor;
        std::optional<QImage> image;
        std::optional<QImage> backgroundImage;
    };

    template <class Value>
    const std::optional<Value>& current(std::optional<Value> Face::*part) const {
        if (!isEnabled() && _faces[Disabled].*part)
            return _faces[Disabled].*part;
        return _faces[_selected && _faces[Selected].*part ? Selected : Normal].*part;
    }

    bool setFaceProperty(const FormProperty& property);
    void contentChanged();
    QSize imageSize() const;
    QSize contentSize() const;
    void paintContent(QPainter& painter) const;

    std::array<Face, 3> _faces;
    bool _selected = false;
    bool _stretchesBackground = false;
    QColor _disabledBackgroundColor;
    Qt::Alignment _contentAlignment = Qt::AlignHCenter;
    ImagePlace _imagePlace = ImagePlace::Left;
    Subject<> _tapped;
    Disposable _imageLoad;
    Disposable _backgroundLoad;
};

} // namespace mirovo
