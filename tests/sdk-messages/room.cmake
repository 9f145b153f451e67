find_package(OpenSSL REQUIRED)
target_link_libraries(test-sdk-messages PRIVATE ztk2_sdk OpenSSL::SSL)

add_executable(test-message-host support/MessageHost.cpp)
target_compile_options(test-message-host PRIVATE ${ZT_WARNINGS})
target_include_directories(test-message-host PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
target_link_libraries(test-message-host PRIVATE ztk2-sdk-support)
add_dependencies(test-sdk-messages test-message-host)
