#include "app/ui/controls/ImageView.h"

#include "app/ui/controls/ActivityIndicator.h"
#include "app/ui/pictures/ImageLoader.h"

namespace mirovo {

namespace {

const QString defaultPicture = "item_topic_default";

} // namespace

void ImageView::setImage(const QImage& image) {
    _load.dispose();
    setSpinning(false);
    display(image);
}

void ImageView::setImageWithUrl(const QString& url, const QString& placeholder, Handler<QImage> completion) {
    setImageNamed(placeholder);
    _load = ImageLoader::shared().loadInto(
        url, [this](const QImage& image) { display(image); }, std::move(completion));
}

void ImageView::setPreview(const QString& placeholder, const QString& url, int status) {
    if (status != 1)
        return setImageWithUrl(url, placeholder, [this](const QImage& image) { display(image); });
    setImageNamed(placeholder);
    _load = ImageLoader::shared()
                .loadProgressively(url)
                .finally([this] { setSpinning(false); })
                .listen([this](const QImage& soFar) {
                    setSpinning(true);
                    if (!soFar.isNull())
                        display(soFar);
                });
}

void ImageView::setHearImageView(const QString& url) {
    setPreview(defaultPicture, url, 0);
}

void ImageView::setNormalImageView(const QString& url) {
    setPreview(defaultPicture, url, 0);
}

void ImageView::setLoadingImageView(const QString& url) {
    setPreview(defaultPicture, url, 1);
}

QSize ImageView::sizeHint() const {
    return _image.deviceIndependentSize().toSize();
}

bool ImageView::setFormProperty(const FormProperty& property) {
    if (!property.is("contentMode"))
        return property.set("image", this, &ImageView::setImage) || View::setFormProperty(property);
    setContentMode(ContentMode(property.choice({"aspectFill", "aspectFit", "scaleToFill", "center", "stretch"})));
    return true;
}

void ImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    paintBackground(painter);
    drawImage(painter, rect(), _image, _contentMode, cornerRadius());
    paintBorder(painter);
}

void ImageView::resizeEvent(QResizeEvent*) {
    if (_spinner)
        _spinner->move(rect().center() - _spinner->rect().center());
}

void ImageView::display(const QImage& image) {
    change(_image, image);
    updateGeometry();
}

void ImageView::setSpinning(bool spinning) {
    if (spinning && !_spinner) {
        _spinner = new ActivityIndicator(this);
        resizeEvent(nullptr);
    }
    if (_spinner)
        _spinner->setVisible(spinning);
}

} // namespace mirovo
