# A room is a folder whose sources belong to one library. A new file is found by itself.

# room(<library>): the sources of this folder join the library. Link the room's own dependencies with
# target_link_libraries(<library> PRIVATE ...) beside the call.
function(room library)
  file(GLOB sources CONFIGURE_DEPENDS "*.cpp")
  target_sources(${library} PRIVATE ${sources})
endfunction()

# test_room(<libraries>...): one test program of all sources in this folder, named after the folder.
# tests/engine/model becomes test-engine-model.
function(test_room)
  file(RELATIVE_PATH name "${CMAKE_SOURCE_DIR}/tests" "${CMAKE_CURRENT_SOURCE_DIR}")
  string(REPLACE "/" "-" name "${name}")
  get_filename_component(preset "${CMAKE_BINARY_DIR}" NAME)
  file(GLOB sources CONFIGURE_DEPENDS "*.cpp")
  add_executable(test-${name} ${sources})
  target_link_libraries(test-${name} PRIVATE ${ARGN} test-environment allocation-counter library-suppressions
                                             GTest::gmock GTest::gtest_main)
  add_test(NAME ${preset}/${name} COMMAND test-${name} --gtest_brief=1)
  set_tests_properties(${preset}/${name} PROPERTIES TIMEOUT 600)
endfunction()

# bench_room(<name> <libraries>...): one Google Benchmark program of all sources in this folder.
function(bench_room name)
  file(GLOB sources CONFIGURE_DEPENDS "*.cpp")
  add_executable(bench-${name} ${sources})
  target_link_libraries(bench-${name} PRIVATE ${ARGN} allocation-counter benchmark::benchmark_main)
endfunction()
