# How every folder of the house is built. Sources, tests and benchmarks are found by their place, so a new file
# needs no entry anywhere:
#
#   house_library(NAME STATIC|SHARED|PLUGIN [FOLDERS folder...] [LINK library...] [PRIVATE library...])
#   house_program(NAME [FOLDERS folder...] [LINK library...])
#   house_tests(library...)        each tests/x.cpp is a test program; tests/support/*.cpp goes into all of them
#   house_benchmarks(library...)   each bench/x.cpp is a benchmark program
#   house_messages()               *.msg files are copied beside the programs and plug-ins

set(HOUSE_ROOT ${CMAKE_CURRENT_LIST_DIR}/..)
cmake_path(NORMAL_PATH HOUSE_ROOT)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_FIND_PACKAGE_TARGETS_GLOBAL ON)
set(HOUSE_OUTPUT ${CMAKE_BINARY_DIR}/bin)

if(PROJECT_IS_TOP_LEVEL AND NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE RelWithDebInfo)
endif()

# Nobody replaces functions of the house when programs start: so they can be put in line.
function(house_target name)
    target_include_directories(${name} PUBLIC ${HOUSE_ROOT})
    target_compile_options(${name} PRIVATE -Wall -Wextra -fno-semantic-interposition)
    set_target_properties(${name} PROPERTIES
        RUNTIME_OUTPUT_DIRECTORY ${HOUSE_OUTPUT}
        LIBRARY_OUTPUT_DIRECTORY ${HOUSE_OUTPUT})
endfunction()

# The .cpp files that stand directly in the given folders; without folders, in the current one.
function(house_sources result)
    set(folders ${ARGN})
    if(NOT folders)
        set(folders .)
    endif()
    set(found)
    foreach(folder IN LISTS folders)
        file(GLOB files CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.cpp)
        list(APPEND found ${files})
    endforeach()
    set(${result} ${found} PARENT_SCOPE)
endfunction()

function(house_library name kind)
    cmake_parse_arguments(ARG "" "" "FOLDERS;LINK;PRIVATE" ${ARGN})
    house_sources(sources ${ARG_FOLDERS})
    if(kind STREQUAL "PLUGIN")
        add_library(${name} SHARED ${sources})
        set_target_properties(${name} PROPERTIES PREFIX "")
    else()
        add_library(${name} ${kind} ${sources})
    endif()
    house_target(${name})
    target_link_libraries(${name} PUBLIC ${ARG_LINK} PRIVATE ${ARG_PRIVATE})
endfunction()

function(house_program name)
    cmake_parse_arguments(ARG "" "" "FOLDERS;LINK" ${ARGN})
    house_sources(sources ${ARG_FOLDERS})
    add_executable(${name} ${sources})
    house_target(${name})
    target_link_libraries(${name} PRIVATE ${ARG_LINK})
endfunction()

# solver/core/tests/DPKCluster.cpp becomes test_solver_core_DPKCluster. A name that ends in "_threads" marks a
# test that also runs under the thread sanitizer.
function(house_tests)
    if(NOT PROJECT_IS_TOP_LEVEL)
        return()
    endif()
    find_package(GTest REQUIRED)
    cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY ${HOUSE_ROOT} OUTPUT_VARIABLE place)
    string(REPLACE "/" "_" prefix ${place})

    set(support)
    house_sources(supporting tests/support)
    if(supporting)
        add_library(support_${prefix} OBJECT ${supporting})
        house_target(support_${prefix})
        target_link_libraries(support_${prefix} PUBLIC ${ARGN} GTest::gtest)
        set(support support_${prefix})
    endif()

    house_sources(tests tests)
    foreach(source IN LISTS tests)
        get_filename_component(stem ${source} NAME_WE)
        set(name test_${prefix}_${stem})
        add_executable(${name} ${source})
        house_target(${name})
        if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/tests/data)
            target_compile_definitions(${name} PRIVATE TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}/tests/data")
        endif()
        target_link_libraries(${name} PRIVATE ${support} ${ARGN} GTest::gtest GTest::gtest_main)
        add_test(NAME ${name} COMMAND ${name} WORKING_DIRECTORY ${HOUSE_OUTPUT})
        set_tests_properties(${name} PROPERTIES TIMEOUT 600
            ENVIRONMENT "QT_QPA_PLATFORM=offscreen;TSAN_OPTIONS=suppressions=${HOUSE_ROOT}/cmake/tsan.supp")
    endforeach()
endfunction()

function(house_benchmarks)
    if(NOT PROJECT_IS_TOP_LEVEL)
        return()
    endif()
    find_package(benchmark REQUIRED)
    cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY ${HOUSE_ROOT} OUTPUT_VARIABLE place)
    string(REPLACE "/" "_" prefix ${place})
    house_sources(sources bench)
    foreach(source IN LISTS sources)
        get_filename_component(stem ${source} NAME_WE)
        set(name bench_${prefix}_${stem})
        add_executable(${name} ${source})
        house_target(${name})
        target_compile_definitions(${name} PRIVATE BENCH_DATA="${CMAKE_CURRENT_SOURCE_DIR}/bench/data")
        target_link_libraries(${name} PRIVATE ${ARGN} benchmark::benchmark)
    endforeach()
endfunction()

function(house_messages)
    file(GLOB files CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.msg)
    foreach(file IN LISTS files)
        get_filename_component(name ${file} NAME)
        add_custom_command(OUTPUT ${HOUSE_OUTPUT}/${name}
            COMMAND ${CMAKE_COMMAND} -E copy ${file} ${HOUSE_OUTPUT}/${name} DEPENDS ${file})
        add_custom_target(messages_${name} ALL DEPENDS ${HOUSE_OUTPUT}/${name})
        get_filename_component(library ${file} NAME_WE)
        add_dependencies(${library} messages_${name}) # a program that is built alone needs its texts, too
    endforeach()
endfunction()
