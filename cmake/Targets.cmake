# The few kinds of target there are. A folder's CMakeLists.txt names its target and what that may know;
# the sources are the .cpp files that lie in the folder. A library may be nothing but headers.
#
#   mirovo_library(name [LINKS ...] [QT | WIDGETS] [WHOLE] [SOURCES ...])
#   mirovo_program(name [LINKS ...] [QT | WIDGETS] [SOURCES ...])
#   mirovo_test(name    [LINKS ...] [QT | WIDGETS] [SOURCES ...])   test_<name>; its tests are <name>.Suite.Case
#   mirovo_benchmark(name [LINKS ...] [QT | WIDGETS] [SOURCES ...]) bench_<name>, run by ./bench <name>
#   mirovo_fuzzer(name SOURCES file [LINKS ...])                    fuzz_<name>
#
# QT and WIDGETS link Qt Core or Qt Widgets with its precompiled header; such a target is left out where Qt is
# (MIROVO_APP). WHOLE links every object of a library, for classes that register themselves by name.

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

function(_mirovo_precompile name link)
    file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${name}.cpp)
    target_link_libraries(${name} PRIVATE ${link})
    target_precompile_headers(${name} PRIVATE
        <algorithm> <chrono> <functional> <map> <memory> <optional> <string> <variant> <vector>
        <QDateTime> <QJsonArray> <QJsonObject> <QObject> <QPointer> <QString> <QUrl> <QVariant> ${ARGN})
endfunction()

if(MIROVO_APP)
    _mirovo_precompile(pch_qt Qt6::Core)
    _mirovo_precompile(pch_widgets Qt6::Widgets <QBoxLayout> <QLabel> <QPainter> <QWidget> <qevent.h>)
endif()

# Reads the arguments that all kinds share, and leaves the calling function when the target is not to be built.
macro(_mirovo_arguments)
    cmake_parse_arguments(arg "QT;WIDGETS;WHOLE" "" "LINKS;SOURCES" ${ARGN})
    if((arg_QT OR arg_WIDGETS) AND NOT MIROVO_APP)
        return()
    endif()
    if(NOT arg_SOURCES)
        file(GLOB arg_SOURCES CONFIGURE_DEPENDS *.cpp)
    endif()
endmacro()

function(_mirovo_configure target)
    target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/rtc/inc)
    target_link_libraries(${target} PUBLIC ${arg_LINKS} ${ARGN})
    if(arg_WIDGETS)
        target_link_libraries(${target} PUBLIC Qt6::Widgets)
        target_precompile_headers(${target} REUSE_FROM pch_widgets)
    elseif(arg_QT)
        target_link_libraries(${target} PUBLIC Qt6::Core)
        target_precompile_headers(${target} REUSE_FROM pch_qt)
    endif()
endfunction()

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
endfunction()

function(mirovo_program name)
    _mirovo_arguments(${ARGN})
    add_executable(${name} ${arg_SOURCES})
    _mirovo_configure(${name})
endfunction()

# Every test runs in a process of its own, so process-wide state never leaks from one into the next.
# A test program with a main() of its own keeps it.
function(mirovo_test name)
    _mirovo_arguments(${ARGN})
    add_executable(test_${name} ${arg_SOURCES})
    _mirovo_configure(test_${name} test_support GTest::gmock_main)
    gtest_discover_tests(test_${name} TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
        NO_PRETTY_VALUES PROPERTIES TIMEOUT 180)
endfunction()

add_custom_target(benchmarks)
function(mirovo_benchmark name)
    _mirovo_arguments(${ARGN})
    add_executable(bench_${name} ${arg_SOURCES})
    _mirovo_configure(bench_${name} bench_support)
    add_dependencies(benchmarks bench_${name})
endfunction()

add_custom_target(fuzzers)
function(mirovo_fuzzer name)
    _mirovo_arguments(${ARGN})
    add_executable(fuzz_${name} ${arg_SOURCES})
    _mirovo_configure(fuzz_${name})
    target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
    add_dependencies(fuzzers fuzz_${name})
endfunction()
