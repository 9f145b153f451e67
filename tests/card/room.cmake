target_link_libraries(test-card PRIVATE ztk2_program_stream PkgConfig::ALSA)
target_compile_definitions(test-card PRIVATE ZTK2_ALSA_CONFIGURATION="${ZTK2_ALSA_CONFIGURATION}")
add_dependencies(test-card ztk2-alsa)
