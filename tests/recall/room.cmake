# Here the mixer is another program, so this room links the plug-in's side in the place of engine and console.
set_target_properties(test-recall PROPERTIES LINK_LIBRARIES "")
target_sources(test-recall PRIVATE
    ${CMAKE_CURRENT_SOURCE_DIR}/support/ToolkitMain.cpp $<TARGET_OBJECTS:ztk2_framework>)
target_link_libraries(test-recall PRIVATE zt_recall zt_aax GTest::gtest)
add_dependencies(test-recall zt-mixer-engine ztk2-system zt-recall-vst zt-recall-aax)

# Programs from elsewhere can't load a sanitizer's build, so they get the one that is used, if there is one.
set(usable $<TARGET_FILE:zt-recall-vst>)
if(ZT_SANITIZE)
    set(usable "${CMAKE_SOURCE_DIR}/build/release/bin/vst/Vidurev Tessary.so")
endif()
target_compile_definitions(test-recall PRIVATE "ZT_USABLE_PLUG_IN=\"${usable}\"")
# They look at the card's registers.
target_include_directories(test-recall PRIVATE ${CMAKE_SOURCE_DIR}/source/system/driver/ztk2/host)

zt_program(test-project-host SOURCES support/ProjectHost.cpp LINK zt_platform_app X11)
target_include_directories(test-project-host PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
add_dependencies(test-recall test-project-host)
