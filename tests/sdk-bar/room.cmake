target_link_libraries(test-sdk-bar PRIVATE ztk2_sdk)

zt_program(test-foreign-host SOURCES support/ForeignHost.cpp LINK ztk2-sdk-support X11)
target_include_directories(test-foreign-host PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
add_dependencies(test-sdk-bar test-foreign-host test-plugin zt_samples)
