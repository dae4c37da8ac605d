# How the parts of the suite are built. The source files are found, never listed.
#
#   suite_tables(FOLDER [FAMILY...])       constants from the texts that define tables: tables/nv.h
#   suite_system_library(FILE FOLDER [STANDARD])
#                                          bin/FILE with the definitions of tables and screens, the pictures and
#                                          the print programs of the folder; of another family of companies it
#                                          has what differs from the standard's folder
#   suite_library(NAME FOLDER [packages])  shared library of the folder's .cpp files; it links no other
#                                          library of the suite, every program links them all
#   suite_shared_by_modules(FOLDERS)       a static library for each: a plug-in takes of it what it calls, and
#                                          each may call those that are named before it
#   suite_modules_in(FOLDER)               a plug-in for each other folder below: only what it exports is visible
#   suite_built_again(NAME MODEL)          the plug-in NAME has the files of MODEL, too, compiled with BUILT_AS_NAME
#   suite_program(NAME FOLDER)             a program of one folder
#   suite_programs_in(FOLDER)              a program for each .cpp file of the folder, in build/FOLDER
#   suite_tests_in(FOLDER)                 a GoogleTest program for each *_test.cpp at any depth. In a folder
#                                          with the name of a library that modules share, it links that
#
# A test or benchmark that includes tests/fixtures/built.h, be it through another fixture, is built after kelmar
# and the system library.

