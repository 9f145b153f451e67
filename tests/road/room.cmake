add_dependencies(test-road zt_samples zt-mixer-engine ztk2-system)
target_link_libraries(test-road PRIVATE ztk2_program_stream)
