find_package(OpenSSL REQUIRED)
target_sources(test-meter PRIVATE ${CMAKE_CURRENT_SOURCE_DIR}/sdk-messages/HttpsServer.cpp)
target_link_libraries(test-meter PRIVATE zt_meter ztk2_program_stream OpenSSL::SSL)
add_dependencies(test-meter ztk-meter ztk-updater ztk2-system)
