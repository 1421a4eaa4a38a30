#pragma once

#include "app/base/Signal.h"

#include <QCache>
#include <QImage>

#include <map>

namespace mirovo {

/// Remote pictures: from memory (at once), else from the disk, else from the network. Those who ask for one address at
/// the same time share one load, which ends with the last of them. Failures are not remembered. Files are read, written
/// and decoded in other threads, so a large photo never holds a frame up.
class ImageLoader {
public:
    static ImageLoader& shared();

    /// `folder` is cut back to `diskLimit` bytes now, and whenever an eighth of that has been stored. The pictures that
    /// nobody has read for longest go first.
    explicit ImageLoader(QString folder, qint64 diskLimit = 200 << 20);

    Signal<QImage> load(const QString& url);
    /// What has arrived so far, a null image at first, and in the end the whole picture.
    Signal<QImage> loadProgressively(const QString& url);
    /// For controls: `show` gets the picture; then, or after a failure with a null image, `completion` runs.
    Disposable loadInto(const QString& url, Handler<QImage> show, Handler<QImage> completion);

    /// Whether any picture that somebody waits for is in another thread's hands.
    static bool isDecoding();

private:
    class Folder;
    using Progress = std::function<void(const QByteArray& soFar)>;

    Signal<QImage> obtain(const QString& url, const Progress& onProgress);

    std::shared_ptr<Folder> _folder;
    QCache<QString, QImage> _memory{64 << 20};
    std::map<QString, Signal<QImage>> _underWay;
};

} // namespace mirovo
