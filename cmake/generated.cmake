# The scripts under tools/ generate files from the tables beside them.
# generate_file(OUTPUT SCRIPT INPUT...) adds one generated file; the script and its inputs are in tools/.
set(GENERATED_FILES)
function(generate_file output script)
  list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/tools/ OUTPUT_VARIABLE inputs)
  add_custom_command(OUTPUT ${GENERATED}/${output}
    COMMAND ${Python3_EXECUTABLE} ${CMAKE_SOURCE_DIR}/tools/${script} ${ARGN} ${GENERATED}/${output}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/${script} ${inputs}
    WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/tools VERBATIM)
  list(APPEND GENERATED_FILES ${GENERATED}/${output})
  set(GENERATED_FILES ${GENERATED_FILES} PARENT_SCOPE)
endfunction()

file(GLOB GENERATORS CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/*.cmake)
foreach(generator ${GENERATORS})
  include(${generator})
endforeach()
add_custom_target(generated_data DEPENDS ${GENERATED_FILES})
