find_package(OpenSSL REQUIRED)
target_link_libraries(test-sdk-messages PRIVATE ztk2_sdk OpenSSL::SSL)

zt_program(test-message-host SOURCES support/MessageHost.cpp LINK ztk2-sdk-support)
target_include_directories(test-message-host PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
add_dependencies(test-sdk-messages test-message-host)
