# How everything is compiled and linked.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# -fPIC for programs too: Qt asks for it, and a precompiled header only serves code with the same flags.
# A warning fails the builds that are tested, but never keeps ./run from starting.
add_compile_options(-Wall -Wextra $<$<CONFIG:Debug>:-Werror> -Wnon-virtual-dtor -fPIC
    -ffile-prefix-map=${PROJECT_SOURCE_DIR}/=)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    # When it optimises, GCC 12 reports these inside the standard library's own strings and containers.
    add_compile_options(-Wno-restrict -Wno-maybe-uninitialized)
endif()

if(MIROVO_SANITIZE)
    add_compile_options(-fsanitize=${MIROVO_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
    # What the checks tell of each place is full of addresses. At a fixed place of its own a program needn't relocate
    # them, which takes a third of its size and half of its start.
    add_link_options(-fsanitize=${MIROVO_SANITIZE} $<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
endif()
if(MIROVO_FUZZ)
    add_compile_options(-fsanitize=fuzzer-no-link)
endif()

find_program(CCACHE ccache)
if(CCACHE)
    # Paths relative to the checkout, so that several checkouts share one cache. The inode cache spares reading
    # a precompiled header anew for each source.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_link_options(-fuse-ld=mold)
endif()
