#pragma once

#include "app/base/Model.h"

#include <QPointer>
#include <QString>

namespace mirovo {

class VideoView;

/// A participant of the real-time conference, and the view that shows its picture.
class ConfMember {
public:
    ConfMember(QString userUri, QString username, int state);
    ~ConfMember();

    const QString userUri;
    /// The id in that URI, which is the app's user id.
    const QString username;
    const int state;
    /// What its video is asked for with.
    int pictureSize = 1024;
    int frameRate = 30;
    int volume = 0;
    /// The bits of MTC_CONF_MEDIA.
    uint32_t forwardMediaType = 0;

    /// Its user URI; for oneself, the camera's id.
    const QString& renderId() const { return _renderId; }
    void replaceRenderId(const QString& renderId);

    /// It shows in one view at a time, and in none for null.
    void startRender(VideoView* view);
    void stopRender();
    bool isRendering() const;

    QString description() const;

private:
    QString _renderId;
    QPointer<VideoView> _renderView;
};

QString describe(const Refs<ConfMember>& members);

} // namespace mirovo
