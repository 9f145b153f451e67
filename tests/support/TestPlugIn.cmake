# A plug-in of our own for whoever hosts plug-ins.
add_library(test-plugin MODULE ${CMAKE_CURRENT_LIST_DIR}/TestPlugIn.cpp)
target_include_directories(test-plugin PRIVATE ${CMAKE_SOURCE_DIR}/source ${CMAKE_SOURCE_DIR}/tests)
target_compile_options(test-plugin PRIVATE ${ZT_WARNINGS})
set_target_properties(test-plugin PROPERTIES PREFIX "" SUFFIX ".vst")
