#pragma once

#include "app/base/Disposable.h"
#include "app/ui/views/View.h"
#include "rtc/media/devices/video/VideoRenderView.h"

#include <QImage>

#include <mutex>
#include <optional>

namespace mirovo {

/// Shows the pictures that the device layer hands it from any thread. It is an ordinary painted widget, so controls can
/// lie over it. While no pictures come it shows an avatar, if it was given one.
class VideoView : public View, public qivmme::VideoRenderView {
public:
    explicit VideoView(QWidget* parent = nullptr);
    ~VideoView() override;

    void setAvatarWithUrl(const QString& url);
    /// The picture on show; empty when there is none.
    const qivmme::I420Frame& frame() const { return _shown.frame; }

    void setBorderRadius(double radius) override;

    void showFrame(const qivmme::I420Frame& frame, qivmme::RenderMode mode) override;
    void clearFrame() override { showFrame({}, qivmme::RenderMode::Fill); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    struct Picture {
        qivmme::I420Frame frame;
        qivmme::RenderMode mode = qivmme::RenderMode::Fill;
    };

    void takeNewest();
    void display(Picture picture);
    /// `_shown` in RGB, at the size of the view.
    const QImage& image();
    void paintAvatar(QPainter& painter) const;

    std::mutex _mutex;
    std::optional<Picture> _newest; ///< set while a `takeNewest` is posted
    Picture _shown;
    QImage _image;
    bool _imageIsCurrent = false;
    QImage _avatar;
    Disposable _avatarLoad;
    Disposable _expiry;
};

} // namespace mirovo
