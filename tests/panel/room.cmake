find_package(OpenSSL REQUIRED)
target_sources(test-panel PRIVATE ${CMAKE_CURRENT_SOURCE_DIR}/sdk-messages/HttpsServer.cpp)
target_link_libraries(test-panel PRIVATE zt_meter OpenSSL::SSL)
