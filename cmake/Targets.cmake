# The few kinds of target there are. A folder's CMakeLists.txt names its target and what that may know;
# the sources are the .cpp files that lie in the folder. A library may be nothing but headers.
#
#   mirovo_library(name [LINKS ...] [QT | WIDGETS] [WHOLE] [SUBFOLDERS] [SOURCES ...])
#   mirovo_program(name [LINKS ...] [QT | WIDGETS] [SOURCES ...])
#   mirovo_plugin(name  [LINKS ...] [QT | WIDGETS] [SOURCES ...])
#   mirovo_test(name [CORES n] [LINKS ...] [QT | WIDGETS] [SOURCES ...]) test_<name>; its tests are <name>.Suite.Case
#   mirovo_benchmark(name [LINKS ...] [QT | WIDGETS] [SOURCES ...]) bench_<name>, run by ./bench <name>
#   mirovo_fuzzer(name SOURCES file [LINKS ...])                    fuzz_<name>
#
# QT and WIDGETS link Qt Core or Qt Widgets with its precompiled header; such a target is left out where Qt is
# (MIROVO_APP). WHOLE links every object of a library, for classes that register themselves by name.
# SUBFOLDERS takes the files of all folders below as well. The forms (.ui) and pictures (.svg) of a WIDGETS target are
# compiled in; a library that has some must be WHOLE.

include(GoogleTest)

# Adds every folder with a CMakeLists.txt below the given ones.
function(mirovo_add_folders)
    foreach(root IN LISTS ARGN)
        file(GLOB_RECURSE lists CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${root}/CMakeLists.txt)
        foreach(list IN LISTS lists)
            cmake_path(GET list PARENT_PATH folder)
            add_subdirectory(${folder})
        endforeach()
    endforeach()
endfunction()

function(_mirovo_precompile name)
    cmake_parse_arguments(arg "" "" "LINKS;HEADERS" ${ARGN})
    file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${name}.cpp)
    target_link_libraries(${name} PRIVATE ${arg_LINKS})
    target_precompile_headers(${name} PRIVATE
        <algorithm> <chrono> <functional> <map> <memory> <optional> <string> <variant> <vector> ${arg_HEADERS})
endfunction()

_mirovo_precompile(pch_standard HEADERS <atomic> <condition_variable> <deque> <mutex> <set> <span> <thread>)
if(MIROVO_APP)
    set(qt_headers <QDateTime> <QJsonArray> <QJsonObject> <QObject> <QPointer> <QString> <QUrl> <QVariant>)
    _mirovo_precompile(pch_qt LINKS Qt6::Core HEADERS ${qt_headers})
    _mirovo_precompile(pch_widgets LINKS Qt6::Widgets
        HEADERS ${qt_headers} <QBoxLayout> <QLabel> <QPainter> <QWidget> <qevent.h>)
endif()

# Optimises the sources that match the patterns in every build: loops over samples must keep up with the sound. The
# thread sanitizer would slow them down tenfold; they know no threads, and those who call them are watched.
function(mirovo_optimise)
    file(GLOB sources CONFIGURE_DEPENDS ${ARGN})
    set_source_files_properties(${sources} PROPERTIES
        COMPILE_OPTIONS "-O3;-fno-sanitize=thread" SKIP_PRECOMPILE_HEADERS ON)
endfunction()

# Reads the arguments that all kinds share, and leaves the calling function when the target is not to be built.
macro(_mirovo_arguments)
    cmake_parse_arguments(arg "QT;WIDGETS;WHOLE;SUBFOLDERS" "CORES" "LINKS;SOURCES" ${ARGN})
    if((arg_QT OR arg_WIDGETS) AND NOT MIROVO_APP)
        return()
    endif()
    set(glob GLOB)
    if(arg_SUBFOLDERS)
        set(glob GLOB_RECURSE)
    endif()
    if(NOT arg_SOURCES)
        file(${glob} arg_SOURCES CONFIGURE_DEPENDS *.cpp)
    endif()
endmacro()

