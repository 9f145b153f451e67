# What `cmake --install` puts where. The prefix is only known then, and $DESTDIR may stand before it.

include(GNUInstallDirs)

# From programs, from libraries, from what lies in a folder below lib, and from the links to it in share.
set(CMAKE_INSTALL_RPATH "$ORIGIN/../${CMAKE_INSTALL_LIBDIR}" "$ORIGIN" "$ORIGIN/../../${CMAKE_INSTALL_LIBDIR}"
    "$ORIGIN/../../../../${CMAKE_INSTALL_LIBDIR}")

# In the build folder, too: CMake fills a shorter list up with empty entries, and such a one means the folder in which a program
# was started.
set(CMAKE_BUILD_WITH_INSTALL_RPATH ON)

set(ZT_PROGRAMS zt-mixer-engine ztk2-system ztk-meter ztk-updater zt-coreaudio-panel zt-licence zt-web-view)
set(ZT_LIBRARIES ztk2-plugin-support ztk2-sdk-support)
set(ZT_HOST_PLUGINS zt-recall-vst) # recording programs look for them in lib/vst

# zt_install_written(TEMPLATE PATH): a file that names installed files, as @prefix@.
function(zt_install_written template path)
    install(CODE "set(template \"${template}\")\nset(path \"${path}\")")
    install(SCRIPT ${CMAKE_SOURCE_DIR}/source/installer/system/InstallWritten.cmake)
endfunction()

# zt_install_link(TARGET PATH): a symbolic link below the prefix.
function(zt_install_link target path)
    install(CODE "file(CREATE_LINK \"${target}\" \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${path}\" SYMBOLIC)
list(APPEND CMAKE_INSTALL_MANIFEST_FILES \"\${CMAKE_INSTALL_PREFIX}/${path}\")")
endfunction()

# zt_install_for_all(FILE PLACE OLD_LINK): an installed file for all programs of the computer, whatever the prefix is. Only the
# administrator may write there, so without that right it is left out.
function(zt_install_for_all file place old_link)
    install(CODE "set(file \"${file}\")\nset(place \"${place}\")\nset(link \"\$ENV{DESTDIR}${old_link}\")")
    install(SCRIPT ${CMAKE_SOURCE_DIR}/source/installer/system/InstallForAll.cmake)
endfunction()

# zt_modules(VARIABLE FOLDER): all modules of the build that are made in a folder, or below it.
function(zt_modules variable folder)
    set(found)
    set(directories ${CMAKE_SOURCE_DIR})
    while(directories)
        list(POP_FRONT directories directory)
        get_property(below DIRECTORY ${directory} PROPERTY SUBDIRECTORIES)
        get_property(targets DIRECTORY ${directory} PROPERTY BUILDSYSTEM_TARGETS)
        list(APPEND directories ${below})
        foreach(target ${targets})
            get_target_property(type ${target} TYPE)
            get_target_property(place ${target} LIBRARY_OUTPUT_DIRECTORY)
            string(FIND "${place}/" "${folder}/" start)
            if(type STREQUAL MODULE_LIBRARY AND start EQUAL 0)
                list(APPEND found ${target})
            endif()
        endforeach()
    endwhile()
    set(${variable} ${found} PARENT_SCOPE)
endfunction()
