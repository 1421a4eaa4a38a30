#pragma once

#include <vpx/vpx_codec.h>

namespace qivmme::vp8 {

/// Owns an encoder or decoder of the library, once it has been opened.
struct Context {
    Context() = default;
    ~Context() {
        if (codec.iface)
            vpx_codec_destroy(&codec);
    }
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    vpx_codec_ctx_t codec{};
};

} // namespace qivmme::vp8
