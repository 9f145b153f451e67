foreach(target ${ZT_PROGRAMS} ${ZT_LIBRARIES} ${ZT_HOST_PLUGINS} ztk2-alsa zt-sample-Strip zt-sample-Preamp zt-sample-Input)
    if(TARGET ${target})
        add_dependencies(test-installed ${target})
    endif()
endforeach()
target_link_libraries(test-installed PRIVATE zt_meter)
add_dependencies(test-installed zt-pictures test-sound-probe)
target_compile_definitions(test-installed PRIVATE ZT_SOURCES="${CMAKE_SOURCE_DIR}"
    ZT_INSTALLED_TESTS="${CMAKE_CURRENT_SOURCE_DIR}/installed")
set(seconds 400) # it opens all windows of all programs
