target_link_libraries(test-updater PRIVATE zt_file_import)
add_dependencies(test-updater test-plugin)
