add_dependencies(test-road zt_samples zt-mixer-engine ztk2-system zt-licence)
target_link_libraries(test-road PRIVATE ztk2_program_stream)
target_compile_definitions(test-road PRIVATE ZT_SANITIZE=$<BOOL:${ZT_SANITIZE}>)

zt_program(test-typing-host SOURCES support/TypingHost.cpp LINK ztk2-sdk-support X11)
target_include_directories(test-typing-host PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
add_dependencies(test-road test-typing-host)
