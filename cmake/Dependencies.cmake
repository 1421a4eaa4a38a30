# The libraries of others, as imported targets. Their Debian packages stand in scripts/packages.txt.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

find_package(BZip2 REQUIRED)
find_package(CURL REQUIRED)
find_package(EXPAT REQUIRED)
find_package(LibArchive REQUIRED)
find_package(OpenSSL REQUIRED COMPONENTS Crypto)
pkg_check_modules(Httplib REQUIRED IMPORTED_TARGET cpp-httplib)
pkg_check_modules(JsonC REQUIRED IMPORTED_TARGET json-c)

# Codecs, signal processing and devices
find_package(cubeb REQUIRED CONFIG)
find_package(JPEG REQUIRED)
pkg_check_modules(AacEncoder REQUIRED IMPORTED_TARGET vo-aacenc)
pkg_check_modules(Amr REQUIRED IMPORTED_TARGET opencore-amrnb opencore-amrwb vo-amrwbenc)
pkg_check_modules(Bcg729 REQUIRED IMPORTED_TARGET libbcg729)
pkg_check_modules(FreeType REQUIRED IMPORTED_TARGET freetype2)
pkg_check_modules(Libav REQUIRED IMPORTED_TARGET libavcodec libavformat libavutil libswresample libswscale)
pkg_check_modules(OpenH264 REQUIRED IMPORTED_TARGET openh264)
pkg_check_modules(Opus REQUIRED IMPORTED_TARGET opus)
pkg_check_modules(SpanDsp REQUIRED IMPORTED_TARGET spandsp)
pkg_check_modules(SpeexDsp REQUIRED IMPORTED_TARGET speexdsp)
pkg_check_modules(Vpx REQUIRED IMPORTED_TARGET vpx)
# These two describe themselves to neither CMake nor pkg-config.
add_library(Sonic::Sonic INTERFACE IMPORTED)
target_link_libraries(Sonic::Sonic INTERFACE sonic)
add_library(Yuv::Yuv INTERFACE IMPORTED)
target_link_libraries(Yuv::Yuv INTERFACE yuv)
target_compile_definitions(Yuv::Yuv INTERFACE HAVE_JPEG)

# Protocols
pkg_check_modules(Rtmp REQUIRED IMPORTED_TARGET librtmp)
pkg_check_modules(Srtp REQUIRED IMPORTED_TARGET libsrtp2)
pkg_check_modules(Zmq REQUIRED IMPORTED_TARGET libzmq)

if(MIROVO_TESTS)
    find_package(GTest REQUIRED CONFIG)
endif()

if(MIROVO_FUZZ)
    find_package(Qt6 6.4 REQUIRED COMPONENTS Core)
endif()

if(MIROVO_APP)
    find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Network Svg Test UiTools WebEngineWidgets Widgets)
    pkg_check_modules(Gio REQUIRED IMPORTED_TARGET gio-2.0)
    # Its -pthread doesn't go with the precompiled headers.
    set_property(TARGET PkgConfig::Gio PROPERTY INTERFACE_COMPILE_OPTIONS)
    pkg_check_modules(XScreenSaver REQUIRED IMPORTED_TARGET xscrnsaver x11)
endif()
