# The objects of the tree and the settings stand alone: every name in their libraries must be found below them.
set_target_properties(test-model PROPERTIES LINK_LIBRARIES ""
    LINK_LIBRARY_OVERRIDE "WHOLE_ARCHIVE,zt_settings,zt_model")
target_sources(test-model PRIVATE ${CMAKE_CURRENT_SOURCE_DIR}/support/ToolkitMain.cpp)
target_link_libraries(test-model PRIVATE zt_settings GTest::gtest)
