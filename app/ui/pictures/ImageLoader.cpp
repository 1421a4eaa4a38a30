#include "app/ui/pictures/ImageLoader.h"

#include "app/base/AppFolders.h"
#include "app/base/HttpTransfer.h"
#include "app/base/MainQueue.h"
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

namespace mirovo {

namespace {

// No screen of a phone shows more, and a camera's whole picture would fill the memory cache by itself.
constexpr int LongestSide = 1600;
/// Until a picture is fetched anew.
constexpr int FreshDays = 7;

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
    Folder(QString path, qint64 limit) : _path(std::move(path)), _limit(limit) { QDir().mkpath(_path); }

    QString pathOf(const QString& url) const {
        return _path + '/' + QCryptographicHash::hash(url.toUtf8(), QCryptographicHash::Sha256).toHex();
    }

    /// Invalid for a picture that isn't there, or that the next cut takes away in any case.
    QDateTime timeOfFetch(const QString& path) const {
        const QFileInfo file(path);
        return file.exists() && file.size() <= _limit ? file.lastModified() : QDateTime();
    }

    static void setTimeOfFetch(const QString& path, const QDateTime& time) {
        if (QFile file(path); file.open(QIODevice::ReadOnly))
            file.setFileTime(time, QFileDevice::FileModificationTime);
    }

    static QImage read(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? decode(file.readAll()) : QImage();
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

    void cutBack() const {
        qint64 room = _limit;
        // The newest first.
        for (const QFileInfo& file : QDir(_path).entryInfoList(QDir::Files, QDir::Time))
            if ((room -= file.size()) < 0)
                QFile::remove(file.filePath());
    }

private:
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
        if (const Picture* kept = _memory[url]) {
            const Picture picture = *kept;
            sink.send(picture.image);
            if (!picture.isOld())
                return sink.complete();
        }
        if (!_underWay.contains(url)) {
            const Signal<QImage> once([this, url](const Sink<QImage>& all) {
                all.onDispose([this, url] { _underWay.erase(url); });
                (_memory.contains(url) ? fetchAnew(url) : obtain(url, {})).feed(all);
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

bool ImageLoader::Picture::isOld() const {
    // One from the future was fetched while the date was wrong.
    return std::abs(fetchedAt.daysTo(MainQueue::now())) >= FreshDays;
}

Signal<QImage> ImageLoader::obtain(const QString& url, const Progress& onProgress) {
    const QString path = _folder->pathOf(url);
    const QDateTime fetchedAt = _folder->timeOfFetch(path);
    if (!fetchedAt.isValid())
        return fetch(url, onProgress);
    return inBackground([path] { return Folder::read(path); })
        .flatMap([this, url, onProgress, fetchedAt](const QImage& image) {
            if (image.isNull())
                return fetch(url, onProgress);
            const Picture picture{image, fetchedAt};
            keep(url, picture);
            return picture.isOld() ? fetchAnew(url).startWith(image) : Signal<QImage>::just(image);
        });
}

Signal<QImage> ImageLoader::fetch(const QString& url, const Progress& onProgress) {
    const auto store = [folder = _folder, path = _folder->pathOf(url)](const http::Reply& reply) {
        return inBackground([folder, path, bytes = reply.body] { return folder->decodeAndStore(bytes, path); });
    };
    return http::transfer({.method = "GET",
                           .url = QUrl(url),
                           .timeout = HttpClient::DefaultTimeout,
                           .onProgress = onProgress,
                           .isPicture = true})
        .flatMap(store)
        .tryMap(&pictureIn)
        .onValue([this, url](const QImage& image) {
            keep(url, {image, MainQueue::now()});
        });
}

Signal<QImage> ImageLoader::fetchAnew(const QString& url) {
    return fetch(url, {}).catchError([this, url](const Error&) {
        // Again tomorrow, and not at each look. The memory may have lost the picture by the next.
        const QDateTime almostOld = MainQueue::now().addDays(1 - FreshDays);
        if (Picture* picture = _memory[url])
            picture->fetchedAt = almostOld;
        Folder::setTimeOfFetch(_folder->pathOf(url), almostOld);
        return Signal<QImage>::empty();
    });
}

void ImageLoader::keep(const QString& url, const Picture& picture) {
    _memory.insert(url, new Picture(picture), picture.image.sizeInBytes());
    // Only now, since many files take seconds, and behind the pictures that are waiting to be decoded.
    if (!std::exchange(_hasCutBack, true))
        decoders().start([folder = _folder] { folder->cutBack(); }, -1);
}

} // namespace mirovo
