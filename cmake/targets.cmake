# Two precompiled headers serve all targets: one for the code, one for the tests.
set(STANDARD_HEADERS <algorithm> <array> <charconv> <chrono> <cstdint> <cstring> <filesystem> <fstream> <functional>
  <map> <memory> <optional> <set> <span> <stdexcept> <string> <string_view> <unordered_map> <utility> <vector>)

function(add_precompiled_header name)
  file(CONFIGURE OUTPUT ${GENERATED}/${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${GENERATED}/${name}.cpp)
  target_link_libraries(${name} PRIVATE build_settings)
  target_precompile_headers(${name} PRIVATE ${ARGN})
  set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ON)
endfunction()

if(PRECOMPILE)
  add_precompiled_header(precompiled_code ${STANDARD_HEADERS})
  if(BUILD_TESTING)
    add_precompiled_header(precompiled_tests ${STANDARD_HEADERS} <gtest/gtest.h> <gmock/gmock.h>)
  endif()
endif()

# add_object_library(NAME GLOB...): adds an object library of the matching files, unless no file matches.
function(add_object_library name)
  set(files)
  foreach(pattern ${ARGN})
    file(GLOB found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${pattern})
    list(APPEND files ${found})
  endforeach()
  if(NOT files)
    return()
  endif()
  add_library(${name} OBJECT ${files})
  target_link_libraries(${name} PUBLIC build_settings)
  add_dependencies(${name} generated_data)
  if(PRECOMPILE AND ARGV1 MATCHES "^tests/")
    target_precompile_headers(${name} REUSE_FROM precompiled_tests)
  elseif(PRECOMPILE)
    target_precompile_headers(${name} REUSE_FROM precompiled_code)
  endif()
endfunction()

# export_no_inline_functions(LIBRARY OBJECT_LIBRARY...): links the shared library with a version script that is made
# from its objects.
function(export_no_inline_functions library)
  set(objects)
  foreach(part ${ARGN})
    list(APPEND objects $<TARGET_OBJECTS:${part}>)
  endforeach()
  set(tool ${CMAKE_SOURCE_DIR}/tools/make_exports.py)
  set(script ${CMAKE_BINARY_DIR}/${library}.map)
  add_custom_command(OUTPUT ${script} COMMAND Python3::Interpreter ${tool} ${CMAKE_NM} ${script} ${objects}
    DEPENDS ${tool} ${objects} COMMAND_EXPAND_LISTS VERBATIM)
  target_sources(${library} PRIVATE ${script})
  target_link_options(${library} PRIVATE -Wl,--version-script=${script})
  set_target_properties(${library} PROPERTIES LINK_DEPENDS ${script})
endfunction()
