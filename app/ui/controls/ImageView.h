#pragma once

#include "app/base/Sink.h"
#include "app/ui/pictures/Images.h"
#include "app/ui/views/View.h"

namespace mirovo {

class ActivityIndicator;

/// A named or remote picture; it fills the view unless told otherwise. Whatever sets a picture ends a load under way,
/// so a late answer never lands in a reused row.
/// In a form: image, contentMode (aspectFill, aspectFit, scaleToFill, center, stretch).
class ImageView : public View {
public:
    using View::View;

    const QImage& image() const { return _image; }
    void setImage(const QImage& image);
    void setImageNamed(const QString& name) { setImage(imageNamed(name)); }
    void setContentMode(ContentMode mode) { change(_contentMode, mode); }
    void setBorderRadius(double radius) override { Styled::setBorderRadius(radius); }

    /// The placeholder, a named picture, shows until and unless the remote one comes. `completion` gets that, or a
    /// null image.
    void setImageWithUrl(const QString& url, const QString& placeholder, Handler<QImage> completion = {});

    /// Shows the placeholder while it loads. With status 1 a spinner turns and the picture shows as it arrives; with
    /// any other the view ends up empty when no picture comes.
    void setPreview(const QString& placeholder, const QString& url, int status);
    /// `setPreview` with the app's default picture: status 0, 0 and 1.
    void setHearImageView(const QString& url);
    void setNormalImageView(const QString& url);
    void setLoadingImageView(const QString& url);

    QSize sizeHint() const override;
    bool setFormProperty(const FormProperty& property) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void display(const QImage& image);
    void setSpinning(bool spinning);

    QImage _image;
    ContentMode _contentMode = ContentMode::AspectFill;
    ActivityIndicator* _spinner = nullptr;
    Disposable _load;
};

} // namespace mirovo
