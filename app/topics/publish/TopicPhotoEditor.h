#pragma once

#include "app/data/Affix.h"
#include "app/ui/Screen.h"

namespace mirovo {

/// The photos of a topic that is being written, each uploaded as soon as it is chosen, and the tile that adds one.
/// The close button of a photo sends its index on `toDelPhotoSig`.
class TopicPhotoEditor : public GridView {
public:
    TopicPhotoEditor();

    /// Photos are picked over `screen`.
    void attachTo(ViewController& screen);
    void setPhotos(const Refs<Affix>& stored);
    void removePhoto(int index);

    bool isUploading() const;
    /// In order; that of a failed upload is empty.
    QStringList photoIds() const;

protected:
    void resizeEvent(QResizeEvent*) override { updateConstraints(); }

private:
    struct Photo {
        Ref<Affix> affix;
        /// Null for a photo that the topic had before.
        QImage image = {};
    };

    void upload(const QImage& image);
    void showPhotos();
    void fillTile(int index, QWidget& tile);

    std::vector<Photo> _photos;
};

} // namespace mirovo
