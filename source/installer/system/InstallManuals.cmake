# A manual page for each program, from what it says of itself. Those who build it without help2man do without them.

find_program(help2man help2man)
set(manuals "${CMAKE_INSTALL_PREFIX}/share/man/man1")
foreach(program ${programs})
    set(file "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/bin/${program}")
    if(NOT help2man OR NOT EXISTS "${file}")
        continue()
    endif()
    file(MAKE_DIRECTORY "$ENV{DESTDIR}${manuals}")
    execute_process(COMMAND "${file}" --help OUTPUT_VARIABLE text)
    string(REGEX REPLACE "^[^\n]*\n([^.\n]*).*" "\\1" purpose "${text}")
    # It asks through a shell, which a blank in the folder's name would mislead.
    execute_process(COMMAND ${help2man} --no-info --version-string ${version} --name "${purpose}"
            --output "$ENV{DESTDIR}${manuals}/${program}.1" ./${program}
        WORKING_DIRECTORY "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/bin" RESULT_VARIABLE failed)
    if(failed)
        message(FATAL_ERROR "${program} doesn't say what it understands")
    endif()
    execute_process(COMMAND gzip -9nf "$ENV{DESTDIR}${manuals}/${program}.1")
    list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${manuals}/${program}.1.gz")
endforeach()
