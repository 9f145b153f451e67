# Writes one file with the paths that hold now: `template` to `path` below the prefix.

set(prefix "${CMAKE_INSTALL_PREFIX}")

# Menu entries only have quotes where they must: xdg-open takes them for a part of the name.
set(quote "")
if(NOT prefix MATCHES "^[-A-Za-z0-9/._+]+$")
    set(quote "\"")
endif()

set(path "$ENV{DESTDIR}${prefix}/${path}")
file(READ "${template}" text)
string(CONFIGURE "${text}" text @ONLY)
message(STATUS "Installing: ${path}")
file(WRITE "${path}" "${text}")
list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${path}")
