# Writes one file with the paths that hold now: `template` to `path`, which `for_all` says is no part of the prefix.

set(prefix "${CMAKE_INSTALL_PREFIX}")

# Menu entries only have quotes where they must: xdg-open takes them for a part of the name.
set(quote "")
if(NOT prefix MATCHES "^[-A-Za-z0-9/._+]+$")
    set(quote "\"")
endif()

if(for_all)
    set(path "$ENV{DESTDIR}${path}")
    get_filename_component(folder "${path}" DIRECTORY)
    execute_process(COMMAND ${CMAKE_COMMAND} -E make_directory "${folder}" ERROR_QUIET)
    execute_process(COMMAND ${CMAKE_COMMAND} -E touch "${path}" ERROR_QUIET RESULT_VARIABLE failed)
    if(failed)
        message(STATUS "Left out, as only the administrator may write it: ${path}")
        return()
    endif()
else()
    set(path "$ENV{DESTDIR}${prefix}/${path}")
endif()

file(READ "${template}" text)
string(CONFIGURE "${text}" text @ONLY)
message(STATUS "Installing: ${path}")
file(WRITE "${path}" "${text}")
list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${path}")
