# A disk that takes its time, for programs of any build. They may start others, so it needs nothing of their own.
add_library(slow-disk MODULE ${CMAKE_CURRENT_LIST_DIR}/SlowDiskCalls.cpp)
target_compile_options(slow-disk PRIVATE ${ZT_WARNINGS} -fno-sanitize=all)
target_link_options(slow-disk PRIVATE -fno-sanitize=all)
set_target_properties(slow-disk PROPERTIES PREFIX "" CXX_VISIBILITY_PRESET default)
