# How a folder becomes a library, a program or a test program.

include(GoogleTest)

# Programs find the text sources of data/ at ../share/ravo and the user guide at ../share/doc/ravo,
# in a build tree as once installed.
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/share/doc)
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/data ${PROJECT_BINARY_DIR}/share/ravo SYMBOLIC)
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/docs ${PROJECT_BINARY_DIR}/share/doc/ravo SYMBOLIC)

add_custom_target(programs)

set(RAVO_EMPTY_SOURCE ${PROJECT_BINARY_DIR}/empty.cpp)
file(CONFIGURE OUTPUT ${RAVO_EMPTY_SOURCE} CONTENT "")

# The record interface is precompiled for whoever stands above it: nine in ten of their files include
# it anyway. "ground" is for the folders below.
set(RAVO_PRECOMPILED_RECORDS <core/database/file_set.h> <core/database/record_edit.h>)

set(kinds ground core ui)
if(RAVO_TESTS)
    list(APPEND kinds core_support ui_support core_tests ui_tests)
endif()
foreach(kind IN LISTS kinds)
    add_library(pch_${kind} OBJECT ${RAVO_EMPTY_SOURCE})
    target_link_libraries(pch_${kind} PUBLIC Qt6::Core)
    if(kind MATCHES ui)
        target_link_libraries(pch_${kind} PUBLIC Qt6::Widgets)
    endif()
    if(kind MATCHES tests)
        # Tests are most of the compile time, and little of the running time. Their fixtures,
        # which the benchmarks share, stay optimised.
        target_compile_options(pch_${kind} PUBLIC $<$<CONFIG:RelWithDebInfo,Sanitize>:-O0>)
    endif()
    if(kind MATCHES "support|tests")
        target_compile_definitions(pch_${kind} PUBLIC RAVO_TESTS)
        target_link_libraries(pch_${kind} PUBLIC GTest::gmock GTest::gtest)
        target_include_directories(pch_${kind} INTERFACE ${PROJECT_SOURCE_DIR}/tests)
    endif()
    target_include_directories(pch_${kind} PUBLIC ${PROJECT_SOURCE_DIR}/cmake)
    target_precompile_headers(pch_${kind} PRIVATE <precompiled.h>)
    if(NOT kind STREQUAL ground)
        target_include_directories(pch_${kind} PRIVATE ${PROJECT_SOURCE_DIR}/src)
        target_precompile_headers(pch_${kind} PRIVATE ${RAVO_PRECOMPILED_RECORDS})
    endif()
endforeach()

function(_ravo_sources result folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# Links a target to folders of src/ and records every folder that it may therefore include from.
function(_ravo_depend target pch_suffix)
    cmake_parse_arguments(arg "UI;MOC" "" "DEPENDS;LINK" ${ARGN})
    set(visible)
    foreach(folder IN LISTS arg_DEPENDS)
        string(REGEX REPLACE "[/-]" "_" library ravo_${folder})
        if(NOT TARGET ${library})
            message(FATAL_ERROR "${target} cannot depend on ${folder}, which is not below it")
        endif()
        target_link_libraries(${target} PUBLIC ${library})
        get_target_property(below ${library} RAVO_VISIBLE)
        list(APPEND visible ${folder} ${below})
    endforeach()
    list(REMOVE_DUPLICATES visible)

    set(kind core)
    if(arg_UI OR "toolkit/windows" IN_LIST visible)
        set(kind ui)
        target_link_libraries(${target} PUBLIC Qt6::Widgets)
    endif()
    set(pch pch_${kind}${pch_suffix})
    if(pch STREQUAL pch_core AND NOT "core/database" IN_LIST visible)
        set(pch pch_ground)
    endif()
    target_link_libraries(${target} PUBLIC Qt6::Core ${arg_LINK} PRIVATE ${pch})
    target_precompile_headers(${target} REUSE_FROM ${pch})
    set_target_properties(${target} PROPERTIES
        RAVO_VISIBLE "${visible}" RAVO_KIND ${kind} AUTOMOC ${arg_MOC})
endfunction()

# ravo_library([MOC] [DEPENDS folder...] [LINK library...])
# Declares the current folder of src/ as the static library ravo_<folder>. The build fails when one
# of its files includes from a folder that it does not depend on. MOC is for folders with Q_OBJECT.
function(ravo_library)
    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REGEX REPLACE "[/-]" "_" target ravo_${folder})
    _ravo_sources(sources ${CMAKE_CURRENT_SOURCE_DIR})
    add_library(${target} STATIC ${sources})
    target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    _ravo_depend(${target} "" ${ARGN})

    get_target_property(visible ${target} RAVO_VISIBLE)
    get_target_property(kind ${target} RAVO_KIND)
    if("toolkit/common" IN_LIST visible)
        set(kind feature)
    endif()
    set(check ${PROJECT_SOURCE_DIR}/tools/layering/check_includes.py)
    add_custom_command(OUTPUT layering.stamp
        COMMAND ${RAVO_PYTHON} ${check} ${PROJECT_SOURCE_DIR}/src ${kind} ${folder} ${visible}
        COMMAND touch layering.stamp
        DEPENDS ${check} ${sources}
        COMMENT "Checking the includes of ${folder}")
    add_custom_target(${target}_layering ALL DEPENDS layering.stamp)
