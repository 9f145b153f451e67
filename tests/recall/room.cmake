# Here the mixer is another program, so this room links the plug-in's side in the place of engine and console.
set_target_properties(test-recall PROPERTIES LINK_LIBRARIES "")
target_sources(test-recall PRIVATE
    ${CMAKE_CURRENT_SOURCE_DIR}/support/ToolkitMain.cpp $<TARGET_OBJECTS:ztk2_framework>)
target_link_libraries(test-recall PRIVATE zt_recall GTest::gtest)
add_dependencies(test-recall zt-mixer-engine ztk2-system zt-recall-vst)
