target_link_libraries(test-meter PRIVATE zt_meter)
