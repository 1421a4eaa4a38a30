#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

#include <vector>

namespace peers {

/// One file part of a multipart request.
struct UploadedFile {
    QString field;
    QString fileName;
    QString type;
    QByteArray data;
};

/// A request as it reached the service.
struct Request {
    QString method;
    QString path;   ///< As the client writes it: "api/user/login".
    QString target; ///< Path and query, still encoded.
    QMap<QString, QString> query;
    QMap<QString, QString> form; ///< The fields of a form body, or the text parts of a multipart one.
    std::vector<UploadedFile> files;
};

} // namespace peers
