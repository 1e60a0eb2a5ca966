# Run with every build: writes the state of version control into OUTPUT, and touches it only when it changed.

function(ask_git variable)
  execute_process(COMMAND git ${ARGN} WORKING_DIRECTORY "${SOURCE_DIR}"
                  OUTPUT_VARIABLE answer ERROR_QUIET OUTPUT_STRIP_TRAILING_WHITESPACE RESULT_VARIABLE status)
  if(status EQUAL 0 AND NOT answer STREQUAL "")
    set(${variable} "\"${answer}\"" PARENT_SCOPE)
  else()
    set(${variable} "std::nullopt" PARENT_SCOPE)
  endif()
endfunction()

ask_git(TAG describe --tags --exact-match)
ask_git(BRANCH symbolic-ref --short HEAD)
ask_git(COMMIT rev-parse HEAD)
execute_process(COMMAND git status --porcelain --untracked-files=no WORKING_DIRECTORY "${SOURCE_DIR}"
                OUTPUT_VARIABLE changes ERROR_QUIET RESULT_VARIABLE status)
if(NOT status EQUAL 0)
  set(CHANGED "std::nullopt")
elseif(changes STREQUAL "")
  set(CHANGED "false")
else()
  set(CHANGED "true")
endif()
configure_file("${SOURCE_DIR}/engine/model/CobaltineBuildInfo.cpp.in" "${OUTPUT}" @ONLY)
