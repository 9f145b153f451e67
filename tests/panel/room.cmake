target_link_libraries(test-panel PRIVATE zt_meter)
