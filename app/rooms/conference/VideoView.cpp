#include "app/rooms/conference/VideoView.h"

#include "app/base/MainQueue.h"
#include "app/rooms/RoomLog.h"
#include "app/ui/forms/Registry.h"
#include "app/ui/pictures/ImageLoader.h"
#include "app/ui/pictures/Images.h"
#include "rtc/media/devices/video/MdlVideo.h"

#include <libyuv/convert_argb.h>

namespace mirovo {

namespace {

using qivmme::I420Frame;
using qivmme::RenderMode;

/// Whoever stops sending says nothing, and would stay on the screen as a still.
constexpr auto PictureLifetime = 3s;
constexpr QColor Backdrop{0x14, 0x1E, 0x2A};
constexpr int LargestAvatar = 112;

I420Frame fitting(const I420Frame& frame, QSize size) {
    const QSize fitted = QSize(frame.width(), frame.height()).scaled(size, Qt::KeepAspectRatio);
    I420Frame framed = I420Frame::black(size.width(), size.height());
    framed.paste(frame.scaled(fitted.width(), fitted.height()), (size.width() - fitted.width()) / 2,
                 (size.height() - fitted.height()) / 2);
    return framed;
}

} // namespace

MIROVO_REGISTER(VideoView);

VideoView::VideoView(QWidget* parent) : View(parent) {
    setBackgroundColor(Backdrop);
    // What it covers, another video above all, is then not painted with each picture.
    setAttribute(Qt::WA_OpaquePaintEvent);
}

VideoView::~VideoView() {
    Mdl_VideoRenderStop(this);
}

void VideoView::setAvatarWithUrl(const QString& url) {
    change(_avatar, imageNamed("item_avatar_default"));
    _avatarLoad = ImageLoader::shared().loadInto(url, [this](const QImage& image) { change(_avatar, image); }, {});
}

void VideoView::setBorderRadius(double radius) {
    View::setBorderRadius(radius);
    setAttribute(Qt::WA_OpaquePaintEvent, radius <= 0);
}

void VideoView::showFrame(const I420Frame& frame, RenderMode mode) {
    const std::lock_guard lock(_mutex);
    if (!std::exchange(_newest, Picture{frame, mode}))
        QMetaObject::invokeMethod(
            this, [this] { takeNewest(); }, Qt::QueuedConnection);
}

void VideoView::takeNewest() {
    std::unique_lock lock(_mutex);
    Picture newest = *std::exchange(_newest, {});
    lock.unlock();
    display(std::move(newest));
}

void VideoView::display(Picture picture) {
    if (bool(picture.frame) != bool(_shown.frame))
        logRoom(picture.frame ? "%1 shows a picture" : "%1 gets no pictures any more", objectName());
    _shown = std::move(picture);
    _imageIsCurrent = false;
    _expiry = _shown.frame ? MainQueue::after(PictureLifetime, [this] { display({}); }) : Disposable();
    update();
}

const QImage& VideoView::image() {
    const QSize pixels = size() * devicePixelRatioF();
    if (_imageIsCurrent && _image.size() == pixels)
        return _image;
    if (_image.size() != pixels)
        _image = QImage(pixels, QImage::Format_RGB32);
    const I420Frame upright = _shown.frame.upright();
    const I420Frame frame =
        _shown.mode == RenderMode::Fill ? upright.filling(pixels.width(), pixels.height()) : fitting(upright, pixels);
    if (frame) {
        libyuv::I420ToARGB(frame.y(), frame.strideY(), frame.u(), frame.strideUV(), frame.v(), frame.strideUV(),
                           _image.bits(), int(_image.bytesPerLine()), frame.width(), frame.height());
    }
    if (_shown.frame.mirrored)
        _image.mirror(true, false);
    _imageIsCurrent = true;
    return _image;
}

void VideoView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (!_shown.frame) {
        paintBackground(painter);
        paintAvatar(painter);
    } else if (cornerRadius() > 0) {
        QBrush picture(image());
        picture.setTransform(QTransform::fromScale(1 / devicePixelRatioF(), 1 / devicePixelRatioF()));
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(picture);
        painter.drawRoundedRect(rect(), cornerRadius(), cornerRadius());
    } else {
        painter.drawImage(rect(), image());
    }
    paintBorder(painter);
}

void VideoView::paintAvatar(QPainter& painter) const {
    const int side = std::min(LargestAvatar, std::min(width(), height()) / 2);
    // A little above the middle, since bubbles and buttons take the lower part.
    const QRect place((width() - side) / 2, (height() - side) * 2 / 5, side, side);
    drawImage(painter, place, _avatar, ContentMode::AspectFill, side / 2.0);
}

} // namespace mirovo
