# One folder, one library.
#
#   client_library(core FOLDER core DEPENDS base config engine LINK SDL2::SDL2)
#
# collects the sources below src/core. A library sees only the headers of what it names under DEPENDS: every
# library has an include folder of its own, which holds nothing but a link to its sources. So an include that goes
# against the layers does not compile, and adding a file edits no list.
#
# IN        the folder that holds FOLDER; without it, src
# LINK      libraries from outside, which those that depend on this one see too
# WHOLE     classes enter themselves in tables when the program starts, so the linker must keep what nothing calls
# EXCEPT    subfolders that are libraries of their own
# BUSY      tests spend their time here: optimised under the sanitizers, too, which makes them three times as fast
# HEADERS   that nearly every file of the library includes: they are compiled once, with the standard ones

function(client_library name)
  cmake_parse_arguments(ARG "WHOLE;BUSY" "FOLDER;IN" "DEPENDS;LINK;EXCEPT;HEADERS" ${ARGN})
  if(NOT ARG_IN)
    set(ARG_IN ${CMAKE_SOURCE_DIR}/src)
  endif()
  set(folder ${ARG_IN}/${ARG_FOLDER})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")  # of a program that the folder's own rules build
  file(GLOB children CONFIGURE_DEPENDS ${folder}/*)
  foreach(other ${ARG_EXCEPT})
    list(FILTER sources EXCLUDE REGEX "^${folder}/${other}/")
    list(REMOVE_ITEM children ${folder}/${other})
  endforeach()

  set(include ${CMAKE_BINARY_DIR}/include/${name})
  file(REMOVE_RECURSE ${include})
  file(MAKE_DIRECTORY ${include}/${ARG_FOLDER})
  foreach(child ${children})
    get_filename_component(file ${child} NAME)
    file(CREATE_LINK ${child} ${include}/${ARG_FOLDER}/${file} SYMBOLIC)
  endforeach()

  add_library(${name} STATIC ${sources} ${CMAKE_SOURCE_DIR}/cmake/empty.cpp)
  target_include_directories(${name} PUBLIC ${include})
  target_link_libraries(${name} PUBLIC ${ARG_DEPENDS} ${ARG_LINK})
  if(ARG_WHOLE)
    target_link_options(${name} INTERFACE "SHELL:-Wl,--whole-archive \"$<TARGET_FILE:${name}>\" -Wl,--no-whole-archive")
  endif()
  if(ARG_BUSY AND CLIENT_SANITIZED)
    target_compile_options(${name} PRIVATE -O1)
  endif()
  if(ARG_HEADERS OR (ARG_BUSY AND CLIENT_SANITIZED))  # the shared ones know only the preset's own way
    list(TRANSFORM ARG_HEADERS REPLACE "(.+)" "<\\1>")
    get_target_property(standard standard_headers PRECOMPILE_HEADERS)
    target_precompile_headers(${name} PRIVATE ${standard} ${ARG_HEADERS})
  else()
    client_headers(${name})
  endif()
endfunction()

# The precompiled standard headers. Every file still includes what it uses, and compiles without them.
function(client_headers name)
  target_precompile_headers(${name} REUSE_FROM standard_headers)
endfunction()

# client_test(core) builds tests/core/*.cpp against the library "core" and hands every case to ctest. TEST_DATA is the
# folder of the tests, GAME_DATA the packed sample data. HEADERS are compiled once, as those of a library.
function(client_test name)
  cmake_parse_arguments(ARG "" "" "DEPENDS;HEADERS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(${name}_test ${sources} ${CMAKE_SOURCE_DIR}/cmake/in_build_folder.cpp)
  target_link_libraries(${name}_test PRIVATE ${name} ${ARG_DEPENDS} GTest::gtest GTest::gmock GTest::gtest_main)
  target_include_directories(${name}_test PRIVATE ${CMAKE_SOURCE_DIR}/tests/support)
  target_compile_definitions(${name}_test PRIVATE TEST_DATA="../../tests/${name}" GAME_DATA="game")
  if(ARG_HEADERS)
    list(TRANSFORM ARG_HEADERS REPLACE "(.+)" "<\\1>")
    get_target_property(shared test_headers PRECOMPILE_HEADERS)
    target_precompile_headers(${name}_test PRIVATE ${shared} ${ARG_HEADERS})
  else()
    target_precompile_headers(${name}_test REUSE_FROM test_headers)
  endif()
  add_dependencies(${name}_test pack)
  gtest_discover_tests(${name}_test DISCOVERY_MODE PRE_TEST NO_PRETTY_VALUES WORKING_DIRECTORY ${CMAKE_BINARY_DIR}
    PROPERTIES TIMEOUT 300)
endfunction()

# client_generate(config WITH tools/generate/tables.py FROM src/config/tables.txt MAKES config/table_ids.h)
# runs the script as "tables.py <output folder> <inputs...>" whenever it or an input changed, and adds what it makes to
# the library. The files appear below build/<preset>/generated/<library>/ and are included as named here.
function(client_generate name)
  cmake_parse_arguments(ARG "" "WITH" "FROM;MAKES" ${ARGN})
  set(folder ${CMAKE_BINARY_DIR}/generated/${name})
  list(TRANSFORM ARG_MAKES PREPEND ${folder}/ OUTPUT_VARIABLE outputs)
  list(TRANSFORM ARG_FROM PREPEND ${CMAKE_SOURCE_DIR}/ OUTPUT_VARIABLE inputs)
  add_custom_command(OUTPUT ${outputs}
    COMMAND Python3::Interpreter -X utf8 -B ${CMAKE_SOURCE_DIR}/${ARG_WITH} ${folder} ${inputs}
    DEPENDS ${CMAKE_SOURCE_DIR}/${ARG_WITH} ${CMAKE_SOURCE_DIR}/tools/generate/files.py ${inputs} VERBATIM
    COMMENT "Running ${ARG_WITH}")
  # The library is a target of another folder, which sees the files but not the rule that makes them.
  get_filename_component(script ${ARG_WITH} NAME_WE)
  add_custom_target(${name}_${script} DEPENDS ${outputs})
  add_dependencies(${name} ${name}_${script})
  target_sources(${name} PRIVATE ${outputs})
  target_include_directories(${name} PUBLIC ${folder})
endfunction()

# client_file_list(art FOLDER data/art FILES *.art) keeps build/<preset>/art.list, which changes with any such file of the
# folder: what is made of them depends on it. File names alone would miss what is gone, and dates what was copied with
# its old one.
function(client_file_list name)
  cmake_parse_arguments(ARG "" "FOLDER;FILES" "" ${ARGN})
  if(NOT ARG_FILES)
    set(ARG_FILES *)
  endif()
  add_custom_target(${name}_list BYPRODUCTS ${CMAKE_BINARY_DIR}/${name}.list
    COMMAND ${CMAKE_COMMAND} -DFOLDER=${CMAKE_SOURCE_DIR}/${ARG_FOLDER} -DFILES=${ARG_FILES}
      -DLIST=${CMAKE_BINARY_DIR}/${name}.list -P ${CMAKE_SOURCE_DIR}/cmake/list_files.cmake
    COMMENT "Looking for changes in ${ARG_FOLDER}/${ARG_FILES}" VERBATIM)
endfunction()
