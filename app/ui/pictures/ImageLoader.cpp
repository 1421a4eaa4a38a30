#include "app/ui/pictures/ImageLoader.h"

#include "app/base/AppFolders.h"
#include "app/base/HttpTransfer.h"
#include "app/base/Share.h"
#include "app/ui/pictures/Images.h"

#include <QCryptographicHash>
#include <QDir>
#include <QSaveFile>

namespace mirovo {

namespace {

// No screen of a phone shows more, and a camera's whole picture would fill the memory cache by itself.
constexpr int longestSide = 1600;

} // namespace

ImageLoader& ImageLoader::shared() {
    static ImageLoader loader(QDir(AppFolders::cache()).filePath("pictures"));
    return loader;
}

ImageLoader::ImageLoader(QString folder, qint64 diskLimit) : _folder(std::move(folder)) {
    QDir().mkpath(_folder);
    for (const QFileInfo& file : QDir(_folder).entryInfoList(QDir::Files, QDir::Time))
        if ((diskLimit -= file.size()) < 0)
            QFile::remove(file.filePath());
}

Signal<QImage> ImageLoader::load(const QString& url) {
    return Signal<QImage>([this, url](const Sink<QImage>& sink) {
        if (const std::optional<QImage> image = cached(url))
            return sink.succeed(*image);
        if (!_underWay.contains(url)) {
            const Signal<QImage> request([this, url](const Sink<QImage>& all) {
                all.onDispose([this, url] { _underWay.erase(url); });
                fetch(url, {}).feed(all);
            });
            _underWay.emplace(url, share(request));
        }
        Signal<QImage>(_underWay.at(url)).feed(sink);
    });
}

Signal<QImage> ImageLoader::loadProgressively(const QString& url) {
    return Signal<QImage>([this, url](const Sink<QImage>& sink) {
        if (const std::optional<QImage> image = cached(url))
            return sink.succeed(*image);
        sink.send({});
        // Decoded anew each time the bytes have grown by half, which keeps the work in proportion to the size.
        const auto showPart = [sink, decoded = qsizetype(0)](const QByteArray& soFar) mutable {
            if (soFar.size() > decoded + decoded / 2) {
                decoded = soFar.size();
                sink.send(imageWithData(soFar));
            }
        };
        fetch(url, showPart).feed(sink);
    });
}

Disposable ImageLoader::loadInto(const QString& url, Handler<QImage> show, Handler<QImage> completion) {
    return load(url).onValue(std::move(show)).listen(completion, [completion] { completion({}); });
}

Signal<QImage> ImageLoader::fetch(const QString& url, std::function<void(const QByteArray&)> onProgress) {
    const http::Request request{
        .method = "GET", .url = QUrl(url), .timeout = HttpClient::defaultTimeout, .onProgress = std::move(onProgress)};
    return http::transfer(request).tryMap([this, url](const http::Reply& reply) -> Result<QImage> {
        const QImage image = remember(url, reply.body);
        if (image.isNull())
            return Error::described(Error::responseDomain, int(ResponseError::BadContentType),
                                    "The answer is no picture.");
        if (QSaveFile file(pathOf(url)); file.open(QIODevice::WriteOnly)) {
            file.write(reply.body);
            file.commit();
        }
        return image;
    });
}

std::optional<QImage> ImageLoader::cached(const QString& url) {
    if (const QImage* image = _memory[url])
        return *image;
    QFile file(pathOf(url));
    const QImage image = file.open(QIODevice::ReadOnly) ? remember(url, file.readAll()) : QImage();
    return image.isNull() ? std::nullopt : std::optional(image);
}

QImage ImageLoader::remember(const QString& url, const QByteArray& bytes) {
    QImage image = imageWithData(bytes);
    if (std::max(image.width(), image.height()) > longestSide)
        image = resizeWithinWidth(image, longestSide, longestSide);
    if (!image.isNull())
        _memory.insert(url, new QImage(image), image.sizeInBytes());
    return image;
}

QString ImageLoader::pathOf(const QString& url) const {
    return _folder + '/' + QCryptographicHash::hash(url.toUtf8(), QCryptographicHash::Sha256).toHex();
}

} // namespace mirovo
