# Writes the desktop entry for the prefix that is being installed to.
get_filename_component(PROGRAM "${CMAKE_INSTALL_PREFIX}/bin/tidewell" ABSOLUTE)
string(REPLACE "%" "%%" PROGRAM "${PROGRAM}")
if(PROGRAM MATCHES "[^A-Za-z0-9_./%-]")
  string(REGEX REPLACE "([\"`$\\\\])" "\\\\\\\\\\1" PROGRAM "${PROGRAM}")
  set(PROGRAM "\"${PROGRAM}\"")
endif()
configure_file("${SOURCE}" "${DRAFT}" @ONLY)
file(INSTALL "${DRAFT}" DESTINATION "${CMAKE_INSTALL_PREFIX}/share/applications")
