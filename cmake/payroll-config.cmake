# find_package(payroll) defines payroll::payroll, the library, and payroll::host, the host layer that it links.
include(CMakeFindDependencyMacro)
find_dependency(Boost)
find_dependency(SQLite3)
include(${CMAKE_CURRENT_LIST_DIR}/payroll-targets.cmake)
