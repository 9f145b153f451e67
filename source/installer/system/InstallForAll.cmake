# Puts a copy of an installed file to a place that all programs of the computer read: `file` below the prefix to `place`. No link:
# one that leads into a folder that others can't read, or that is deleted later, would take all they read there away from them.

set(path "$ENV{DESTDIR}${place}")
cmake_path(GET path PARENT_PATH folder)
if(NOT EXISTS "${folder}")
    execute_process(COMMAND install -d -m 755 "${folder}" ERROR_QUIET)
endif()

# Others may read it at any moment, so it appears whole.
execute_process(COMMAND install -m 644 "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/${file}" "${path}.new"
    ERROR_QUIET RESULT_VARIABLE failed)
if(failed)
    message(STATUS "Left out, as only the administrator may write it: ${path}")
else()
    file(RENAME "${path}.new" "${path}")
    message(STATUS "Installing: ${path}")
    list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${place}")
endif()

# Older versions have left such a link.
if(IS_SYMLINK "${link}")
    file(READ_SYMLINK "${link}" target)
    if(target MATCHES "/${file}$")
        execute_process(COMMAND ${CMAKE_COMMAND} -E rm -f "${link}" ERROR_QUIET)
    endif()
endif()
