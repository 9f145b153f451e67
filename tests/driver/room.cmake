target_link_libraries(test-driver PRIVATE ztk2_program_stream)
add_dependencies(test-driver ztk2-system)