endfunction()

# ravo_group(DEPENDS folder...)
# Declares the current folder, whose sub-folders are libraries, as one library for those above it.
function(ravo_group)
    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REGEX REPLACE "[/-]" "_" target ravo_${folder})
    add_library(${target} STATIC ${RAVO_EMPTY_SOURCE})
    _ravo_depend(${target} "" ${ARGN})
endfunction()

# ravo_feature([SELF_REGISTERED] [USES feature...] [MOC] [DEPENDS folder...] [LINK library...])
# Declares the current folder as a feature, which the shell then links. It sees the core, the toolkit
# and toolkit/common; of its siblings, only those that it USES, and not those that they use. With
# SELF_REGISTERED its files are linked even if nothing calls them: see core/session/start_up.h.
function(ravo_feature)
    cmake_parse_arguments(arg "SELF_REGISTERED" "" "USES;DEPENDS;LINK" ${ARGN})
    ravo_library(${arg_UNPARSED_ARGUMENTS}
        DEPENDS toolkit/common ${arg_USES} ${arg_DEPENDS} LINK ${arg_LINK})

    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    string(REGEX REPLACE "[/-]" "_" target ravo_${folder})
    if(arg_SELF_REGISTERED)
        target_link_options(${target} INTERFACE
            "LINKER:--whole-archive,$<TARGET_FILE:${target}>,--no-whole-archive")
    endif()
    set_property(GLOBAL APPEND PROPERTY RAVO_FEATURES ${folder})
    get_property(features GLOBAL PROPERTY RAVO_FEATURES)
    get_target_property(visible ${target} RAVO_VISIBLE)
    list(REMOVE_ITEM visible ${features})
    set_target_properties(${target} PROPERTIES RAVO_VISIBLE "${visible}")
endfunction()

# ravo_program(name SOURCES file... DEPENDS folder... [LINK library...]): a program of build/bin.
function(ravo_program name)
    cmake_parse_arguments(arg "" "" "SOURCES;DEPENDS;LINK" ${ARGN})
    add_executable(${name} ${arg_SOURCES})
    _ravo_depend(${name} "" DEPENDS ${arg_DEPENDS} LINK ${arg_LINK})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
    add_dependencies(programs ${name})
endfunction()

