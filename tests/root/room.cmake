target_link_libraries(test-root PRIVATE ztk2_program_stream)
add_dependencies(test-root ztk2-system)