# Texts are 8-bit with umlauts and 0xFF as a separator: an unsigned char spares every comparison a cast.
add_compile_options(-funsigned-char -Wall -Wextra -Wshadow=local -Wno-missing-field-initializers -Werror
                    -ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
add_link_options(-fuse-ld=mold)  # links the suite in a seventh of the usual time
include_directories(${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/include ${CMAKE_SOURCE_DIR}/support
                    ${CMAKE_BINARY_DIR}/generated)
if(SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

# Programs are compiled like libraries, so that all can use the one precompiled header.
set(CMAKE_CXX_COMPILE_OPTIONS_PIE ${CMAKE_CXX_COMPILE_OPTIONS_PIC})

# One precompiled header of the standard headers that nearly every file includes, and one for the tests.
file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/precompiled.cpp CONTENT "")
set(standard_headers <algorithm> <atomic> <cstddef> <cstdint> <cstdio> <cstdlib> <cstring> <functional>
                     <memory> <string> <string_view> <vector>)
function(suite_precompiled name)
  add_library(${name} STATIC ${CMAKE_BINARY_DIR}/precompiled.cpp)
  target_precompile_headers(${name} PRIVATE ${standard_headers} ${ARGN})
  target_compile_options(${name} PRIVATE -fpch-preprocess)
endfunction()
suite_precompiled(precompiled)
suite_precompiled(precompiled_tests <thread> <gtest/gtest.h>)
# Tests are compiled more often than they run.
set(quick_to_compile -O0)
target_compile_options(precompiled_tests PRIVATE ${quick_to_compile})
target_link_libraries(precompiled_tests PRIVATE GTest::gtest)

add_library(suite INTERFACE)
target_link_options(suite INTERFACE -Wl,--no-as-needed)
target_link_libraries(suite INTERFACE Threads::Threads ${CMAKE_DL_LIBS})

function(suite_compile target)
  if(ARGN)
    target_precompile_headers(${target} REUSE_FROM ${ARGN})
  else()
    target_precompile_headers(${target} REUSE_FROM precompiled)
  endif()
  target_compile_options(${target} PRIVATE -fpch-preprocess)
  if(TARGET tables)
    add_dependencies(${target} tables)
  endif()
endfunction()

# Every library may include the constants, so what makes them uses no library of the suite. Headers that stay
# the same aren't written: only what includes a changed one is built again.
function(suite_tables)
  set(folders ${ARGN})
  list(TRANSFORM folders PREPEND ${CMAKE_SOURCE_DIR}/)
  set(texts ${folders})
  list(TRANSFORM texts APPEND /*.table)
  file(GLOB texts CONFIGURE_DEPENDS ${texts})
  set(headers ${texts})
  list(TRANSFORM headers REPLACE "^.*/(.*)[.]table$" "${CMAKE_BINARY_DIR}/generated/tables/\\1.h")
  set(done ${CMAKE_BINARY_DIR}/generated/tables.done)
  add_library(table_texts STATIC tools/tables/table_text.cpp)
  add_executable(table_constants tools/tables/constants.cpp)
  target_link_libraries(table_constants PRIVATE table_texts)
  suite_compile(table_texts)
  suite_compile(table_constants)
  add_custom_command(OUTPUT ${done} BYPRODUCTS ${headers} DEPENDS table_constants ${texts}
                     COMMAND table_constants ${CMAKE_BINARY_DIR}/generated ${folders}
                     COMMAND ${CMAKE_COMMAND} -E touch ${done}
                     VERBATIM)
  add_custom_target(tables DEPENDS ${done})
  target_link_libraries(suite INTERFACE table_texts)
endfunction()

# The system library, beside the programs. Its definitions come from the same texts; those of screens name
# functions of the modules.
function(suite_system_library name folder)
  file(GLOB texts CONFIGURE_DEPENDS ${folder}/tables/*.table ${folder}/screens/*.screen ${folder}/reports/*.zex
       ${folder}/reports/*.sections ${folder}/reports/*.txt)
  file(GLOB drawings CONFIGURE_DEPENDS ${folder}/pictures/*.svg)
  string(MAKE_C_IDENTIFIER ${name} target)
  set(pictures ${CMAKE_BINARY_DIR}/generated/pictures_of_${target})
  if(drawings)
    add_custom_command(OUTPUT ${pictures}.done DEPENDS tools/pictures.sh ${drawings}
                       COMMAND ${CMAKE_SOURCE_DIR}/tools/pictures.sh ${CMAKE_SOURCE_DIR}/${folder}/pictures ${pictures}
                       COMMAND ${CMAKE_COMMAND} -E touch ${pictures}.done
                       VERBATIM)
    list(APPEND texts ${pictures}.done)
  endif()
  set(standard ${ARGN})
  if(standard)
    file(GLOB tables CONFIGURE_DEPENDS ${standard}/tables/*.table ${standard}/reports/*.sections)
    list(APPEND texts ${tables})
    list(TRANSFORM standard PREPEND ${CMAKE_SOURCE_DIR}/)
  endif()
  get_property(modules GLOBAL PROPERTY suite_modules)
  set(file ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${name})
  add_custom_command(OUTPUT ${file} DEPENDS tools_library ${texts} ${modules}
                     COMMAND tools_library ${CMAKE_SOURCE_DIR}/${folder} ${pictures} ${CMAKE_BINARY_DIR}/modules
                             ${file} ${standard}
                     VERBATIM)
  if(NOT TARGET system_library)
    target_link_libraries(tools_library PRIVATE screen_texts)
    add_custom_target(system_library ALL)
  endif()
  add_custom_target(library_${target} DEPENDS ${file})
  add_dependencies(system_library library_${target})
endfunction()

function(suite_library name folder)
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_library(${name} SHARED ${sources})
  set_target_properties(${name} PROPERTIES DEFINE_SYMBOL "")
  target_link_libraries(${name} PRIVATE ${ARGN})
  suite_compile(${name})
  target_link_libraries(suite INTERFACE ${name})
endfunction()

function(suite_libraries_in folder)
  file(GLOB folders CONFIGURE_DEPENDS LIST_DIRECTORIES true ${folder}/*)
  foreach(path ${folders})
    get_filename_component(name ${path} NAME)
    suite_library(${name} ${folder}/${name})
  endforeach()
endfunction()

function(suite_shared_by_modules)
  set(before "")
  foreach(folder ${ARGN})
    get_filename_component(name ${folder} NAME)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    if(sources)
      add_library(${name} STATIC ${sources})
      set_target_properties(${name} PROPERTIES CXX_VISIBILITY_PRESET hidden)
      target_link_libraries(${name} PUBLIC ${before})
      suite_compile(${name})
      list(PREPEND before ${name})
    endif()
  endforeach()
  set_property(GLOBAL PROPERTY suite_shared_by_modules ${before})
endfunction()

function(suite_built_again name model)
  set_property(GLOBAL PROPERTY suite_model_of_${name} ${model})
endfunction()

function(suite_modules_in folder)
  get_property(shared GLOBAL PROPERTY suite_shared_by_modules)
  file(GLOB folders CONFIGURE_DEPENDS LIST_DIRECTORIES true ${folder}/*)
  foreach(path ${folders})
    get_filename_component(name ${path} NAME)
    get_property(model GLOBAL PROPERTY suite_model_of_${name})
    set(texts ${path}/*.cpp)
    if(model)
      list(APPEND texts ${folder}/${model}/*.cpp)
    endif()
    file(GLOB sources CONFIGURE_DEPENDS ${texts})
    if(sources AND NOT name IN_LIST shared)
      add_library(${name} MODULE ${sources})
      if(model)
        target_compile_definitions(${name} PRIVATE BUILT_AS_${name})
      endif()
      target_link_libraries(${name} PRIVATE ${shared})
      # A structure of its own may be called like one of a library: each keeps to its own functions for it.
      target_link_options(${name} PRIVATE -Wl,-Bsymbolic-functions)
      set_target_properties(${name} PROPERTIES PREFIX "" CXX_VISIBILITY_PRESET hidden
                            LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/modules)
      set_property(GLOBAL APPEND PROPERTY suite_modules ${name})
      suite_compile(${name})
    endif()
  endforeach()
endfunction()

function(suite_program name folder)
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(sources)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE suite)
    suite_compile(${name})
  endif()
endfunction()

# Sets `answer` to whether the file or a fixture that it includes uses what is built.
function(suite_uses_build file answer)
  file(STRINGS ${file} fixtures REGEX "^#include \"tests/fixtures/")
  set(uses FALSE)
  foreach(line ${fixtures})
    string(REGEX REPLACE "^#include \"(.*)\".*" "\\1" fixture ${line})
    if(fixture STREQUAL "tests/fixtures/built.h")
      set(uses TRUE)
    elseif(NOT uses)
      suite_uses_build(${CMAKE_SOURCE_DIR}/${fixture} uses)
    endif()
  endforeach()
  set(${answer} ${uses} PARENT_SCOPE)
endfunction()

function(suite_programs_in folder)
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  foreach(path ${sources})
    get_filename_component(name ${path} NAME_WE)
    add_executable(${folder}_${name} ${path})
    set_target_properties(${folder}_${name} PROPERTIES OUTPUT_NAME ${name}
                          RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${folder})
    target_link_libraries(${folder}_${name} PRIVATE suite)
    suite_compile(${folder}_${name})
    suite_uses_build(${path} uses)
    if(uses)
      add_dependencies(${folder}_${name} kelmar system_library)
    endif()
  endforeach()
endfunction()

function(suite_tests_in folder)
  get_property(shared GLOBAL PROPERTY suite_shared_by_modules)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*_test.cpp)
  foreach(path ${sources})
    get_filename_component(name ${path} NAME_WE)
    add_executable(${name} ${path})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
    target_link_libraries(${name} PRIVATE suite screen_texts GTest::gtest_main)
    cmake_path(GET path PARENT_PATH of)
    cmake_path(GET of FILENAME of)
    if(of IN_LIST shared)
      target_link_libraries(${name} PRIVATE ${of})
    endif()
    suite_compile(${name} precompiled_tests)
    suite_uses_build(${path} uses)
    if(uses)
      add_dependencies(${name} kelmar system_library)
    endif()
    target_compile_options(${name} PRIVATE ${quick_to_compile})
    add_test(NAME ${name} COMMAND ${name})
    set(home ${CMAKE_BINARY_DIR}/homes/${name})  # no test sees the user's settings, or another test's
    file(MAKE_DIRECTORY ${home})
    set_tests_properties(${name} PROPERTIES TIMEOUT 600
                         ENVIRONMENT "QT_QPA_PLATFORM=offscreen;HOME=${home};XDG_CONFIG_HOME=${home}/.config")
  endforeach()
endfunction()
