# `cmake --install` installs libpayroll, libhost, their headers and the CMake package "payroll".
# All headers go below include/payroll/, so that a host includes them by the same names as our own code does.
include(GNUInstallDirs)
include(CMakePackageConfigHelpers)

set(header_folder ${CMAKE_INSTALL_INCLUDEDIR}/payroll)
set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/payroll)

foreach(name host payroll)
  set_target_properties(lib${name} PROPERTIES EXPORT_NAME ${name} INSTALL_RPATH $ORIGIN
    VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR}.${PROJECT_VERSION_MINOR})
  target_compile_features(lib${name} INTERFACE cxx_std_20)
endforeach()
install(TARGETS libhost libpayroll EXPORT payroll INCLUDES DESTINATION ${header_folder})

install(DIRECTORY include/ DESTINATION ${header_folder})

# The host layer's headers, except those for tests and internal ones, which no installed header includes.
set(test_headers "statereset|testing|testhooks|faults")
set(internal_headers "descriptor|drive|openform|schema|setter")
install(DIRECTORY host DESTINATION ${header_folder} FILES_MATCHING PATTERN *.h PATTERN *.inc
  REGEX "/(${test_headers}|${internal_headers})\\.h$" EXCLUDE)

# The generated headers, and the generated tables that installed headers include.
install(DIRECTORY ${GENERATED}/resources DESTINATION ${header_folder} FILES_MATCHING PATTERN *.h)
foreach(file ${GENERATED_FILES})
  if(file MATCHES "\\.h$|/ofxmodel/(objects|settertags)\\.inc$")
    file(RELATIVE_PATH name ${GENERATED} ${file})
    get_filename_component(folder ${name} DIRECTORY)
    install(FILES ${file} DESTINATION ${header_folder}/${folder})
  endif()
endforeach()

# The files that the examples have in the application's folder, for a host to start from.
install(DIRECTORY app/files DESTINATION ${CMAKE_INSTALL_DATADIR}/payroll)
install(FILES app/catalogue.ini DESTINATION ${CMAKE_INSTALL_DATADIR}/payroll)

install(EXPORT payroll NAMESPACE payroll:: FILE payroll-targets.cmake DESTINATION ${package_folder})
write_basic_package_version_file(payroll-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES cmake/payroll-config.cmake ${CMAKE_BINARY_DIR}/payroll-config-version.cmake DESTINATION ${package_folder})
