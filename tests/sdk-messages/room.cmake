target_link_libraries(test-sdk-messages PRIVATE ztk2_sdk)
