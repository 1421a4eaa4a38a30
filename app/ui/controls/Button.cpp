#include "app/ui/controls/Button.h"

#include "app/ui/pictures/ImageLoader.h"
#include "app/ui/pictures/Images.h"

#include <QLayout>
#include <QStyle>

namespace mirovo {

namespace {

constexpr int ImageGap = 5;

} // namespace

Button::Button(QWidget* parent) : QAbstractButton(parent), Styled(*static_cast<QWidget*>(this)) {
    setFocusPolicy(Qt::NoFocus);
    setCursor(Qt::PointingHandCursor);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    connect(this, &QAbstractButton::clicked, [this] { _tapped.send(); });
}

Button::Button(const QString& title, QWidget* parent) : Button(parent) {
    setTitle(title);
}

QString Button::title() const {
    return current(&Face::title).value_or(text());
}

QColor Button::titleColor() const {
    const bool greyed = !isEnabled() && !_faces[Disabled].titleColor && backgroundColor().alpha() == 0;
    return greyed ? theme::Disabled.darker(115) : current(&Face::titleColor).value_or(theme::Accent);
}

void Button::setTitle(const QString& title, State state) {
    _faces[state].title = title;
    contentChanged();
}

void Button::setTitleColor(const QColor& color, State state) {
    change(_faces[state].titleColor, {color});
}

void Button::setImage(const QImage& image, State state) {
    if (state == Normal)
        _imageLoad.dispose();
    _faces[state].image = image;
    contentChanged();
}

void Button::setBackgroundImage(const QImage& image, State state) {
    if (state == Normal)
        _backgroundLoad.dispose();
    change(_faces[state].backgroundImage, {image});
}

void Button::setImageWithUrl(const QString& url, const QString& placeholder, Handler<QImage> completion) {
    setImage(imageNamed(placeholder));
    const auto show = [this](const QImage& image) {
        _faces[Normal].image = image;
        contentChanged();
    };
    _imageLoad = ImageLoader::shared().loadInto(url, show, std::move(completion));
}

void Button::setBackgroundImageWithUrl(const QString& url, const QString& placeholder, Handler<QImage> completion) {
    setBackgroundImage(imageNamed(placeholder));
    const auto show = [this](const QImage& image) { change(_faces[Normal].backgroundImage, {image}); };
    _backgroundLoad = ImageLoader::shared().loadInto(url, show, std::move(completion));
}

void Button::setSelected(bool selected) {
    _selected = selected;
    contentChanged();
}

void Button::setLook(Look look) {
    setTitleColor(look == Look::Filled ? theme::White : theme::Accent);
    setBackgroundColor(look == Look::Filled ? theme::Accent : theme::Clear);
    setBorderColor(theme::Accent);
    setBorderWidth(look == Look::Outline ? 1 : 0);
    setBorderRadius(look == Look::Plain ? 0 : 6);
    setPadding(look == Look::Plain ? 0 : 12);
}

void Button::setImagePlace(ImagePlace place) {
    _imagePlace = place;
    contentChanged();
}

QSize Button::sizeHint() const {
    return layout() ? layout()->totalSizeHint() : contentSize().grownBy(contentsMargins());
}

QSize Button::minimumSizeHint() const {
    constexpr int KeptWidth = 120;
    return layout() ? layout()->totalMinimumSize() : sizeHint().boundedTo({KeptWidth, theme::RowHeight});
}

bool Button::setFormProperty(const FormProperty& property) {
    constexpr std::array Alignments{Qt::AlignHCenter, Qt::AlignLeft, Qt::AlignRight};
    if (property.is("look"))
        setLook(Look(property.choice({"plain", "filled", "outline"})));
    else if (property.is("imagePlace"))
        setImagePlace(ImagePlace(property.choice({"left", "right", "top"})));
    else if (property.is("contentAlignment"))
        setContentAlignment(Alignments.at(property.choice({"center", "left", "right"})));
    else
        return property.set("selected", this, &Button::setSelected) ||
               property.set("padding", this, &Button::setPadding) ||
               property.set("stretchesBackground", this, &Button::setStretchesBackground) ||
               property.set("disabledBackgroundColor", this, &Button::setDisabledBackgroundColor) ||
               setFaceProperty(property) || Styled::setFormProperty(property);
    return true;
}

bool Button::setFaceProperty(const FormProperty& property) {
    struct Names {
        const char *title, *titleColor, *image, *backgroundImage;
    };
    constexpr Names Names[] = {{"title", "titleColor", "image", "backgroundImage"},
                               {"selectedTitle", "selectedTitleColor", "selectedImage", "selectedBackgroundImage"},
                               {"disabledTitle", "disabledTitleColor", "disabledImage", "disabledBackgroundImage"}};
    for (const State state : {Normal, Selected, Disabled}) {
        if (property.is(Names[state].title))
            setTitle(property.as<QString>(), state);
        else if (property.is(Names[state].titleColor))
            setTitleColor(property.as<QColor>(), state);
        else if (property.is(Names[state].image))
            setImage(property.as<QImage>(), state);
        else if (property.is(Names[state].backgroundImage))
            setBackgroundImage(property.as<QImage>(), state);
        else
            continue;
        return true;
    }
    return false;
}

void Button::contentChanged() {
    updateGeometry();
    update();
}

QSize Button::imageSize() const {
    return image().deviceIndependentSize().toSize();
}

QSize Button::contentSize() const {
    const QSize picture = imageSize();
    if (title().isEmpty())
        return picture;
    const QSize text = fontMetrics().size(Qt::TextSingleLine, title()) + QSize(1, 0);
    const int gap = picture.isEmpty() ? 0 : ImageGap;
    if (_imagePlace == ImagePlace::Top)
        return {std::max(picture.width(), text.width()), picture.height() + text.height()};
    return {picture.width() + gap + text.width(), std::max(picture.height(), text.height())};
}

void Button::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QColor background =
        !isEnabled() && _disabledBackgroundColor.isValid() ? _disabledBackgroundColor : backgroundColor();
    fill(painter, background);
    drawImage(painter, rect(), backgroundImage(), _stretchesBackground ? ContentMode::Stretch : ContentMode::AspectFill,
              cornerRadius());
    if (isDown() && (background.alpha() > 0 || layout()))
        fill(painter, QColor(0, 0, 0, 28));
    else if (isDown())
        painter.setOpacity(0.45);
    paintContent(painter);
    paintBorder(painter);
}