# Each file is known by its bare name, as :/forms/LoginVC.ui or :/pictures/icn_back.svg, whichever folder holds it.
function(_mirovo_embed target)
    file(${glob} files CONFIGURE_DEPENDS *.ui *.svg)
    if(NOT files)
        return()
    endif()
    foreach(file IN LISTS files)
        cmake_path(GET file FILENAME bare_name)
        get_property(earlier GLOBAL PROPERTY MIROVO_EMBEDDED_${bare_name})
        if(earlier)
            message(FATAL_ERROR "Two forms or pictures have one name: ${earlier} and ${file}")
        endif()
        set_property(GLOBAL PROPERTY MIROVO_EMBEDDED_${bare_name} ${file})
    endforeach()
    list(TRANSFORM files REPLACE "^.*/(.*\\.ui)$" "<file alias=\"forms/\\1\">\\0</file>")
    list(TRANSFORM files REPLACE "^.*/(.*\\.svg)$" "<file alias=\"pictures/\\1\">\\0</file>")
    list(JOIN files "\n" entries)
    file(CONFIGURE OUTPUT ${target}.qrc CONTENT "<RCC><qresource>\n@entries@\n</qresource></RCC>\n" @ONLY)
    qt6_add_resources(compiled ${CMAKE_CURRENT_BINARY_DIR}/${target}.qrc)
    target_sources(${target} PRIVATE ${compiled})
endfunction()

function(_mirovo_configure target)
    target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/rtc/inc)
    target_link_libraries(${target} PUBLIC ${arg_LINKS} ${ARGN})
    if(arg_WIDGETS)
        target_link_libraries(${target} PUBLIC Qt6::Widgets)
        target_precompile_headers(${target} REUSE_FROM pch_widgets)
        _mirovo_embed(${target})
    elseif(arg_QT)
        target_link_libraries(${target} PUBLIC Qt6::Core)
        target_precompile_headers(${target} REUSE_FROM pch_qt)
    elseif(NOT MIROVO_FUZZ) # so that one build still finds a missing include
        target_precompile_headers(${target} REUSE_FROM pch_standard)
    endif()
endfunction()

# Every library of screens there is.
add_library(app_screens INTERFACE)

function(mirovo_library name)
    _mirovo_arguments(${ARGN})
    if(NOT arg_SOURCES)
        add_library(${name} INTERFACE)
        target_include_directories(${name} INTERFACE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/rtc/inc)
        target_link_libraries(${name} INTERFACE ${arg_LINKS})
        return()
    endif()
    add_library(${name} STATIC ${arg_SOURCES})
    _mirovo_configure(${name})
    if(arg_WHOLE)
        # As an option and not as a link feature, which CMake refuses to mix with plain mentions of the library.
        target_link_options(${name} INTERFACE "LINKER:--push-state,--whole-archive,$<TARGET_FILE:${name}>,--pop-state")
    endif()
    string(FIND ${CMAKE_CURRENT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/app/ place)
    if(arg_WHOLE AND arg_WIDGETS AND place EQUAL 0)
        target_link_libraries(app_screens INTERFACE ${name})
    endif()
endfunction()

function(mirovo_program name)
    _mirovo_arguments(${ARGN})
    add_executable(${name} ${arg_SOURCES})
    _mirovo_configure(${name})
endfunction()

# Beside the programs, which load it by name when they need it.
function(mirovo_plugin name)
    _mirovo_arguments(${ARGN})
    add_library(${name} MODULE ${arg_SOURCES})
    _mirovo_configure(${name})
    set_target_properties(${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY} DEFINE_SYMBOL "")
endfunction()

# Every test runs in a process of its own, so process-wide state never leaks from one into the next.
# A test program with a main() of its own keeps it. Tests that carry media in real time say with CORES how many
# processors each needs, so that they are not starved by others. The time-out only ends a test that hangs.
function(mirovo_test name)
    _mirovo_arguments(${ARGN})
    if(NOT arg_CORES)
        set(arg_CORES 1)
    endif()
    add_executable(test_${name} ${arg_SOURCES})
    _mirovo_configure(test_${name} test_guard test_support GTest::gmock_main)
    gtest_discover_tests(test_${name} TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
        NO_PRETTY_VALUES PROPERTIES TIMEOUT 400 PROCESSORS ${arg_CORES})
endfunction()

function(mirovo_benchmark name)
    _mirovo_arguments(${ARGN})
    add_executable(bench_${name} ${arg_SOURCES})
    _mirovo_configure(bench_${name} bench_support)
endfunction()

add_custom_target(fuzzers)
function(mirovo_fuzzer name)
    _mirovo_arguments(${ARGN})
    add_executable(fuzz_${name} ${arg_SOURCES})
    _mirovo_configure(fuzz_${name})
    target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
    add_dependencies(fuzzers fuzz_${name})
endfunction()
