#include "app/ui/pictures/ImageLoader.h"

#include "app/base/AppFolders.h"
#include "app/base/HttpTransfer.h"
#include "app/base/Share.h"
#include "app/ui/pictures/Images.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFutureWatcher>
#include <QPointer>
#include <QPromise>
#include <QTemporaryFile>
#include <QThreadPool>

#include <sys/stat.h>

namespace mirovo {

namespace {

// No screen of a phone shows more, and a camera's whole picture would fill the memory cache by itself.
constexpr int LongestSide = 1600;

int decodesUnderWay = 0;

/// Of our own, since the main thread paints with `QImage::scaled`, which waits for free threads of Qt's pool.
QThreadPool& decoders() {
    static std::unique_ptr<QThreadPool> pool;
    if (!pool) {
        pool = std::make_unique<QThreadPool>();
        pool->setMaxThreadCount(2);
        // While the application still has all that decoding uses. Its children end too late for that.
        qAddPostRoutine([] {
            pool->clear();
            pool.reset();
        });
    }
    return *pool;
}

Signal<QImage> inBackground(std::function<QImage()> work) {
    return Signal<QImage>([work](const Sink<QImage>& sink) {
        const auto promise = std::make_shared<QPromise<QImage>>();
        const QPointer watcher = new QFutureWatcher<QImage>(QCoreApplication::instance());
        QObject::connect(watcher, &QFutureWatcherBase::resultReadyAt,
                         [watcher, sink] { sink.succeed(watcher->result()); });
        watcher->setFuture(promise->future());
        ++decodesUnderWay;
        sink.onDispose([watcher] {
            --decodesUnderWay;
            if (!watcher)
                return;
            watcher->cancel();
            watcher->deleteLater();
        });
        decoders().start([promise, work] {
            promise->start();
            if (!promise->isCanceled())
                promise->addResult(work());
            promise->finish();
        });
    });
}

QImage decode(const QByteArray& bytes) {
    const QImage image = imageWithData(bytes);
    return std::max(image.width(), image.height()) > LongestSide ? resizeWithinWidth(image, LongestSide, LongestSide)
                                                                 : image;
}

Result<QImage> pictureIn(const QImage& decoded) {
    if (decoded.isNull())
        return Error::described(Error::responseDomain, int(ResponseError::BadContentType), "The answer is no picture.");
    return decoded;
}

} // namespace

/// The stored pictures. All threads use it at once, and so may another process: whoever reads a file that is removed
/// meanwhile still gets the whole of it, and whoever finds none fetches the picture anew.
class ImageLoader::Folder {
public:
    Folder(QString path, qint64 limit) : _path(std::move(path)), _limit(limit) {
        QDir().mkpath(_path);
        cutBack();
    }

    QString pathOf(const QString& url) const {
        return _path + '/' + QCryptographicHash::hash(url.toUtf8(), QCryptographicHash::Sha256).toHex();
    }

    static QImage read(const QString& path) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            return {};
        // As if it were new: it is cut back last.
        futimens(file.handle(), nullptr);
        return decode(file.readAll());
    }

    QImage decodeAndStore(const QByteArray& bytes, const QString& path) {
        const QImage image = decode(bytes);
        // Renamed into place, so that nobody reads half a picture.
        if (QTemporaryFile file(path); !image.isNull() && file.open() && file.write(bytes) == bytes.size()) {
            QFile::remove(path);
            file.setAutoRemove(!file.rename(path));
            _storedSinceCut += bytes.size();
        }
        if (_storedSinceCut >= _limit / 8 && _storedSinceCut.exchange(0) > 0)
            cutBack();
        return image;
    }

private:
    void cutBack() const {
        qint64 room = _limit;
        for (const QFileInfo& file : QDir(_path).entryInfoList(QDir::Files, QDir::Time))
            if ((room -= file.size()) < 0)
                QFile::remove(file.filePath());
    }

    const QString _path;
    const qint64 _limit;
    std::atomic<qint64> _storedSinceCut = 0;
};

ImageLoader& ImageLoader::shared() {
    static ImageLoader loader(QDir(AppFolders::cache()).filePath("pictures"));
    return loader;
}

ImageLoader::ImageLoader(QString folder, qint64 diskLimit)
    : _folder(std::make_shared<Folder>(std::move(folder), diskLimit)) {}

Signal<QImage> ImageLoader::load(const QString& url) {
    return Signal<QImage>([this, url](const Sink<QImage>& sink) {
        if (const QImage* image = _memory[url])
            return sink.succeed(QImage(*image));
        if (!_underWay.contains(url)) {
            const Signal<QImage> once([this, url](const Sink<QImage>& all) {
                all.onDispose([this, url] { _underWay.erase(url); });
                obtain(url, {}).feed(all);
            });
            _underWay.emplace(url, share(once));
        }
        Signal<QImage>(_underWay.at(url)).feed(sink);
    });
}

Signal<QImage> ImageLoader::loadProgressively(const QString& url) {
    return Signal<QImage>([this, url](const Sink<QImage>& sink) {
        if (_memory.contains(url))
            return load(url).feed(sink);
        sink.send({});
        // Decoded anew each time the bytes have grown by half, which keeps the work in proportion to the size.
        const auto showPart = [sink, decoded = qsizetype(0)](const QByteArray& soFar) mutable {
            if (soFar.size() <= decoded + decoded / 2)
                return;
            decoded = soFar.size();
            inBackground([soFar] { return decode(soFar); })
                .feed(
                    sink, [sink](const QImage& part) { sink.send(part); }, Handler<Unit>());
        };
        obtain(url, showPart).feed(sink);
    });
}

Disposable ImageLoader::loadInto(const QString& url, Handler<QImage> show, Handler<QImage> completion) {
    return load(url).onValue(std::move(show)).listen(completion, [completion] { completion({}); });
}

bool ImageLoader::isDecoding() {
    return decodesUnderWay > 0;
}

Signal<QImage> ImageLoader::obtain(const QString& url, const Progress& onProgress) {
    const QString path = _folder->pathOf(url);
    const auto store = [folder = _folder, path](const http::Reply& reply) {
        return inBackground([folder, path, bytes = reply.body] { return folder->decodeAndStore(bytes, path); });
    };
    const Signal<QImage> fromNetwork = http::transfer({.method = "GET",
                                                       .url = QUrl(url),
                                                       .timeout = HttpClient::DefaultTimeout,
                                                       .onProgress = onProgress,
                                                       .isPicture = true})
                                           .flatMap(store)
                                           .tryMap(&pictureIn);
    const Signal<QImage> fromDisk =
        QFile::exists(path) ? inBackground([path] { return Folder::read(path); }) : Signal<QImage>::just({});
    return fromDisk
        .flatMap(
            [fromNetwork](const QImage& image) { return image.isNull() ? fromNetwork : Signal<QImage>::just(image); })
        .onValue([this, url](const QImage& image) { _memory.insert(url, new QImage(image), image.sizeInBytes()); });
}

} // namespace mirovo
