# `cmake --build build/release --target package` makes one file for `apt install` from what `cmake --install` puts in place.

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME zt-mixer-engine)
set(CPACK_PACKAGE_VENDOR "Zentara Audio")
set(CPACK_PACKAGE_CONTACT "Zentara Audio <support@zentara.example>")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION sound)
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "mixer, driver and meter of Zentara Audio interfaces")
set(CPACK_DEBIAN_PACKAGE_DESCRIPTION "A driver owns the interfaces, and the mixer engine keeps their faders, sends,
monitors and sessions while the mixing itself runs on the interfaces' DSPs.
The console shows and moves it all, here and from other machines.")
set(CPACK_STRIP_FILES ON)

# Beside what the programs are linked to: the toolkit looks for the libraries of the window system when it starts.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS "${CMAKE_BINARY_DIR}/bin")
set(CPACK_DEBIAN_PACKAGE_DEPENDS "libx11-6, libxcursor1, libxext6, libxinerama1, libxrandr2, libxrender1, libxss1")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "avahi-daemon, dbus-user-session, fonts-nanum, fonts-noto-core, fonts-symbola, xdg-utils")

set(debian "${CMAKE_SOURCE_DIR}/source/installer/debian")
set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA "${debian}/postinst;${debian}/prerm;${debian}/triggers")
set(CPACK_DEBIAN_PACKAGE_CONTROL_STRICT_PERMISSION ON)
include(CPack)
