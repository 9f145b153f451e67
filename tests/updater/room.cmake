target_link_libraries(test-updater PRIVATE zt_file_import zt_updater zt_licence_pane)
add_dependencies(test-updater test-plugin ztk-updater zt-coreaudio-panel)
