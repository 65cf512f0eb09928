# The script runs while CMake configures, because the tables decide which headers exist. It rewrites only the files
# whose content changes, so a new name rebuilds just the sources that include its header.
set(resource_inputs make_resources.py texts.md forms.md)
execute_process(COMMAND ${Python3_EXECUTABLE} ${resource_inputs} ${GENERATED}/resources
  WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR} COMMAND_ERROR_IS_FATAL ANY)
list(TRANSFORM resource_inputs PREPEND ${CMAKE_CURRENT_LIST_DIR}/)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${resource_inputs})
