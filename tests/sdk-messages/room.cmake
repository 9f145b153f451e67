find_package(OpenSSL REQUIRED)
target_link_libraries(test-sdk-messages PRIVATE ztk2_sdk OpenSSL::SSL)
