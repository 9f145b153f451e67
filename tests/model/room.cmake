# The objects of the tree stand alone: every name in their library must be found below them.
set_target_properties(test-model PROPERTIES LINK_LIBRARIES "")
target_sources(test-model PRIVATE ${CMAKE_CURRENT_SOURCE_DIR}/support/ToolkitMain.cpp)
target_link_libraries(test-model PRIVATE "$<LINK_LIBRARY:WHOLE_ARCHIVE,zt_model>" GTest::gtest)
