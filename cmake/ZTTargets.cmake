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

# zt_library(NAME [TOOLKIT] FOLDERS folder... [LINK library...]): a static library of our own code.
# TOOLKIT shares the toolkit's precompiled header.
function(zt_library name)
    cmake_parse_arguments(ARG "TOOLKIT" "" "FOLDERS;LINK" ${ARGN})
    zt_sources(sources ${ARG_FOLDERS})
    add_library(${name} STATIC ${sources})
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
    target_compile_options(${name} PRIVATE ${ZT_WARNINGS})
    target_link_libraries(${name} PUBLIC ${ARG_LINK})
    if(ARG_TOOLKIT)
        target_link_libraries(${name} PUBLIC zt_toolkit)
        target_precompile_headers(${name} REUSE_FROM zt_toolkit_pch)
    endif()
endfunction()

set(ZT_WARNINGS -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers -Werror)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    list(APPEND ZT_WARNINGS -Wno-dangling-pointer) # it finds one in the toolkit's lists of listeners, wrongly
endif()
