# The project's own warnings apply to its own code only; system headers are exempt as such. The look-out
# for dangling references, which compilers have since 2023, takes every view that is passed on for one.
add_library(orvan_flags INTERFACE)
target_compile_options(orvan_flags INTERFACE -Wall -Wextra -Wshadow=local -Wnon-virtual-dtor
    -Wno-dangling-reference)
if(ORVAN_SANITIZE)
    # Whether an object is of its type is checked with a system call that copies of the process must
    # not make. The compiler's look-out for uninitialised values gives false alarms on such code.
    target_compile_options(orvan_flags INTERFACE -fsanitize=address,undefined -fno-sanitize=vptr
        -fno-sanitize-recover=all -fno-omit-frame-pointer -O1 -D_GLIBCXX_ASSERTIONS
        -Wno-maybe-uninitialized)
    add_library(sanitized_fork STATIC ${CMAKE_CURRENT_LIST_DIR}/sanitized_fork.cpp)
    target_link_libraries(orvan_flags INTERFACE sanitized_fork)
    target_link_options(orvan_flags INTERFACE -fsanitize=address,undefined -static-libasan
        LINKER:--wrap=fork)
endif()

# orvan_library(NAME [AS folder] [USES library...]) makes the static library NAME from every source
# below the current folder, but for folders that are libraries themselves. Its headers are included
# as "NAME/file.h", or "folder/file.h", and only by targets that state in their USES NAME or one that
# stands on it: each library has an include root of its own, so an include against the order of the
# layers does not build.
function(orvan_library name)
    cmake_parse_arguments(ARG "" "AS" "USES" ${ARGN})
    if(NOT ARG_AS)
        set(ARG_AS ${name})
    endif()
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    file(GLOB others CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(other IN LISTS others)
        cmake_path(GET other PARENT_PATH folder)
        list(FILTER sources EXCLUDE REGEX "^${folder}/")
    endforeach()
    add_library(${name} STATIC ${sources})
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
    set(root ${CMAKE_BINARY_DIR}/include/${name})
    cmake_path(GET ARG_AS PARENT_PATH parent)
    file(MAKE_DIRECTORY ${root}/${parent})
    file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${root}/${ARG_AS} SYMBOLIC)
    target_include_directories(${name} PUBLIC ${root})
    target_link_libraries(${name} PUBLIC ${ARG_USES} PRIVATE orvan_flags)
endfunction()

# orvan_test(NAME [USES library...]) makes the test program NAME_test from every source of the
# current folder and registers each of its cases with ctest.
function(orvan_test name)
    cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
    add_executable(${name}_test ${sources})
    target_include_directories(${name}_test PRIVATE ${CMAKE_SOURCE_DIR}/tests ${CMAKE_BINARY_DIR}/tests)
    target_compile_options(${name}_test PRIVATE -O1)  # compiled more often than run
    target_link_libraries(${name}_test PRIVATE ${ARG_USES} GTest::gtest_main orvan_flags)
    gtest_discover_tests(${name}_test TEST_PREFIX ${name}. NO_PRETTY_VALUES
        DISCOVERY_TIMEOUT 60 PROPERTIES ${ORVAN_TEST_PROPERTIES})
endfunction()

# orvan_embed(TARGET SYMBOL FILE) compiles FILE into TARGET byte for byte, between the symbols
# SYMBOL_begin and SYMBOL_end.
function(orvan_embed target symbol file)
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${symbol}.S)
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
".section .rodata
.global @symbol@_begin
.global @symbol@_end
.balign 16
@symbol@_begin:
.incbin \"@file@\"
@symbol@_end:
.byte 0
.section .note.GNU-stack,\"\",%progbits
")
    set_source_files_properties(${source} PROPERTIES LANGUAGE C OBJECT_DEPENDS ${file}
        COMPILE_OPTIONS "-xassembler-with-cpp")
    target_sources(${target} PRIVATE ${source})
endfunction()
