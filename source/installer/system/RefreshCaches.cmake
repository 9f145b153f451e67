# Desktops look into caches for menu entries, icons and file types. Under $DESTDIR that is up to whoever puts the
# files in place.

if("$ENV{DESTDIR}" STREQUAL "")
    if(NOT prefix)
        set(prefix "${CMAKE_INSTALL_PREFIX}")
    endif()
    set(share "${prefix}/share")
    foreach(refresh "update-desktop-database;-q;${share}/applications" "update-mime-database;${share}/mime"
                    "gtk-update-icon-cache;-q;-t;-f;${share}/icons/hicolor" "ldconfig")
        execute_process(COMMAND ${refresh} OUTPUT_QUIET ERROR_QUIET RESULT_VARIABLE ignored)
    endforeach()
endif()
