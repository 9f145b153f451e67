add_dependencies(test-shell zt-mixer-engine ztk2-system)
