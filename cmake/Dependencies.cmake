# The libraries of others, as imported targets. Their Debian packages stand in scripts/packages.txt.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

find_package(BZip2 REQUIRED)
find_package(CURL REQUIRED)
find_package(EXPAT REQUIRED)
find_package(LibArchive REQUIRED)
find_package(OpenSSL REQUIRED COMPONENTS Crypto)
find_package(ZLIB REQUIRED)
pkg_check_modules(Httplib REQUIRED IMPORTED_TARGET cpp-httplib)
pkg_check_modules(JsonC REQUIRED IMPORTED_TARGET json-c)

find_package(GTest REQUIRED CONFIG)

if(MIROVO_APP)
    find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Network Svg Test UiTools WebEngineWidgets Widgets)
endif()