# ravo_module(name FILE file SOURCES file... EXPORTS entry... DEPENDS folder... [LINK library...])
# A loadable module of build/bin: see src/core/workstation/modules.h. Every symbol but its entries is
# local, so that it neither meets the program's copy of the core nor is kept loaded by one of them.
function(ravo_module name)
    cmake_parse_arguments(arg "" "FILE" "SOURCES;EXPORTS;DEPENDS;LINK" ${ARGN})
    add_library(${name} MODULE ${arg_SOURCES})
    _ravo_depend(${name} "" DEPENDS ${arg_DEPENDS} LINK ${arg_LINK})
    get_target_property(kind ${name} RAVO_KIND)
    if(NOT kind STREQUAL core)
        message(FATAL_ERROR "The module ${name} may depend only on the core")
    endif()

    set(script ${CMAKE_CURRENT_BINARY_DIR}/${name}.exports)
    file(CONFIGURE OUTPUT ${script} CONTENT "{ global: ${arg_EXPORTS}; local: *; };\n")
    target_link_options(${name} PRIVATE LINKER:--version-script=${script} LINKER:-z,defs)
    # Without its own definition, which would not suit the precompiled header.
    set_target_properties(${name} PROPERTIES OUTPUT_NAME ${arg_FILE} PREFIX "" SUFFIX ""
        DEFINE_SYMBOL "" LINK_DEPENDS ${script} LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
    if(NOT CMAKE_CURRENT_SOURCE_DIR STREQUAL ${PROJECT_SOURCE_DIR}/tests)
        add_dependencies(programs ${name})
    endif()
endfunction()

# ravo_test_support(name DEPENDS folder... [LINK library...])
# Declares tests/support/<name> as the library support_<name>.
function(ravo_test_support name)
    _ravo_sources(sources ${PROJECT_SOURCE_DIR}/tests/support/${name})
    add_library(support_${name} STATIC ${RAVO_EMPTY_SOURCE} ${sources})
    _ravo_depend(support_${name} _support ${ARGN})
endfunction()

# ravo_tests(folder DEPENDS folder... [LINK library...] [PROGRAMS program...])
# Declares tests/<folder> as the program test_<folder>, its tests labelled with the top folder, of
# which the target tests_<label> builds them all.
# PROGRAMS are those of build/bin that the tests start.
function(ravo_tests folder)
    cmake_parse_arguments(arg "" "" "DEPENDS;LINK;PROGRAMS" ${ARGN})
    _ravo_sources(sources ${PROJECT_SOURCE_DIR}/tests/${folder})
    if(NOT sources)
        return()
    endif()
    string(REGEX REPLACE "[/-]" "_" target test_${folder})
    string(REGEX REPLACE "/.*" "" label ${folder})
    add_executable(${target} ${sources})
    _ravo_depend(${target} _tests DEPENDS ${arg_DEPENDS} LINK ${arg_LINK})
    get_target_property(kind ${target} RAVO_KIND)
    target_link_libraries(${target} PRIVATE test_main_${kind})
    set_target_properties(${target} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/tests)
    if(NOT TARGET tests_${label})
        add_custom_target(tests_${label})
    endif()
    add_dependencies(tests_${label} ${target})
    if(arg_PROGRAMS)
        add_dependencies(${target} ${arg_PROGRAMS})
    endif()
    set(properties TIMEOUT 600)
    if(CMAKE_BUILD_TYPE STREQUAL Sanitize)
        # Ten times as slow; and the search for leaks itself crashes at the end of one run in some thousand.
        set(properties TIMEOUT 3000 SKIP_REGULAR_EXPRESSION "LeakSanitizer has encountered a fatal error")
    endif()
    gtest_discover_tests(${target} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES
        TEST_PREFIX ${target}. PROPERTIES LABELS ${label} ${properties})
endfunction()

# ravo_benchmark(name DEPENDS folder... [LINK library...])
# Declares benchmarks/<name>.cpp as the program build/benchmarks/bench_<name>.
function(ravo_benchmark name)
    add_executable(bench_${name} ${PROJECT_SOURCE_DIR}/benchmarks/${name}.cpp)
    _ravo_depend(bench_${name} _support ${ARGN})
    target_link_libraries(bench_${name} PRIVATE bench_main)
endfunction()
