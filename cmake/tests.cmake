if(BUILD_TESTING)
  enable_testing()
  include(GoogleTest)
  find_package(GTest REQUIRED)
  pkg_check_modules(UMOCKDEV REQUIRED IMPORTED_TARGET umockdev-1.0)
else()
  # The folders still describe their tests, which are never built then: empty targets stand for what those link.
  foreach(library GTest::gtest GTest::gtest_main GTest::gmock PkgConfig::UMOCKDEV)
    add_library(${library} INTERFACE IMPORTED)
  endforeach()
endif()

# qel_tests(NAME SOURCES a_test.cpp ... LINK target ...)
# One program for the tests of a folder; ctest runs each test case in a process of its own.
function(qel_tests name)
  cmake_parse_arguments(TESTS "" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${TESTS_SOURCES} ${PROJECT_SOURCE_DIR}/platform/testing/without_root.cpp)
  target_link_libraries(${name} PRIVATE ${TESTS_LINK} GTest::gmock GTest::gtest_main)
  if(BUILD_TESTING)
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 120)
  endif()
endfunction()

# qel_stand_in(NAME SOURCE LIBRARY FOLDER): what tests load in place of the outside library libLIBRARY.so. It lies in
# stand-ins/FOLDER, outside bin, where every program would find it. Unique symbols would keep it loaded for good, and the
# next test of the same process may want none.
function(qel_stand_in name source library folder)
  add_library(${name} SHARED ${source})
  set_target_properties(${name} PROPERTIES
    OUTPUT_NAME ${library}
    CXX_VISIBILITY_PRESET default
    LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/stand-ins/${folder})
  target_compile_options(${name} PRIVATE $<$<CXX_COMPILER_ID:GNU>:-fno-gnu-unique>)
endfunction()

# qel_window_tests(NAME SOURCES ... LINK ...): the same for tests of widgets. They run in a ToolApplication without a
# screen; QelTestModule/controls/testing/window_test.h has their helpers.
function(qel_window_tests name)
  cmake_parse_arguments(TESTS "" "" "SOURCES;LINK" ${ARGN})
  qel_tests(${name} SOURCES ${TESTS_SOURCES} LINK window-testing ${TESTS_LINK})
endfunction()

# qel_benchmark(NAME SOURCES ... LINK ...): measures both sides of a ratio in one run and fails above its limit.
# `./run-tests benchmarks` finds its name in benchmarks.txt.
file(WRITE ${CMAKE_BINARY_DIR}/benchmarks.txt "")
function(qel_benchmark name)
  cmake_parse_arguments(BENCH "" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${BENCH_SOURCES})
  target_link_libraries(${name} PRIVATE ${BENCH_LINK})
  file(APPEND ${CMAKE_BINARY_DIR}/benchmarks.txt "${name}\n")
endfunction()

# qel_demo(NAME SOURCES ... LINK ... NEEDS target ...): a chapter of ./run-demo and the programs that it starts or loads.
add_custom_target(demo)
function(qel_demo name)
  cmake_parse_arguments(DEMO "" "" "SOURCES;LINK;NEEDS" ${ARGN})
  add_executable(${name} ${DEMO_SOURCES})
  target_link_libraries(${name} PRIVATE ${DEMO_LINK})
  add_dependencies(demo ${name} ${DEMO_NEEDS})
endfunction()
