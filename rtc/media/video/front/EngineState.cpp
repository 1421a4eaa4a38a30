#include "rtc/media/video/front/EngineState.h"

namespace qivmme {

int EngineState::result(ViEError error) {
    if (error == ViENoError)
        return 0;
    _lastError = error;
    return -1;
}

std::shared_ptr<Channel> EngineState::channel(int id) {
    const auto all = channels.lock();
    const auto found = all->find(id);
    return found == all->end() ? nullptr : found->second;
}

int EngineState::newId() {
    return _lastId = _lastId + 1 == FirstFileId ? LastFileId + 1 : _lastId + 1;
}

void EngineState::disconnectInput(int sourceId) {
    const auto all = *channels.lock();
    for (const auto& [id, channel] : all)
        if (channel->inputId() == sourceId)
            channel->disconnectInput();
}

Renderer* EngineState::renderer(int id) {
    if (const auto found = channel(id))
        return &found->renderer();
    if (const auto found = captures.find(id); found != captures.end())
        return &found->second->renderer();
    const auto found = playedFiles.find(id);
    return found == playedFiles.end() ? nullptr : &found->second.renderer;
}

PictureSource* EngineState::source(int id) {
    if (const auto found = captures.find(id); found != captures.end())
        return &found->second->pictures();
    const auto found = playedFiles.find(id);
    return found == playedFiles.end() ? nullptr : &found->second.pictures;
}

} // namespace qivmme
