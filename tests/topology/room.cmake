# A model is known to all programs.
target_link_libraries(test-topology PRIVATE zt_meter ztk2_driver)
