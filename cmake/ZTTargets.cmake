# zt_sources(VARIABLE FOLDER...): the .cpp files below the folders, without any main program.
function(zt_sources variable)
    set(found)
    foreach(folder ${ARGN})
        file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*.cpp)
        list(APPEND found ${files})
    endforeach()
    list(FILTER found EXCLUDE REGEX "/Main\\.cpp$")
    if(NOT found)
        file(WRITE ${CMAKE_BINARY_DIR}/empty.cpp "")
        set(found ${CMAKE_BINARY_DIR}/empty.cpp)
    endif()
    set(${variable} ${found} PARENT_SCOPE)
endfunction()

# zt_precompiled(NAME [OPTIONS option...] [LINK library...] HEADERS header...): headers that are compiled once for many targets.
# They are named as <header>: a full path would keep other worktrees from the cache.
function(zt_precompiled name)
    cmake_parse_arguments(ARG "" "" "OPTIONS;LINK;HEADERS" ${ARGN})
    add_library(${name} STATIC ${CMAKE_SOURCE_DIR}/cmake/precompiled.cpp)
    target_compile_options(${name} PRIVATE ${ZT_WARNINGS} ${ARG_OPTIONS})
    target_link_libraries(${name} PUBLIC ${ARG_LINK})
    target_precompile_headers(${name} PRIVATE ${ARG_HEADERS})
    # What is compiled holds full paths all the same, so the cache goes by this text instead of its bytes. Which headers are in
    # there, and what they say, it knows from the compiler.
    foreach(kind pch gch)
        file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.${kind}.sum "${name} ${ARG_HEADERS}")
    endforeach()
endfunction()

# zt_library(NAME [TOOLKIT] [HEADERS name] [FOLDERS folder...] [SOURCES file...] [LINK library...]): a static library of our own
# code. TOOLKIT links the toolkit. HEADERS names the precompiled ones, where the toolkit's or the standard library's aren't all.
function(zt_library name)
    cmake_parse_arguments(ARG "TOOLKIT" "HEADERS" "FOLDERS;SOURCES;LINK" ${ARGN})
    set(sources)
    if(ARG_FOLDERS)
        zt_sources(sources ${ARG_FOLDERS})
    endif()
    add_library(${name} STATIC ${sources} ${ARG_SOURCES})
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
    target_compile_options(${name} PRIVATE ${ZT_WARNINGS})
    target_link_libraries(${name} PUBLIC ${ARG_LINK})
    if(ARG_TOOLKIT)
        target_link_libraries(${name} PUBLIC zt_toolkit)
    endif()
    zt_use_precompiled(${name} "${ARG_TOOLKIT}" "${ARG_HEADERS}")
endfunction()

# zt_program(NAME [TOOLKIT] [HEADERS name] [SOURCES file...] [LINK library...]): a program of our own code, from Main.cpp unless
# files are named.
function(zt_program name)
    cmake_parse_arguments(ARG "TOOLKIT" "HEADERS" "SOURCES;LINK" ${ARGN})
    if(NOT ARG_SOURCES)
        set(ARG_SOURCES Main.cpp)
    endif()
    add_executable(${name} ${ARG_SOURCES})
    target_compile_options(${name} PRIVATE ${ZT_WARNINGS})
    target_link_libraries(${name} PRIVATE ${ARG_LINK})
    zt_use_precompiled(${name} "${ARG_TOOLKIT}" "${ARG_HEADERS}")
endfunction()

function(zt_use_precompiled target toolkit headers)
    if(NOT headers AND toolkit)
        set(headers zt_toolkit_pch)
    elseif(NOT headers)
        set(headers zt_standard_pch)
    endif()
    target_precompile_headers(${target} REUSE_FROM ${headers})
endfunction()

set(ZT_WARNINGS -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers -Werror)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    # It finds them in the toolkit's lists of listeners and in the checks of tests, wrongly.
    list(APPEND ZT_WARNINGS -Wno-dangling-pointer -Wno-dangling-else)
endif()
