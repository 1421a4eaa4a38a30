#include "rtc/media/devices/video/MdlVideo.h"

#include "rtc/media/devices/video/Listeners.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/src/toolbox/Immortal.h"

#include <algorithm>

namespace qivmme {
namespace {

/// Which view shows which render id. Of a view's layers only the top one listens.
class Views {
public:
    bool start(VideoRenderView* view) {
        const std::lock_guard lock(_mutex);
        _views.try_emplace(view);
        return true;
    }

    bool add(VideoRenderView* view, std::string_view renderId, int zOrder, RenderMode mode) {
        return change(view, [&](std::vector<Layer>& layers) {
            std::erase_if(layers, [&](const Layer& layer) { return layer.renderId == renderId; });
            layers.insert(std::ranges::upper_bound(layers, zOrder, {}, &Layer::zOrder),
                          {std::string(renderId), zOrder, mode});
            return true;
        });
    }

    bool replace(VideoRenderView* view, std::string_view oldId, std::string_view newId) {
        return change(view, [&](std::vector<Layer>& layers) {
            const auto found = std::ranges::find(layers, oldId, &Layer::renderId);
            if (found != layers.end())
                found->renderId = newId;
            return found != layers.end();
        });
    }

    bool remove(VideoRenderView* view, std::string_view renderId) {
        bool emptied = false;
        const bool removed = change(view, [&](std::vector<Layer>& layers) {
            const bool found =
                std::erase_if(layers, [&](const Layer& layer) { return layer.renderId == renderId; }) > 0;
            emptied = found && layers.empty();
            return found;
        });
        if (emptied)
            view->clearFrame();
        return removed;
    }

    bool stop(VideoRenderView* view) {
        std::unique_lock lock(_mutex);
        const auto stopped = _views.extract(view);
        lock.unlock();
        if (stopped && !stopped.mapped().layers.empty()) {
            _shown.remove(stopped.mapped().listener);
            view->clearFrame();
        }
        return true;
    }

    void show(std::string_view renderId, const I420Frame& frame) {
        _shown.forEach(renderId, [&](const Shown& shown) { shown.view->showFrame(frame, shown.mode); });
    }

private:
    struct Layer {
        std::string renderId;
        int zOrder;
        RenderMode mode;
    };
    struct View {
        std::vector<Layer> layers; ///< from the bottom up
        uint64_t listener = 0;
    };
    struct Shown {
        VideoRenderView* view;
        RenderMode mode;
    };

    template <class Edit>
    bool change(VideoRenderView* view, const Edit& edit) {
        const std::lock_guard lock(_mutex);
        const auto found = _views.find(view);
        if (found == _views.end() || !edit(found->second.layers))
            return false;
        auto& [layers, listener] = found->second;
        _shown.remove(listener);
        listener = layers.empty() ? 0 : _shown.add(layers.back().renderId, {view, layers.back().mode});
        return true;
    }

    std::mutex _mutex; ///< never taken on a frame's way
    std::map<VideoRenderView*, View> _views;
    Listeners<Shown> _shown;
};

Views& views() {
    return rtc::immortal<Views>();
}

int result(bool done) {
    return done ? 0 : -1;
}

} // namespace

bool renderFrame(std::string_view renderId, const I420Frame& frame) {
    if (!isVideoName(renderId) || !frame)
        return false;
    views().show(renderId, frame);
    return true;
}

} // namespace qivmme

using namespace qivmme;

int Mdl_VideoRenderStart(VideoRenderView* view, int type) {
    return result(view && type == 0 && views().start(view));
}

int Mdl_VideoRenderAdd(VideoRenderView* view, std::string_view renderId, int zOrder, int mode) {
    const RenderMode renderMode = mode == 0 ? RenderMode::Fit : RenderMode::Fill;
    return result(isVideoName(renderId) && views().add(view, renderId, zOrder, renderMode));
}

int Mdl_VideoRenderReplace(VideoRenderView* view, std::string_view oldId, std::string_view newId) {
    return result(isVideoName(newId) && views().replace(view, oldId, newId));
}

int Mdl_VideoRenderRemove(VideoRenderView* view, std::string_view renderId) {
    return result(views().remove(view, renderId));
}

int Mdl_VideoRenderStop(VideoRenderView* view) {
    return result(views().stop(view));
}
