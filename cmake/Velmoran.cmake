# How every part of the tree is built: one shared library per folder, one program per test.
# Sources are found by pattern, so a new file needs no change here; CMake looks again at each build.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_COMPILE_OPTIONS_PIE "-fPIC") # the same code model everywhere, so that all share the precompiled headers
set(CMAKE_LINK_DEPENDS_NO_SHARED ON) # a changed library doesn't link again all that stands on it
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
set(CMAKE_AUTOMOC ON)
set(CMAKE_AUTOMOC_COMPILER_PREDEFINES OFF)
set(CMAKE_AUTOGEN_ORIGIN_DEPENDS OFF) # moc reads sources only, so no folder waits until those below it are linked
set(CMAKE_AUTORCC ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON) # what was built starts in a copied or renamed clone, too
set(CMAKE_INSTALL_RPATH "$ORIGIN") # installed, all lie in one folder

option(VELMORAN_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
if(VELMORAN_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

option(VELMORAN_TOGETHER "Compile several files as one" ON)

find_program(CCACHE ccache)
if(CCACHE)
  # A file that uses a precompiled header is taken from the cache only so, and also by another checkout of this tree:
  # the header is known by a sum of what it is made from instead of its own bytes, and paths count from the top.
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  file(SHA256 ${CMAKE_SOURCE_DIR}/cmake/precompiled.h header)
  foreach(name precompiled precompiled-quickly)
    file(WRITE ${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.gch.sum
         "${header} ${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_BUILD_TYPE} ${VELMORAN_SANITIZE}")
  endforeach()
endif()

find_package(Qt6 REQUIRED COMPONENTS Core Concurrent Gui Widgets PrintSupport Svg Network Xml Test)
# Without the full paths that Qt would give each test: none needs them, and they'd keep it out of other checkouts' cache.
set_target_properties(Qt6::Test PROPERTIES INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)
find_package(QuaZip-Qt6 REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(Sqlite REQUIRED IMPORTED_TARGET sqlite3)
pkg_check_modules(Odbc REQUIRED IMPORTED_TARGET odbc)
pkg_check_modules(Sodium REQUIRED IMPORTED_TARGET libsodium)
pkg_check_modules(Curl REQUIRED IMPORTED_TARGET libcurl)
pkg_check_modules(MuParser REQUIRED IMPORTED_TARGET muparser)
find_library(ZINT_LIBRARY zint REQUIRED)
add_library(Zint INTERFACE)
target_link_libraries(Zint INTERFACE ${ZINT_LIBRARY})

# What every target shares: include paths from the top of the tree, warnings, Qt, the precompiled header.
add_library(velmoran_common INTERFACE)
target_include_directories(velmoran_common INTERFACE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/platform)
target_compile_definitions(velmoran_common INTERFACE QT_NO_CAST_TO_ASCII QT_NO_FOREACH)
target_compile_options(velmoran_common INTERFACE -Wall -Wextra -Wno-maybe-uninitialized -Wno-missing-field-initializers -Winvalid-pch)
target_link_libraries(velmoran_common INTERFACE
  Qt6::Core Qt6::Gui Qt6::Widgets Qt6::PrintSupport Qt6::Svg Qt6::Network Qt6::Xml)

# A compiler takes the precompiled header only with the optimisation that it was made with, so there are two.
set(quickly $<$<CONFIG:Release>:-Og>)
foreach(name precompiled precompiled-quickly)
  add_library(${name} OBJECT ${CMAKE_SOURCE_DIR}/cmake/precompiled.cpp)
  set_target_properties(${name} PROPERTIES AUTOMOC OFF AUTORCC OFF)
  target_link_libraries(${name} PRIVATE velmoran_common)
  target_precompile_headers(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/precompiled.h)
endforeach()
target_compile_options(precompiled-quickly PRIVATE ${quickly})

# Moc looks for new work only when a file that it knows changes, so it is told when files came or went.
function(velmoran_moc_again name)
  get_target_property(sources ${name} SOURCES)
  set(folder ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen)
  set(before)
  if(EXISTS ${folder}/sources)
    file(READ ${folder}/sources before)
  endif()
  if(NOT before STREQUAL sources)
    file(REMOVE ${folder}/timestamp)
    file(WRITE ${folder}/sources "${sources}")
  endif()
endfunction()

# For code that spends its time in the libraries below it: the optimiser would only make the build longer.
function(velmoran_build_quickly name)
  target_compile_options(${name} PRIVATE ${quickly})
  target_precompile_headers(${name} REUSE_FROM precompiled-quickly)
endfunction()

# Some sixteen files compiled as one take a third of the time. CI compiles each alone, too, and so finds what one lacks.
# Which go together follows from their names: so a new file joins others, but brings no two of them together that
# haven't been so before. Where there are too many, each batch parts in two.
# CMake's own way writes full paths into these files, and so no other checkout would find them in the cache.
function(velmoran_build_together name)
  # The session's file has a definition of its own; in the others, types and functions have the names of others'.
  set(alone rules/common/session.cpp reportlib/core/listtemplate.cpp rules/administration/summaries.cpp
    windows/admissions/selectionlist.cpp windows/transcripts/bestmarks.cpp)
  list(TRANSFORM alone PREPEND ${CMAKE_SOURCE_DIR}/)
  get_target_property(files ${name} SOURCES)
  list(FILTER files INCLUDE REGEX "\\.cpp$")
  list(REMOVE_ITEM files ${alone})
  set_source_files_properties(${files} PROPERTIES HEADER_FILE_ONLY ON)
  list(LENGTH files size)
  set(batches 1)
  while(size GREATER 16)
    math(EXPR size "${size} / 2")
    math(EXPR batches "${batches} * 2")
  endwhile()
  foreach(file ${files})
    file(RELATIVE_PATH file ${CMAKE_SOURCE_DIR} ${file})
    string(MD5 sum ${file})
    string(SUBSTRING ${sum} 0 4 sum)
    math(EXPR number "0x${sum} % ${batches}")
    string(MAKE_C_IDENTIFIER ${file} own)
    string(APPEND text${number}
      "#undef VELMORAN_FILE\n#define VELMORAN_FILE ${own}\n#include \"cmake/unity.h\"\n#include \"${file}\"\n")
  endforeach()
  math(EXPR last "${batches} - 1")
  foreach(number RANGE ${last})
    set(together ${CMAKE_CURRENT_BINARY_DIR}/${name}_together/${number}.cpp)
    file(CONFIGURE OUTPUT ${together} CONTENT "${text${number}}" @ONLY)
    set_source_files_properties(${together} PROPERTIES SKIP_AUTOGEN ON)
    target_sources(${name} PRIVATE ${together})
  endforeach()
  target_compile_options(${name} PRIVATE -Wno-subobject-linkage) # takes the files for headers
endfunction()

function(velmoran_target name)
  velmoran_moc_again(${name})
  cmake_parse_arguments(ARG "" "" "USES;LIBS" ${ARGN})
  set_target_properties(${name} PROPERTIES DEFINE_SYMBOL "")
  target_link_libraries(${name} PUBLIC velmoran_common ${ARG_USES} ${ARG_LIBS})
  target_precompile_headers(${name} REUSE_FROM precompiled)
endfunction()

# velmoran_library(<name> <folder> USES <libraries of this tree> LIBS <outside libraries>)
# With its sub-folders, but for main.cpp, which is a program. A folder that holds only headers becomes an interface
# library.
function(velmoran_library name folder)
  set(top ${CMAKE_SOURCE_DIR}/${folder})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${top}/*.cpp ${top}/*.h ${top}/*.qrc)
  list(REMOVE_ITEM sources ${top}/main.cpp)
  if(NOT "${sources}" MATCHES "\\.cpp")
    cmake_parse_arguments(ARG "" "" "USES;LIBS" ${ARGN})
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE velmoran_common ${ARG_USES} ${ARG_LIBS})
    return()
  endif()
  add_library(${name} SHARED ${sources})
  set_target_properties(${name} PROPERTIES OUTPUT_NAME velmoran-${name})
  velmoran_target(${name} ${ARGN})
  target_link_options(${name} PRIVATE LINKER:--no-undefined) # what it calls stands on a floor below
  if(NOT folder MATCHES "^tests")
    install(TARGETS ${name} LIBRARY DESTINATION lib/velmoran)
  endif()
  if(folder MATCHES "^(windows|reportlib|data)")
    velmoran_build_quickly(${name})
  endif()
  if(VELMORAN_TOGETHER)
    velmoran_build_together(${name})
  endif()
endfunction()

# velmoran_bench(<folder> USES ... LIBS ...): each bench_*.cpp of the folder is a program that prints its figures.
function(velmoran_bench folder)
  file(GLOB files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/${folder}/bench_*.cpp)
  foreach(file ${files})
    get_filename_component(stem ${file} NAME_WE)
    add_executable(${stem} ${file})
    velmoran_target(${stem} ${ARGN})
    set_target_properties(${stem} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
    add_dependencies(benches ${stem})
  endforeach()
endfunction()

# velmoran_program(<name> <file> USES ... LIBS ...)
function(velmoran_program name file)
  add_executable(${name} ${CMAKE_SOURCE_DIR}/${file})
  velmoran_target(${name} ${ARGN})
endfunction()

# velmoran_tests(<folder> USES ... LIBS ...): each tst_*.cpp of the folder is a program of its own and one CTest
# entry named <folder>/<file without tst_>; the folder's other files are shared by them. The target tests-<folder>,
# with dashes, builds them all. Those named behind LONG run in parts, side by side:
# <folder>/<file>.1 and so on. They ask `isInThisPart` for each row of their tables.
function(velmoran_tests folder)
  cmake_parse_arguments(ARG "" "" "USES;LIBS;LONG" ${ARGN})
  string(REPLACE "/" "-" group "tests-${folder}")
  add_custom_target(${group})
  file(GLOB tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/tst_*.cpp)
  file(GLOB shared CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  list(REMOVE_ITEM shared ${tests} "")
  foreach(file ${tests})
    get_filename_component(stem ${file} NAME_WE)
    string(REPLACE "/" "-" target "${folder}-${stem}")
    string(REPLACE "tst_" "" short ${stem})
    add_executable(${target} ${file} ${shared})
    velmoran_target(${target} USES ${ARG_USES} LIBS ${ARG_LIBS})
    velmoran_build_quickly(${target})
    target_link_libraries(${target} PRIVATE Qt6::Test)
    set_target_properties(${target} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
    add_dependencies(${group} ${target})
    set(parts 0)
    if(short IN_LIST ARG_LONG)
      set(parts 1 2 3 4 5 6 7 8)
    endif()
    list(LENGTH parts count)
    foreach(part ${parts})
      set(name ${folder}/${short})
      if(part)
        string(APPEND name .${part})
      endif()
      add_test(NAME ${name} COMMAND ${target})
      set_tests_properties(${name} PROPERTIES TIMEOUT 1800 ENVIRONMENT
        "QTEST_FUNCTION_TIMEOUT=1800000;QT_QPA_PLATFORM=offscreen;VELMORAN_SOURCE=${CMAKE_SOURCE_DIR};VELMORAN_PART=${part}/${count}")
    endforeach()
  endforeach()
endfunction()
