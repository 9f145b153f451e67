add_dependencies(test-framework ztk2-system)
