target_link_libraries(test-sdk-bar PRIVATE ztk2_sdk)