void Button::paintContent(QPainter& painter) const {
    const QRect room = contentsRect();
    const QSize wanted = contentSize();
    if (title().isEmpty() && (wanted.width() >= room.width() || wanted.height() >= room.height()))
        return drawImage(painter, room, image(), borderRadius() > 0 ? ContentMode::AspectFill : ContentMode::AspectFit,
                         cornerRadius());

    const auto placed = [](Qt::Alignment alignment, QSize size, const QRect& within) {
        return QStyle::alignedRect(Qt::LeftToRight, alignment, size, within);
    };
    constexpr Qt::Alignment Sides[] = {Qt::AlignLeft | Qt::AlignVCenter, Qt::AlignRight | Qt::AlignVCenter,
                                       Qt::AlignHCenter | Qt::AlignTop};
    QRect text = placed(_contentAlignment | Qt::AlignVCenter, wanted.boundedTo(room.size()), room);
    if (const QSize picture = imageSize(); !picture.isEmpty()) {
        drawImage(painter, placed(Sides[int(_imagePlace)], picture, text), image(), ContentMode::ScaleToFill);
        const QMargins taken[] = {
            {picture.width() + ImageGap, 0, 0, 0}, {0, 0, picture.width() + ImageGap, 0}, {0, picture.height(), 0, 0}};
        text -= taken[int(_imagePlace)];
    }
    painter.setPen(titleColor());
    painter.drawText(text, Qt::AlignCenter | Qt::TextSingleLine | Qt::TextDontClip,
                     fontMetrics().elidedText(title(), Qt::ElideRight, text.width()));
}

} // namespace mirovo
