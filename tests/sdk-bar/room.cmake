target_link_libraries(test-sdk-bar PRIVATE ztk2_sdk)

add_executable(test-foreign-host support/ForeignHost.cpp)
target_compile_options(test-foreign-host PRIVATE ${ZT_WARNINGS})
target_include_directories(test-foreign-host PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
target_link_libraries(test-foreign-host PRIVATE ztk2-sdk-support X11)
add_dependencies(test-sdk-bar test-foreign-host test-plugin zt_samples)
