target_link_libraries(test-sdk-plug PRIVATE ztk2_sdk)
add_dependencies(test-sdk-plug ztk2-system zt_samples)
