set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Optimised)
endif()
# Assertions stay on: the tests and the application run the same libraries.
set(CMAKE_CXX_FLAGS_OPTIMISED "-O2 -g1 -D_FORTIFY_SOURCE=2")
set(CMAKE_C_FLAGS_OPTIMISED "-O2 -g1 -D_FORTIFY_SOURCE=2")

# Another compiler may warn wrongly, so only ./test takes warnings for errors.
option(STRICT "Take warnings for errors" OFF)
add_compile_options(-Wall -Wextra $<$<BOOL:${STRICT}>:-Werror> -fpch-preprocess)
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    add_compile_options("SHELL:-Xclang -fno-pch-timestamp") # or ccache knows no file again
endif()
# What classmates and servers send is read here, so it is hardened as distributions do it.
add_compile_options(-fstack-protector-strong -D_GLIBCXX_ASSERTIONS)
add_link_options(-fuse-ld=mold -Wl,-z,relro,-z,now)
if(SANITIZE)
    # Unoptimised: that builds several times as fast, and no faulty access is optimised away.
    add_compile_options(
        -O0 -fsanitize=${SANITIZE} -fno-omit-frame-pointer -fno-sanitize-recover=all)
    add_link_options(-fsanitize=${SANITIZE})
endif()

# What lies beside the folders in PATH, such as another Qt, isn't taken in place of the system's own
# libraries and programs. Who wants it names its folder with CMAKE_PREFIX_PATH.
set(CMAKE_FIND_USE_SYSTEM_ENVIRONMENT_PATH OFF)
list(APPEND CMAKE_PROGRAM_PATH /usr/bin) # before /usr/local

find_program(CCACHE ccache)
if(CCACHE)
    # All checkouts of the project beside each other share what they compiled.
    get_filename_component(beside ${CMAKE_SOURCE_DIR} DIRECTORY)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env
        CCACHE_BASEDIR=${beside} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        ${CCACHE})
endif()

# What is precompiled. Only what nearly every file needs: the compiler instantiates all templates of
# a precompiled header again for each file, so whole modules of Qt take longer than none.
set(kit_headers <algorithm> <atomic> <chrono> <condition_variable> <cstdint> <cstring> <functional>
    <map> <memory> <mutex> <optional> <string> <string_view> <thread> <vector>)
set(qt_core_headers <QDateTime> <QHash> <QPointer> <QString> <QUrl> <QVariantMap> <algorithm>
    <chrono> <functional> <memory> <optional> <vector>)
set(qt_quick_headers ${qt_core_headers} <QImage> <QPainter> <QPainterPath> <QQuickItem>)

find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
enable_testing()
include(GoogleTest)

# find_headers(NAME package...): PkgConfig::NAME, which links nothing.
function(find_headers name)
    pkg_check_modules(${name} REQUIRED IMPORTED_TARGET ${ARGN})
    set_target_properties(PkgConfig::${name} PROPERTIES
        INTERFACE_LINK_LIBRARIES "" INTERFACE_LINK_OPTIONS "")
endfunction()

# product_library(NAME FOLDER folder [SHOWS library...] [USES library...]
#                 [PRECOMPILE header...] [PRECOMPILED_AS library])
#
# One static library a folder below src/, with its sub-folders. Its headers are reached by their
# full path ("kit/base/core/CDataPackage.h"): every library publishes an include root of its own,
# which holds nothing but a link to its folder. Only those reach them that name the library, or one
# that SHOWS it, because its own headers include it. What a library USES stays its own affair. A
# folder without sources gives a library of headers.
function(product_library name)
    cmake_parse_arguments(arg "" "FOLDER;PRECOMPILED_AS" "SHOWS;USES;PRECOMPILE" ${ARGN})
    set(folder ${CMAKE_SOURCE_DIR}/src/${arg_FOLDER})
    set(root ${CMAKE_BINARY_DIR}/include/${name})
    get_filename_component(parent ${root}/${arg_FOLDER} DIRECTORY)
    file(MAKE_DIRECTORY ${parent})
    file(CREATE_LINK ${folder} ${root}/${arg_FOLDER} SYMBOLIC)

    file(GLOB_RECURSE implementations CONFIGURE_DEPENDS ${folder}/*.cpp)
    if(implementations)
        add_library(${name} STATIC ${implementations})
        target_include_directories(${name} PUBLIC ${root})
        target_link_libraries(${name} PUBLIC ${arg_SHOWS} PRIVATE ${arg_USES})
    else()
        add_library(${name} INTERFACE)
        target_include_directories(${name} INTERFACE ${root})
        target_link_libraries(${name} INTERFACE ${arg_SHOWS})
    endif()
    if(implementations AND arg_PRECOMPILE)
        target_precompile_headers(${name} PRIVATE ${arg_PRECOMPILE})
    elseif(implementations AND arg_PRECOMPILED_AS AND TARGET ${arg_PRECOMPILED_AS})
        target_precompile_headers(${name} REUSE_FROM ${arg_PRECOMPILED_AS})
    endif()
endfunction()

# product_tests(NAME FOLDER folder USES library...): the tests of one folder below tests/, each
# run in a process of its own.
function(product_tests name)
    cmake_parse_arguments(arg "" "FOLDER;PRECOMPILED_AS" "USES" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${arg_FOLDER}/*.cpp)
    if(NOT sources)
        message(FATAL_ERROR "tests/${arg_FOLDER} holds no tests")
    endif()
    add_executable(${name} ${sources})
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_link_libraries(${name} PRIVATE ${arg_USES} test-program)
    add_dependencies(all-tests ${name})
    if(arg_PRECOMPILED_AS)
        target_precompile_headers(${name} REUSE_FROM ${arg_PRECOMPILED_AS})
    endif()
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
        PROPERTIES TIMEOUT 120)
endfunction()

# Fails for every source below the given folders that no target compiles.
function(require_all_sources_built)
    set(built)
    set(folders ${CMAKE_SOURCE_DIR})
    while(folders)
        list(POP_FRONT folders folder)
        get_directory_property(below DIRECTORY ${folder} SUBDIRECTORIES)
        get_directory_property(targets DIRECTORY ${folder} BUILDSYSTEM_TARGETS)
        list(APPEND folders ${below})
        foreach(target ${targets})
            get_target_property(sources ${target} SOURCES)
            foreach(source ${sources})
                cmake_path(ABSOLUTE_PATH source BASE_DIRECTORY ${folder} NORMALIZE)
                list(APPEND built ${source})
            endforeach()
        endforeach()
    endwhile()

    list(TRANSFORM ARGN APPEND /*.cpp)
    file(GLOB_RECURSE left CONFIGURE_DEPENDS ${ARGN})
    list(REMOVE_ITEM left ${built})
    if(left)
        list(JOIN left "\n  " left)
        message(FATAL_ERROR "No target builds:\n  ${left}")
    endif()
endfunction()
