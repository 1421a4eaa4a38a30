#include "app/rooms/model/ConfMember.h"

#include "app/rooms/RoomLog.h"
#include "app/rooms/conference/VideoView.h"
#include "rtc/media/devices/video/MdlVideo.h"

namespace mirovo {

ConfMember::ConfMember(QString userUri, QString username, int state)
    : userUri(std::move(userUri)), username(std::move(username)), state(state) {}

ConfMember::~ConfMember() = default;

void ConfMember::replaceRenderId(const QString& renderId) {
    if (_renderView)
        Mdl_VideoRenderReplace(_renderView, _renderId.toStdString(), renderId.toStdString());
    _renderId = renderId;
}

void ConfMember::startRender(VideoView* view) {
    if (view == _renderView)
        return;
    stopRender();
    _renderView = view;
    if (!view)
        return;
    logRoom("%1 is to be seen in %2", username, view->objectName());
    Mdl_VideoRenderStart(view, 0);
    Mdl_VideoRenderAdd(view, _renderId.toStdString(), 0, int(qivmme::RenderMode::Fill));
}

void ConfMember::stopRender() {
    if (!_renderView)
        return;
    Mdl_VideoRenderRemove(_renderView, _renderId.toStdString());
    Mdl_VideoRenderStop(_renderView);
    _renderView = nullptr;
}

bool ConfMember::isRendering() const {
    return !_renderView.isNull();
}

QString ConfMember::description() const {
    constexpr const char* MediaNames[] = {"ConfMediaUnknown", "ConfMediaAudio", "ConfMediaVideo", "ConfMediaAll"};
    return QString(R"({"UserUri" = "%1", "Username" = "%2", "ForwardMediaType" = "%3"})")
        .arg(userUri, username, MediaNames[forwardMediaType < std::size(MediaNames) ? forwardMediaType : 0]);
}

QString describe(const Refs<ConfMember>& members) {
    QStringList descriptions;
    for (const Ref<ConfMember>& member : members)
        descriptions << member->description();
    return '(' + descriptions.join(", ") + ')';
}

} // namespace mirovo
