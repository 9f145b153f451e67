add_dependencies(test-road zt_samples zt-mixer-engine ztk2-system)
