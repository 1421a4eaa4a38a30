#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

class RenderFront final : public ViERender {
public:
    explicit RenderFront(EngineState& state) : _state(state) {}

    int AddRenderer(int id) override {
        return onRenderer(id, [](Renderer& renderer) { return unless(renderer.add(), ViERendererExists); });
    }

    int RemoveRenderer(int id) override { return undo(id, &Renderer::remove); }

    int StartRender(int id) override {
        return onRenderer(id, [](Renderer& renderer) { return unless(renderer.start(), ViEInvalidRenderId); });
    }

    int StopRender(int id) override { return undo(id, &Renderer::stop); }

    int SetRenderUniqueId(int id, std::string_view name) override {
        return onRenderer(id, [&](Renderer& renderer) {
            if (name.size() > MaxVideoNameLength)
                return ViEInvalidArgument;
            renderer.setName(name);
            return ViENoError;
        });
    }

    int RegisterRenderObserver(int id, ViERenderObserver& observer) override {
        return _state.setObserver(id, &ChannelObservers::render, &observer);
    }

private:
    template <class Body>
    int onRenderer(int id, Body&& body) {
        return _state.call([&] {
            Renderer* const renderer = _state.renderer(id);
            return renderer ? body(*renderer) : ViEInvalidRenderId;
        });
    }

    int undo(int id, void (Renderer::*step)()) {
        return _state.call([&] {
            if (Renderer* const renderer = _state.renderer(id))
                (renderer->*step)();
        });
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViERender> makeRenderFront(EngineState& state) {
    return std::make_unique<RenderFront>(state);
}

} // namespace qivmme
